/*
 * Knows the folder and extension for each kind of step file, and works out the text by which a
 * step refers to one. That text is tested by a round trip: the file name made from it, looked up
 * in the expected folder, must lead back to the chosen file, or the choice is refused.
 */
#include "procedure_editor/editing/special/stepfiles.h"

#include "formats/storedtexts.h"
#include "platform/files/paths.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/filenames.h"

#include <QFileInfo>

namespace editor {
namespace {

QString valueFor(StepKind type, const QString &path)
{
    const QString name = platform::fileNameOf(path);
    if (type == StepKind::ZodeZaro)
        return path;
    if (type != StepKind::SubRoutine)
        return withoutExtension(name, type == StepKind::Amlp ? FileKind::Amlp : FileKind::Emlp);
    QString folder = systemSettings().ProcPath;
    // Without the closing backslash, a file in C:\Proc2 would count as lying below C:\Proc.
    if (!folder.endsWith(u'\\'))
        folder += u'\\';
    const bool isBelow = path.startsWith(folder, Qt::CaseInsensitive);
    // With the folder C:\Proc, C:\Proc\Sub\A.000 is cut to Sub\A.000 before its extension goes. A
    // file from elsewhere keeps its bare name only.
    return withoutExtension(isBelow ? path.sliced(folder.size()) : name, FileKind::SubRoutine);
}

bool isSameFile(const QString &one, const QString &other)
{
    // Compares files rather than texts, so two spellings of one path can still match.
    return QFileInfo(platform::nativePath(one)) == QFileInfo(platform::nativePath(other));
}

} // namespace

StepFilePlace placeOfStepFiles(StepKind type)
{
    const QString root = systemSettings().TrevikPath, allFiles = "All Files (*)";
    if (type == StepKind::SubRoutine)
        return {systemSettings().ProcPath, ".000", {"Trevik Test Procedures (*.000)", allFiles}};
    if (type == StepKind::ZodeZaro)
        return {root + "\\Waveforms", ".qwf", {"Waveform Text File (*.qwf)", allFiles}};
    if (type == StepKind::Amlp)
        return {root + "\\AMLP", ".AMLP", {"AMLP File (*.AMLP)", allFiles}};
    // Every type not handled above ends up here, so callers should pass only types that have a
    // file.
    return {root + "\\EMLP", ".EMLP", {"EMLP File (*.EMLP)", allFiles}};
}

Result<QString> stepFileValue(StepKind type, const QString &path)
{
    // The 25 characters of the message plus 4 for ".qwf".
    constexpr qsizetype longestWaveformName = 29; // with its extension
    const Result<void> named =
        type == StepKind::ZodeZaro
            ? formats::checkLength(platform::fileNameOf(path), longestWaveformName,
                                   "The waveform file name must not be longer than 25 characters.")
            : Result<void>();
    if (!named)
        return failure(named.error());
    const QString value = valueFor(type, path);
    const auto [folder, extension, filters] = placeOfStepFiles(type);
    const QString called = calledFileName({.StepType = type, .Misc = value}) + extension;
    if (!isSameFile(folder + u'\\' + called, path)) {
        return failure(
            QString("The tester would not run \"%1\": it takes \"%2\" from the folder \"%3\". Copy the "
                    "file there, under a name that is still free, and choose the copy.")
                .arg(path, called, folder));
    }
    return value;
}

} // namespace editor
