#include "procedure_editor/files/saving.h"

#include "formats/procedure/fixedrows.h"
#include "formats/procedure/xmltext.h"
#include "formats/storedtexts.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "procedure_editor/check/syntaxcheck.h"
#include "procedure_editor/core/config/gridsettings.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/files/procedurefile.h"
#include "procedure_editor/core/values/filenames.h"
#include "procedure_editor/editing/direction.h"
#include "procedure_editor/editing/drivingends.h"
#include "procedure_editor/editing/gridlayout.h"
#include "procedure_editor/editing/notices.h"
#include "procedure_editor/files/exports.h"

namespace editor {
namespace {

// Those of the files that exist which saving under `stem` replaces.
QStringList filesInTheWay(const QString &stem, SaveForm form)
{
    QStringList paths = {stem + procedureExtension, stem + faultyProcedureExtension};
    if (form != SaveForm::Procedure)
        paths = QStringList(stem + (form == SaveForm::Text ? ".txt" : ".xlsx"));
    paths.removeIf(std::not_fn(platform::fileExists));
    return paths;
}

bool mayOverwrite(const QStringList &paths)
{
    if (std::ranges::none_of(paths, VESKEngLocked))
        return true;
    complain("You are not allowed to overwrite this file.");
    return false;
}

// The contents that the user has opened, saved or agreed to replace.
using KnownFiles = QList<QByteArray>;

// What lies at the paths now. One that can't be read is like no other.
KnownFiles contentsOf(const QStringList &paths)
{
    KnownFiles contents;
    for (const QString &path : paths)
        contents << platform::readFile(path).value_or("Unreadable: " + path.toUtf8());
    return contents;
}

// Another user or another window may have saved the procedure meanwhile, also while a question was open.
bool mayReplaceChanged(const QString &stem, KnownFiles &known)
{
    while (true) {
        const QStringList paths = filesInTheWay(stem, SaveForm::Procedure);
        const KnownFiles present = contentsOf(paths);
        const auto changed = std::ranges::find_if_not(
            present, [&](const QByteArray &content) { return known.contains(content); });
        if (changed == present.end())
            return true;
        if (!confirmCarefully(
                platform::fileNameOf(paths[changed - present.begin()])
                + " has been changed since you opened or saved it here, by somebody else or in another "
                  "window.\nDo you want to replace it?"))
            return false;
        known << present;
    }
}

// What is asked here is no error of the check: stored procedures may have it on purpose.
bool confirmEnds(const Procedure &procedure)
{
    const QStringList doubtful = unreachedEnds(procedure.StepInfo) + newDrivingEnds(procedure);
    return doubtful.isEmpty() || confirmCarefully(doubtful.join(u'\n') + "\n\nSave the procedure so?");
}

bool tellOutcome(const Result<void> &saved)
{
    if (saved)
        inform("File has been saved.");
    else
        complain(saved.error());
    return saved.has_value();
}

Result<void> write(const Procedure &procedure, const QString &stem, const QString &path,
                   platform::ProgramVersion version)
{
    const QStringList replaced = filesInTheWay(stem, SaveForm::Procedure);
    if (procedure.IsWB000Format && !replaced.isEmpty()) {
        const QString old =
            replaced.contains(procedure.FileName, Qt::CaseInsensitive) ? procedure.FileName : replaced[0];
        if (const auto kept = platform::copyFile(old, stem + ".OLD"); !kept)
            return kept;
    }
    formats::TWriteXMLProcFile writer = writerFor(procedure, path);
    writer.WBV1 = version.major;
    writer.WBV2 = version.minor;
    writer.WBV3 = version.release;
    writer.WBV4 = version.build;
    return writer.WriteDeactive();
}

bool SaveAsQPF(Procedure &procedure, const QString &stem, platform::ProgramVersion version, KnownFiles known,
               const ErrorList &listErrors)
{
    constexpr qsizetype longestName = 250;
    if (procedure.IsWB000Format && !confirmCarefully(QString(oldFormatNotice) + "\nDo you want to proceed?"))
        return false;
    const QString name = platform::fileNameOf(stem);
    if (name.size() > longestName || platform::isTooLongFileName(name + procedureExtension)) {
        platform::ask({.text = formats::withByteCount("Procedure name cannot exceed 250 characters.", name),
                       .severity = platform::Severity::Error,
                       .buttons = {platform::Button::Cancel}});
        return false;
    }
    EndAsLastStep(procedure.StepInfo);
    QString path = stem + procedureExtension, superseded = stem + faultyProcedureExtension;
    if (HasSyntaxErrors(procedure, path)) {
        std::swap(path, superseded);
        listErrors();
        inform("Errors Found.  File will be saved with .999 extension");
    } else if (!confirmEnds(procedure)) {
        return false;
    }
    if (!mayReplaceChanged(stem, known))
        return false;
    if (const auto written = write(procedure, stem, path, version); !written)
        return tellOutcome(written);

    procedure.FileName = path;
    procedure.IsWB000Format = false;
    procedure.UpdatePrevStepInfo();
    procedure.PrevFile = platform::readFile(path).value_or(QByteArray());
    AddRecentFile(path);
    if (const auto removed = platform::removeFile(superseded); !removed)
        warn(removed.error() + "\nIt still holds the procedure as it was before.");
    return tellOutcome({});
}

} // namespace

QStringList saveFilters()
{
    return {"Trevik Procedure File (*.000)", "Text File (*.txt)", "Excel Spreadsheet (*.xlsx)"};
}

bool hasProcedureFileName(const Procedure &procedure)
{
    return procedure.FileName.endsWith(procedureExtension)
           || procedure.FileName.endsWith(faultyProcedureExtension);
}

bool saveInPlace(Procedure &procedure, platform::ProgramVersion version, const ErrorList &listErrors)
{
    const QString stem = withoutExtension(procedure.FileName);
    KnownFiles known{procedure.PrevFile};
    return mayOverwrite(filesInTheWay(stem, SaveForm::Procedure)) && mayReplaceChanged(stem, known)
           && SaveAsQPF(procedure, stem, version, known, listErrors);
}

bool saveAs(Procedure &procedure, const QString &chosen, SaveForm form, platform::ProgramVersion version,
            const ErrorList &listErrors)
{
    gridSettings().SaveProcPath = platform::folderOf(chosen);
    const QString stem = withoutExtension(chosen);
    const QStringList replaced = filesInTheWay(stem, form);
    if (!mayOverwrite(replaced))
        return false;
    const KnownFiles known = contentsOf(replaced);
    if (!replaced.isEmpty()
        && !confirmCarefully(platform::fileNameOf(replaced[0])
                             + " already exists.\nDo you want to replace it?"))
        return false;
    if (form == SaveForm::Text)
        return tellOutcome(SaveAsTxt(stem + ".txt", gridTexts(procedure.StepInfo)));
    if (form == SaveForm::Spreadsheet)
        return tellOutcome(SaveAsXLS(stem + ".xlsx", gridTexts(procedure.StepInfo)));
    return SaveAsQPF(procedure, stem, version, known, listErrors);
}

bool VESKEngLocked(const QString &FName)
{
    if (!systemSettings().VESK_ENG_MODE || !platform::fileExists(FName))
        return false;
    const QByteArray content = platform::readFile(FName).value_or(QByteArray());
    return !content.mid(formats::specialModeOffset).startsWith(formats::veskEngMode);
}

} // namespace editor
