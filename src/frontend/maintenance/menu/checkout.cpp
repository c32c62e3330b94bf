/*
 * Builds the maintenance page from a table of commands and runs the one whose button is pressed.
 * run disables the page, lets the command prepare itself, checks the operator's right and then
 * calls the action. Actions that open an engine window return while it is still open, so
 * awaitEngineWindow polls until it has closed and only then enables the page again. Leaving the
 * page goes through gosys_Click, which stores the channel tables first.
 */
#include "frontend/maintenance/menu/checkout.h"

#include "frontend/maintenance/chambers/evchambersetupform.h"
#include "frontend/maintenance/menu/commands.h"
#include "frontend/maintenance/menu/displayform.h"
#include "frontend/maintenance/users/rights.h"
#include "frontend/maintenance/users/session.h"
#include "frontend/maintenance/users/setuserform.h"
#include "frontend/maintenance/users/useredits.h"
#include "frontend/startup/boards/type18.h"
#include "frontend/startup/config/systemini.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/channelcells.h"
#include "frontend/startup/state/mainwindow.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "widgets/fields/controls.h"

#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>
#include <QPointer>
#include <QScrollArea>
#include <QTimer>

namespace frontend {
namespace {

constexpr int engineWindowPollMs = 200;
// Handed to guarded along with a command's action, and again with each poll of its window.
enum Place { UserLibraryTimer = 1300, MaintenanceTimer = 1400, AssignmentTimer = 1500 };

template<typename Form>
void runForm()
{
    // The form lives on the stack and runModal holds the call until it closes, so commands made
    // this way need no windowIsOpen.
    Form form(mainWindow().frame());
    widgets::runModal(form);
}

bool ensureUsers()
{
    // The first administrator is set up only when the user list is empty. As a prepare step this
    // comes before the right is checked, when there would otherwise be no user to check against.
    return !userData().Users.empty() || setUpFirstAdmin();
}

bool requireIdleChannel()
{
    // One available channel is enough. With no positions at all the search finds nothing, and the
    // operator gets the same message.
    const bool found = std::ranges::any_of(
        state().positions, [](const auto &position) { return position.Stat == ChannelState::Available; });
    if (!found)
        alert("No Channels are Available, Maintenance can not be performed.");
    return found;
}

} // namespace

struct Checkout::Command {
    const char *name;
    const char *caption;
    // Without a value the command is open to everyone, and the engine is given 0 as the operator's
    // rights.
    std::optional<Right> right;
    std::function<void()> act;
    // Left empty for actions that are finished when they return; the page is then enabled again at
    // once.
    std::function<bool()> windowIsOpen; // when `act` opens a window of the engine
    bool enabled = true;
    std::function<bool()> prepare; // before the right is asked for; false when the command can't run
    Place place = MaintenanceTimer;
};

// The enabled flags are worked out when the page is built, so a later change of the settings shows
// only on a new page. Conditions inside an action, such as the choice between the two smart
// battery windows, are read when the button is pressed.
std::vector<Checkout::Command> Checkout::commands()
{
    using std::ref;
    const Settings &s = settings();
    // A System.ini that can't be loaded counts as an empty one, which gives 0 and leaves the FRA
    // MUX button disabled.
    const int MaxFRA = loadSystemIni().value_or(platform::IniFile()).readInt(u"FRA_Settings", u"MaxFRA", 0);
    // clang-format off
    return {
        {"brdreset", "&Reset Board", Right::ResetBoard, resetBoards},
        {"SetPWBtn", "&Setup users", Right::UserAdministration, runForm<SetUserForm>, {}, s.Enable_Password, ensureUsers},
        {"DelArchiveBtn", "Delete Archive Files", Right::DeleteArchived, ref(dll::DelArchive),
         ref(dll::DelArchiveVisible)},
        {"smtbat", "&Smart Battery Configuration", Right::SmartBatteryConfiguration,
         [] { settings().SMB4_Boards > 0 ? dll::SetupSMB4() : dll::SetupSMB(); },
         [] { return dll::SetupSMBVisible() || dll::SetupSMB4Visible(); },
         !s.hasWideBoards() && s.hasSmartBatteryBoards(), {}, AssignmentTimer},
        {"DllConfigBtn", "&User DLL Configuration", Right::AssignAux, ref(dll::SetupDLL), ref(dll::SetupDLLVisible),
         !s.hasWideBoards(), {}, UserLibraryTimer},
        {"configaddin", "&Assign Auxiliary Inputs", Right::AssignAux, ref(dll::AssignAux), ref(dll::AssignAuxVisible),
         s.Auxiliary_Input_Boards > 0, {}, AssignmentTimer},
        {"CheckChanBtn", "Setup and C&heck Channels", Right::SetOutput, ref(dll::CheckChanDLL),
         ref(dll::CheckChanDLLVisible), true, requireIdleChannel},
        {"calprt", "&Print Calibration Dates", {}, [] { printCalibrationDates(mainWindow().frame()); }, {},
         !s.hasWideBoards()},
        {"SetNIUBtn", "Set channels not in use", Right::SetNotInUse, ref(dll::SetNotInUse),
         ref(dll::SetNotInUseVisible)},
        {"SW_IO_Btn", "Software handled Digital I/O", Right::AssignAux, ref(dll::SW_DIG_IO_Config),
         ref(dll::SW_DIG_IO_Visible), s.SW_DIG_OUT_Boards != 0 || s.SW_DIG_IN_Boards != 0},
        {"brdconfig", "Controller &Board Configuration", Right::BoardConfiguration, ref(dll::BoardConfig),
         ref(dll::BoardConfigVisible)},
        {"IPDeviceBtn", "IP Device Status", {}, ref(dll::IPDeviceStatus), ref(dll::IPDeviceStatusVisible)},
        {"EVsettingsBtn", "Environmental chamber settings", Right::AssignAux, runForm<EVChamberSetupForm>, {},
         s.Environmental_Chamber == records::AnalogChambers},
        {"SetFRAMUXbtn", "Set FRA MUX", Right::FraAssignment, ref(dll::SetFRAMUX), ref(dll::SetFRAMUXVisible),
         MaxFRA > 0},
        {"SetCellBalanceBtn", "Set Cell Balancer", Right::AssignAux, ref(dll::SetupCellBalancer),
         ref(dll::SetupCellBalancerVisible), s.CellBalanceBoards != 0},
        {"SetNetBtn", "Set Net Adapter", Right::LanAdapter, [] { dll::SetNetAdapter(""); },
         ref(dll::SetNetAdapterVisible)},
        {"DisplayBtn", "Display", Right::DisplaySettings, [] { editDisplayUnits(mainWindow().frame()); }},
        {"ShowEventBtn", "&Show events log", {}, showEventsLog},
        {"SetupTvkNetBtn", "Setup TvkNet", Right::FraAssignment, ref(dll::TvkNetSetup), ref(dll::TvkNetSetupVisible)},
        {"ReportProblemBtn", "Report Problem to Trevik", Right::FraAssignment, ref(dll::ReportProblem),
         ref(dll::ReportProblemVisible)},
    };
    // clang-format on
}

Checkout::Checkout(QWidget *parent) : QWidget(parent)
{
    using namespace widgets;
    setObjectName("Checkout");
    setWindowTitle("Maintenance Selection");
    auto *buttons = new QWidget;
    auto *layout = new QVBoxLayout(buttons);
    layout->setSpacing(2);
    for (const Command &command : commands()) {
        // The button keeps its own copy of the command, since the table is a temporary that is
        // gone after the loop.
        QPushButton *commandButton = button(command.name, command.caption, [this, command] { run(command); });
        commandButton->setEnabled(command.enabled);
        layout->addWidget(commandButton);
    }
    layout->addSpacing(fontMetrics().height() / 2);
    // Being in the same layout makes this button a child of `buttons` too, which the searches for
    // the default buttons and the focus proxy below depend on.
    layout->addWidget(button("gosys", "&Return to Main Status", [this] { gosys_Click(); }));
    // In a large font it may be higher than a small screen, and the main window would grow with it.
    auto *middle = new QWidget;
    (new QVBoxLayout(middle))->addWidget(group(windowTitle(), buttons), 0, Qt::AlignCenter);
    auto *room = new QScrollArea;
    room->setFrameShape(QFrame::NoFrame);
    room->setFocusPolicy(Qt::NoFocus);
    // Lets the content grow with the scroll area, so that the group stays centred when there is
    // room to spare.
    room->setWidgetResizable(true);
    room->setWidget(middle);
    connect(qApp, &QApplication::focusChanged, room, [room](const QWidget *, QWidget *focused) {
        // A button that is clicked would move away from under the mouse.
        const bool isClicked = QApplication::mouseButtons() != Qt::NoButton;
        // The focused widget is null when the focus leaves the application, and it may belong to
        // another window; neither should scroll this page.
        if (focused && !isClicked && room->isAncestorOf(focused))
            room->ensureWidgetVisible(focused);
    });
    auto *page = new QVBoxLayout(this);
    page->setContentsMargins({});
    page->addWidget(room);
    for (QPushButton *each : buttons->findChildren<QPushButton *>())
        each->setAutoDefault(true); // Enter presses the one in focus
    setFocusProxy(buttons->findChild<QPushButton *>("gosys"));
}

// The order matters: the receiver of returned() disposes of this page, so nothing after the signal
// may touch a member. The result is a local variable, and a failure to store is told last, without
// keeping the operator on this page.
void Checkout::gosys_Click()
{
    const Result<void> stored = storeChannelTables();
    UpdateMsGrd(allChannels);
    Q_EMIT returned();
    if (!stored)
        alert(stored.error());
}

void Checkout::keyPressEvent(QKeyEvent *event)
{
    // Qt delivers no key presses to a disabled widget, so Escape can't leave the page while a
    // command is at work.
    if (event->key() == Qt::Key_Escape)
        gosys_Click();
    else
        QWidget::keyPressEvent(event);
}

void Checkout::run(const Command &original)
{
    // A shutdown may take this page away while the command waits for the operator.
    const Command command = original;
    // Becomes null if the page is destroyed during the questions or the action, hence the tests of
    // it before members are used again.
    const QPointer page(this);
    setEnabled(false);
    // prepare comes first and a false from it ends the evaluation, so the operator isn't asked for
    // a right to a command that can't run.
    const bool allowed =
        (!command.prepare || command.prepare()) && (!command.right || IsAllowed(*command.right));
    if (allowed && page) {
        // Must precede the action, so that the engine has the rights of this command and not those
        // of the one before.
        dll::SetOperatorRights(command.right ? admittedRights() : 0);
        guarded(command.place, command.act);
    }
    // Also reached when the command was refused, because this call is what enables the page again.
    if (page)
        awaitEngineWindow(command);
}

void Checkout::awaitEngineWindow(const Command &command)
{
    bool isOpen = false;
    // guarded runs first and the probe sets isOpen inside it. If guarded returns false the window
    // counts as open, so the page stays disabled and the question is put again at the next poll.
    if (command.windowIsOpen)
        isOpen = !guarded(command.place, [&] { isOpen = command.windowIsOpen(); }) || isOpen;
    if (isOpen) {
        // With the page as its context, the pending call is dropped if the page is destroyed
        // meanwhile.
        QTimer::singleShot(engineWindowPollMs, this, [this, command] { awaitEngineWindow(command); });
        return;
    }
    // Enabling has to come before setFocus, as a disabled button can't take the focus. The button
    // is found by the command's name.
    setEnabled(true);
    findChild<QWidget *>(command.name)->setFocus();
}

} // namespace frontend
