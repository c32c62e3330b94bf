/*
 * Cuts file names down to what a step's cell shows, and rebuilds the full path of an FRA
 * experiment from such a name. One table of extensions serves both directions: withoutExtension
 * strips a name by it, FRAFileFullName searches the disk with it. The step's type picks the file
 * kind, and the kind decides which extensions may go and whether a folder stays.
 */
#include "procedure_editor/core/values/filenames.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "procedure_editor/core/config/systemsettings.h"

namespace editor {
namespace {

// An FRA experiment is looked for in this order.
constexpr std::pair<FileKind, const char *> extensions[] = {{FileKind::SubRoutine, procedureExtension},
                                                            {FileKind::SubRoutine, faultyProcedureExtension},
                                                            {FileKind::Fra, ".FRA"},
                                                            {FileKind::Fra, ".EDA"},
                                                            {FileKind::Fra, ".modulab"},
                                                            {FileKind::Emlp, ".EMLP"},
                                                            {FileKind::Amlp, ".AMLP"},
                                                            {FileKind::Waveform, ".qwf"},
                                                            {FileKind::Any, ".txt"},
                                                            {FileKind::Any, ".xlsx"}};

FileKind fileKindOf(StepKind type)
{
    if (fraSteps.contains(type))
        return FileKind::Fra;
    if (emlpSteps.contains(type))
        return FileKind::Emlp;
    switch (type) {
    case StepKind::SubRoutine:
        return FileKind::SubRoutine;
    case StepKind::Amlp:
        return FileKind::Amlp;
    case StepKind::ZodeZaro:
        return FileKind::Waveform;
    default:
        return FileKind::Any;
    }
}

} // namespace

QString withoutExtension(const QString &path, FileKind kind)
{
    for (const auto &[owner, extension] : extensions) {
        // The first match ends the loop, so a name loses one extension at most: "a.FRA.txt"
        // becomes "a.FRA". A kind other than Any leaves foreign extensions in the name.
        if ((kind == owner || kind == FileKind::Any) && path.endsWith(extension, Qt::CaseInsensitive))
            return path.chopped(qstrlen(extension));
    }
    return path;
}

QString FileNameForDisplay(const QString &text, FileKind kind)
{
    QString name = withoutExtension(platform::trim(text), kind);
    if (kind != FileKind::SubRoutine || !isNextGeneration())
        return platform::fileNameOf(name);
    // With ProcPath "C:\Proc", "C:\Proc\sub\a.000" becomes "\sub\a" and then "sub\a". The
    // backslash in the test keeps "C:\Procedures" from matching.
    if (const QString &folder = systemSettings().ProcPath;
        name.startsWith(folder + u'\\', Qt::CaseInsensitive))
        name.remove(0, folder.size());
    return name.startsWith(u'\\') ? name.sliced(1) : name;
}

QString calledFileName(const TStepInfo &step)
{
    return FileNameForDisplay(step.Misc, fileKindOf(step.StepType));
}

QString FRAFileFullName(const QString &name)
{
    if (name.isEmpty())
        return {};
    const QString bare = platform::fileNameOf(name);
    const QString path = systemSettings().FRAProcPath + u'\\' + bare;
    if (withoutExtension(bare, FileKind::Fra) != bare)
        return path;
    // A name that came with a folder gets .FRA without a look at the disk; only a bare name is
    // searched for.
    if (bare != name)
        return path + ".FRA";
    for (const auto &[owner, extension] : extensions) {
        if (owner == FileKind::Fra && platform::fileExists(path + extension))
            return path + extension;
    }
    // None of the files exists, so the caller gets a path without extension.
    return path;
}

} // namespace editor
