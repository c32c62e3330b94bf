#include "formation/windows/setup/pages/layoutfiles.h"

#include "formats/formation/systemlayout.h"
#include "formats/formation/traylayout.h"
#include "platform/files.h"
#include "widgets/windows/filedialogs.h"

namespace formation {
namespace {

widgets::FileRequest inFolder(const QString &folder, const QString &filter, const QString &suffix)
{
    (void)platform::makeFolders(folder); // or else the dialog starts elsewhere
    return {.start = folder, .filters = {filter}, .defaultSuffix = suffix};
}

widgets::FileRequest trayLayouts(const TShellSettings &settings)
{
    return inFolder(formats::trayLayoutFolder(settings.SystemPath), "Trevik Tray Definition (*.QTD)", "QTD");
}

widgets::FileRequest systemLayouts(const TShellSettings &settings)
{
    return inFolder(formats::systemLayoutFolder(settings.SystemPath), "Trevik Formation Definition (*.QFD)",
                    "QFD");
}

} // namespace

std::optional<QString> chooseTrayLayoutToOpen(QWidget *parent, const TShellSettings &settings)
{
    return widgets::chooseFileToOpen(parent, trayLayouts(settings));
}

std::optional<QString> chooseTrayLayoutToSave(QWidget *parent, const TShellSettings &settings)
{
    return widgets::chooseFileToSave(parent, trayLayouts(settings));
}

std::optional<QString> chooseSystemLayoutToOpen(QWidget *parent, const TShellSettings &settings)
{
    return widgets::chooseFileToOpen(parent, systemLayouts(settings));
}

std::optional<QString> chooseSystemLayoutToSave(QWidget *parent, const TShellSettings &settings)
{
    return widgets::chooseFileToSave(parent, systemLayouts(settings));
}

} // namespace formation
