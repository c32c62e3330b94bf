/*
 * Keeps GeneralSettings in step with what the user chooses and asks where charts and templates
 * shall be saved. A new orientation or folder goes into GeneralSettings first and is then handed
 * on by storeSettings. The methods that ask for a name only return a path; writing the file is
 * left to the caller.
 */
#include "datamgmt/frame/shell.h"

#include "datamgmt/frame/boxes.h"
#include "datamgmt/frame/savename.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "printing/printer/printer.h"

namespace datamgmt {

void Shell::storeSettings()
{
    orComplain(SetIni(GeneralSettings));
}

// The stored orientation is applied on the first call alone, so a later change isn't undone by
// fetching the printer again.
printing::TPrinter &Shell::printer()
{
    printing::TPrinter &printer = printing::Printer();
    if (!std::exchange(m_hasSetUpPrinter, true))
        printer.SetOrientation(GeneralSettings.PrintsLandscape ? printing::poLandscape
                                                               : printing::poPortrait);
    return printer;
}

void Shell::storePrinterSettings()
{
    // Going through printer() applies the stored orientation before it is read back, should this
    // be the first use. If the printer gives no settings, the old value stays.
    if (const auto settings = printer().settings())
        GeneralSettings.PrintsLandscape = settings->orientation == printing::poLandscape;
    storeSettings();
}

void Shell::offerDataPath(const QString &chosenFile)
{
    const QString folder = asFolder(platform::folderOf(chosenFile));
    if (folder == GeneralSettings.DataPath || !confirm("Data path changed. Use this as default?"))
        return;
    GeneralSettings.DataPath = folder;
    storeSettings();
}

void Shell::offerChartsPath(const QString &chosenFile)
{
    const QString folder = asFolder(platform::folderOf(chosenFile));
    if (folder.compare(GeneralSettings.ChartsPath, Qt::CaseInsensitive) == 0
        || !confirm(QString("Data path changed to %1. Use this as default?").arg(folder)))
        return;
    GeneralSettings.ChartsPath = folder;
    storeSettings();
}

std::optional<QString> Shell::askChartName(SaveMode mode)
{
    // An index into the filters below, 0 for charts and 1 for templates, so their order must stay.
    int filter = mode == SaveMode::Chart ? 0 : 1;
    return chooseNameToSave(
        nullptr, {.title = mode == SaveMode::Chart ? "Save chart" : "Save template",
                  .start = GeneralSettings.ChartsPath,
                  .filters = {"Trevik Chart File (*.QCF)", "Trevik Chart Template (*.QCT)", "All files (*)"},
                  .defaultSuffix = mode == SaveMode::Chart ? "QCF" : "QCT",
                  .filterIndex = &filter});
}

std::optional<QString> Shell::askDefaultTemplate()
{
    // The name is appended without a separator, so ChartsPath must end in one.
    const QString path = GeneralSettings.ChartsPath + defaultTemplateName;
    if (platform::fileExists(path) && !platform::confirmCarefully("Default.QCT already exists. Overwrite?"))
        return std::nullopt;
    // A new tester has no folder for charts yet.
    return orComplain(platform::makeFolders(GeneralSettings.ChartsPath)) ? std::optional(path) : std::nullopt;
}

} // namespace datamgmt
