/*
 * Puts together the window for controller boards from its tabs and keeps track of it in one slot,
 * which both exports use. BoardConfig opens the window and BoardConfigVisible tells whether it is
 * shown. The settings tab is the one that the edit permission unlocks and that is asked about
 * unsaved changes on closing.
 */
#include "engine/dialogs/boards/boardconfigform.h"

#include "engine/api/dialogs.h"
#include "engine/dialogs/boards/boardsettingstab.h"
#include "engine/dialogs/boards/channeltabs.h"
#include "engine/dialogs/places.h"
#include "engine/dialogs/windowunit.h"
#include "engine/prompts/editpermission.h"
#include "formats/rootconfig.h"
#include "records/system.h"
#include "widgets/fields/controls.h"
#include "widgets/program.h"
#include "widgets/windows/dialog.h"

#include <QLayout>
#include <QMenuBar>
#include <QTabWidget>

namespace engine::dialogs {
namespace {

// Initialised before any code runs, so boardConfigUnit() can hand it out at any time.
constinit WindowUnit slot;

class TBoardConfigForm : public widgets::Dialog
{
public:
    TBoardConfigForm() : Dialog("TBoardConfigForm", "Controller Board Configuration")
    {
        auto *menu = new QMenuBar;
        menu->addAction(widgets::action(this, {"mnuHelp", "Help"}, [] {
            widgets::showHelp(formats::helpFile(), "Trevik.chm was not found in the Trevik directory.");
        }));
        layout()->setMenuBar(menu);

        QTabWidget *tabs = add(new QTabWidget, 1);
        tabs->setObjectName("PageControl");
        tabs->setUsesScrollButtons(false);
        tabs->addTab(m_settings = new BoardSettingsTab, "Board Settings");
        tabs->addTab(makeChannelAssignmentTab(), "Channel Assignment");
        if (base::settings().SystemType == 1)
            tabs->addTab(makeCombineTab(), "Combine channel");

        add(widgets::label("PasswordHint", "Right-click to enter the password."));
        // Comes after the tabs are made, since the permission's callback uses m_settings, which is
        // null until then.
        m_permission.offerIn(*this);
        // An empty name means that nothing would be lost.
        askBeforeLosing([this] { return m_settings->unsaved(); });
        setEscapeButton(addButton(
            "CloseBtn", "&Close", [this] { reject(); }, QDialogButtonBox::RejectRole));
    }

private:
    BoardSettingsTab *m_settings = nullptr;
    prompts::EditPermission m_permission{[this](bool granted) { m_settings->EnableControls(granted); }};
};

} // namespace

Unit &boardConfigUnit()
{
    return slot;
}

extern "C" void BoardConfig()
{
    showWindow<TBoardConfigForm>(slot, Place::BoardConfig);
}

extern "C" qint16 BoardConfigVisible()
{
    return records::wordBool(isShown(slot));
}

} // namespace engine::dialogs
