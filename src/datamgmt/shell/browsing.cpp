#include "datamgmt/frame/boxes.h"
#include "datamgmt/shell/dialogs/browseform.h"
#include "datamgmt/shell/mainwindow.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "widgets/windows/filedialogs.h"

namespace datamgmt {
namespace {

constexpr char busy[] = "Take it easy! Busy....";
constexpr char noTemplate[] =
    "Browse template not set. Cannot browse files.\nChoose one under File, Browse filter.";

// The file whose name follows or precedes that of `current`, in the order of their upper-case names.
std::optional<QString> neighbourOf(const QString &current, QStringList names, bool next)
{
    const auto upperCase = [](const QString &name) { return name.toUpper(); };
    std::ranges::sort(names, {}, upperCase);
    const auto [same, after] = std::ranges::equal_range(names, current.toUpper(), {}, upperCase);
    if (next)
        return after == names.end() ? std::nullopt : std::optional(*after);
    return same == names.begin() ? std::nullopt : std::optional(*std::prev(same));
}

} // namespace

void TMainForm::Browsefile1Click()
{
    if (!BrowseForm(GeneralSettings, this).edit())
        return;
    glbBrowse = true;
    showMenusOfActiveWindow();
    storeSettings();
    const TGeneralSettings::Bulk &browsed = GeneralSettings.BulkSettings;
    if (!platform::fileExists(browsed.Template))
        return tell(noTemplate);
    if (UnSavedData && !confirmCarefully("You have unsaved data. Proceed with browsing?"))
        return;
    if (platform::fileExists(browsed.CurrentFile))
        browseTo(browsed.CurrentFile);
}

void TMainForm::BrowseFile(bool next)
{
    const TGeneralSettings::Bulk &browsed = GeneralSettings.BulkSettings;
    if (m_batch || isLoading())
        return tell(busy);
    if (!platform::fileExists(browsed.Template))
        return tell(noTemplate);
    if (UnSavedData && !confirmCarefully("You have unsaved data. Proceed with browsing?"))
        return;
    const QString folder = browsed.CurrentFile.isEmpty() ? GeneralSettings.DataPath
                                                         : asFolder(platform::folderOf(browsed.CurrentFile));
    const QStringList names = platform::findFiles(folder, browsed.Mask);
    if (names.isEmpty())
        return tell("Did not find any files matching browse mask");
    const std::optional<QString> name = neighbourOf(platform::fileNameOf(browsed.CurrentFile), names, next);
    if (!name)
        return tell("No more files");
    browseTo(folder + *name);
}

void TMainForm::browseTo(const QString &dataFile)
{
    GeneralSettings.BulkSettings.CurrentFile = dataFile;
    storeSettings();
    const auto report =
        openSections(GeneralSettings.BulkSettings.Template, SaveMode::Template, {dataFile}, true);
    if (report)
        tellFindings(*report);
}

void TMainForm::Bulkprint1Click()
{
    if (m_batch || isLoading())
        return tell(busy);
    if (UnSavedData && !confirmCarefully("You have unsaved data. Proceed with bulk printing?"))
        return;
    const std::optional<QString> templateFile =
        widgets::chooseFileToOpen(this, {.title = "Select template file for batch printing",
                                         .start = GeneralSettings.ChartsPath,
                                         .filters = {"Trevik Chart Template (*.QCT)", "All files (*)"}});
    if (!templateFile)
        return;
    const QStringList dataFiles = widgets::chooseFilesToOpen(
        this, {.title = "Select data file(s) for batch printing", .start = GeneralSettings.DataPath});
    if (dataFiles.isEmpty())
        return;
    m_batch = {.Template = *templateFile, .filesLeft = dataFiles};
    printNextOfBatch();
}

void TMainForm::printNextOfBatch()
{
    if (m_batch->filesLeft.isEmpty()) {
        tellFindings(std::exchange(m_batch, {})->findings);
        return tell("Bulk print done.");
    }
    const QString dataFile = m_batch->filesLeft.takeFirst();
    const auto report = openSections(m_batch->Template, SaveMode::Template, {dataFile}, true);
    if (!report)
        return m_batch.reset();
    m_batch->findings.missingFiles += report->missingFiles;
    m_batch->findings.unreadableFiles += report->unreadableFiles;
    m_batch->findings.badLines = report->badLines; // the template's, so always the same
    const bool isWhole = report->missingFiles.isEmpty() && report->unreadableFiles.isEmpty();
    whenAllComplete("Printing", [this, isWhole, name = platform::fileNameOf(dataFile)] {
        if (isWhole && !PrintAll(name))
            return m_batch.reset();
        QTimer::singleShot(0, this, &TMainForm::printNextOfBatch);
    });
}

} // namespace datamgmt
