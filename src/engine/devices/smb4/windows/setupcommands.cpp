#include "engine/devices/smb4/windows/setupwindow.h"

#include "engine/base/state/shared.h"
#include "engine/devices/smb4/plugins.h"
#include "engine/devices/smb4/setup/tables.h"
#include "engine/prompts/passworddlg.h"
#include "formats/typedlist.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/windows/filedialogs.h"
#include "widgets/windows/repeatedquestion.h"

#include <QPointer>

namespace engine::devices::smb4 {
namespace {

// A test may have been started on the position since the window was opened.
bool configurePlugin(Place place, const QString &path, const QString &comments)
{
    if (const Result<void> free = checkIsFree(place); !free) {
        warn(free.error());
        return false;
    }
    changeSetup(place, [&](PositionSetup &setup) {
        setup.plugin.QSCI_Configured = true;
        setup.plugin.QSCI_DLL_Path = path;
        setup.plugin.QSCI_Comments = comments;
    });
    return true;
}

bool askToSaveAfterUnload(QWidget *window)
{
    if (Verify_Unload()) {
        const widgets::RepeatedAnswer answer = widgets::askRepeatedQuestion(
            window, "Save Configuration?",
            "Warning! You are about to unload the QSCI DLL. Would you like to save this configuration?");
        Autosave_Unload() = answer.yes;
        Verify_Unload() = answer.askAgain;
    }
    return Autosave_Unload();
}

} // namespace

bool TSetupSMB4Form::savePosition()
{
    return orWarn(SavePos(m_place, draft()));
}

void TSetupSMB4Form::releasePlace(Place place)
{
    sendModuleList(place);
}

void TSetupSMB4Form::copyFrom(Place from, ListKind kind)
{
    const PositionSetup source = setupOf(from);
    if (kind == ListKind::Header)
        return m_headerPage->setRows(draftOf(source).headerFields);
    if (source.plugin.QSCI_Configured) {
        if (!configurePlugin(m_place, source.plugin.QSCI_DLL_Path, source.plugin.QSCI_Comments))
            return;
    } else if (setupOf(m_place).plugin.QSCI_Configured) {
        disablePlugin(m_place);
    }
    showPositionList(source);
}

void TSetupSMB4Form::copyTo(const std::vector<int> &channels)
{
    const PositionDraft shown = draft();
    PositionSetup trial = setupOf(m_place);
    if (const Result<void> fits = applyDraft(shown, trial); !fits)
        return warn(fits.error());
    for (const int channel : channels)
        copyToChannel(channel, shown, trial.plugin);
    StoreSMB4Setup(true);
}

void TSetupSMB4Form::copyToChannel(int channel, const PositionDraft &source, const TQSCIPosSettings &plugin)
{
    const Place target = *placeOfChannel(channel);
    if (const TQSCIPosSettings old = setupOf(target).plugin;
        plugin.QSCI_Configured ? old.QSCI_Loaded : old.QSCI_Configured)
        disablePlugin(target);
    if (!plugin.QSCI_Configured)
        orWarn(applyPosition(target, source));
    else if (configurePlugin(target, plugin.QSCI_DLL_Path, plugin.QSCI_Comments))
        QSCISetandLoadStartupTask({.place = target, .Chan = channel, .draft = source});
}

void TSetupSMB4Form::togglePlugin()
{
    if (!m_pluginEnabled->isChecked() || setupOf(m_place).plugin.QSCI_Configured)
        return disablePlugin(m_place);
    const std::optional<QString> path = widgets::chooseFileToOpen(
        this, {.start = base::systemFile(u"QSCI"), .filters = {"DLL files (*.dll)"}});
    if (!path)
        return disablePlugin(m_place);
    if (!configurePlugin(m_place, *path, setupOf(m_place).plugin.QSCI_Comments))
        return m_pluginEnabled->setChecked(false);
    m_pluginFile->setText(*path);
    enableRowButtons(false);
    enable({"ImportBtn", "ExportBtn"}, false);
}

void TSetupSMB4Form::disablePlugin(Place place)
{
    if (const Result<void> free = checkIsFree(place); !free) {
        m_pluginEnabled->setChecked(setupOf(m_place).plugin.QSCI_Configured);
        return warn(free.error());
    }
    const bool wasLoaded = dropPlugin(place);
    PositionDraft emptied = draft();
    emptied.fields = FieldRows(1);
    if (place == m_place) {
        showPositionList(setupOf(place));
        showDraft(emptied);
    }
    if (!wasLoaded)
        return;
    const bool isSettled = !askToSaveAfterUnload(this) || orWarn(SavePos(place, emptied));
    if (isSettled && place == m_place)
        noteSaved();
}

void TSetupSMB4Form::setAndLoadPlugin()
{
    const TQSCIPosSettings plugin = setupOf(m_place).plugin;
    const std::vector<int> channels = channelsOn(m_place);
    if (!plugin.QSCI_Configured || plugin.QSCI_Loaded)
        return;
    if (widgets::typedNumber(m_busVoltage->text()).value_or(0) == 0)
        return warn("You must configure bus voltage and clock divisor before loading a DLL");
    if (channels.empty() || !configurePlugin(m_place, plugin.QSCI_DLL_Path, m_pluginComments->text()))
        return;
    const auto showLoaded = [window = QPointer(this), place = m_place] {
        if (window && window->m_place == place) {
            window->showPositionList(setupOf(place));
            window->noteSaved();
        }
    };
    QSCISetandLoadStartupTask(
        {.place = m_place, .Chan = channels.back(), .draft = draft(), .loaded = showLoaded});
}

void TSetupSMB4Form::resetModules(bool (*reset)(int board))
{
    if (!prompts::askServicePassword(this))
        return;
    const std::optional<QString> modules =
        platform::askText("Reset SB Modules", "Enter SB Module indexes (1) to reset");
    if (!modules)
        return;
    if (const Result<void> checked = formats::checkTypedList(*modules); !checked)
        return warn(checked.error());
    for (int board = 0; board < boardCount(); ++board) {
        if (ValueInRangeList(*modules, board + 1))
            reset(board);
    }
}

} // namespace engine::devices::smb4
