/*
 * Runs the dialogs that open and save tray layouts and system layouts. Each function takes its
 * request from trayLayouts() or systemLayouts(), so opening and saving share the folder, filter
 * and suffix of their kind. The dialog's answer is passed on as it is, and reading or writing the
 * file is left to the caller.
 */
#include "formation/windows/setup/pages/layoutfiles.h"

#include "formats/formation/systemlayout.h"
#include "formats/formation/traylayout.h"
#include "platform/files/files.h"
#include "widgets/windows/filedialogs.h"

namespace formation {
namespace {

// `name` is a file to propose, or empty.
widgets::FileRequest inFolder(const QString &folder, const QString &name, const QString &filter,
                              const QString &suffix)
{
    (void)platform::makeFolders(folder); // or else the dialog starts elsewhere
    // The name "A" in the folder "C:\Trays" gives "C:\Trays\A"; without a name the folder itself
    // is the start, and no file is proposed.
    return {.start = name.isEmpty() ? folder : folder + u'\\' + name,
            .filters = {filter},
            .defaultSuffix = suffix};
}

// Opening leaves out the name, while saving passes its proposal.
widgets::FileRequest trayLayouts(const TShellSettings &settings, const QString &name = {})
{
    return inFolder(formats::trayLayoutFolder(settings.SystemPath), name, "Trevik Tray Definition (*.QTD)",
                    "QTD");
}

widgets::FileRequest systemLayouts(const TShellSettings &settings, const QString &name = {})
{
    return inFolder(formats::systemLayoutFolder(settings.SystemPath), name,
                    "Trevik Formation Definition (*.QFD)", "QFD");
}

} // namespace

std::optional<QString> chooseTrayLayoutToOpen(QWidget *parent, const TShellSettings &settings)
{
    return widgets::chooseFileToOpen(parent, trayLayouts(settings));
}

std::optional<QString> chooseTrayLayoutToSave(QWidget *parent, const TShellSettings &settings,
                                              const QString &proposal)
{
    return widgets::chooseFileToSave(parent, trayLayouts(settings, proposal));
}

std::optional<QString> chooseSystemLayoutToOpen(QWidget *parent, const TShellSettings &settings)
{
    return widgets::chooseFileToOpen(parent, systemLayouts(settings));
}

std::optional<QString> chooseSystemLayoutToSave(QWidget *parent, const TShellSettings &settings,
                                                const QString &proposal)
{
    return widgets::chooseFileToSave(parent, systemLayouts(settings, proposal));
}

} // namespace formation
