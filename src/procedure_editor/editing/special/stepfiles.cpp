#include "procedure_editor/editing/special/stepfiles.h"

#include "platform/files/paths.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/values/filenames.h"

namespace editor {

StepFilePlace placeOfStepFiles(StepKind type)
{
    const QString root = systemSettings().TrevikPath, allFiles = "All Files (*)";
    if (type == StepKind::SubRoutine)
        return {systemSettings().ProcPath, {"Trevik Test Procedures (*.000)", allFiles}};
    if (type == StepKind::ZodeZaro)
        return {root + "\\Waveforms", {"Waveform Text File (*.qwf)", allFiles}};
    if (type == StepKind::Amlp)
        return {root + "\\AMLP", {"AMLP File (*.AMLP)", allFiles}};
    return {root + "\\EMLP", {"EMLP File (*.EMLP)", allFiles}};
}

Result<QString> stepFileValue(StepKind type, const QString &path)
{
    const QString name = platform::fileNameOf(path);
    if (type == StepKind::ZodeZaro) {
        constexpr qsizetype longestName = 29; // with its extension
        if (name.size() > longestName)
            return failure("The waveform file name must not be longer than 25 characters.");
        return path;
    }
    if (type != StepKind::SubRoutine)
        return withoutExtension(name, type == StepKind::Amlp ? FileKind::Amlp : FileKind::Emlp);
    QString folder = systemSettings().ProcPath;
    if (!folder.endsWith(u'\\'))
        folder += u'\\';
    const bool isBelow = path.startsWith(folder, Qt::CaseInsensitive);
    return withoutExtension(isBelow ? path.sliced(folder.size()) : name, FileKind::SubRoutine);
}

} // namespace editor
