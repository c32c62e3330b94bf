/*
 * Builds the main window around the tray grid and ties it to the shell, the tester and broadcast
 * alarms. The constructor makes the widgets and connections, and start() then shows the window and
 * launches the tester. Updates of the shell reach refresh(), which redraws the grid. Closing takes
 * two passes: the first close request is refused and leads to shutDown(), which suspends the
 * system and sets m_closing; from then on refresh() calls close() again until closeEvent() finds
 * the cells at rest or the wait over. Alarms go through takeAlarm(), which may start the tester
 * once more or begin a safety shutdown.
 */
#include "formation/windows/main/mainform.h"

#include "formation/windows/main/alarms.h"
#include "platform/messages.h"
#include "platform/oneof.h"
#include "platform/processes/instancelock.h"
#include "widgets/fields/controls.h"
#include "widgets/program.h"
#include "widgets/windows/firstsize.h"

#include <QApplication>
#include <QCloseEvent>
#include <QListWidget>
#include <QMenuBar>
#include <QScopedValueRollback>
#include <QVBoxLayout>

namespace formation {

using namespace std::chrono_literals;

// makeCommands() hides the button of this name, and keyPressEvent() toggles it.
constexpr char outputButton[] = "DigitalOutputBtn";

// The grid, the event list and the button panel are made without a parent; makeGround() puts them
// into layouts, through which Qt comes to own them.
TMainForm::TMainForm(Shell &shell)
    : m_shell(shell),
      m_grid(new TrayGrid(shell.state(), shell.settings())),
      m_lastEvents(new QListWidget),
      m_buttons(new QWidget),
      m_popup(new QMenu(this))
{
    setObjectName("MainForm");
    setWindowTitle(QString("Main Status         %1   Formation Desk   Version %2")
                       .arg(shell.settings().SystemID, QApplication::applicationVersion()));
    setCentralWidget(makeGround());
    makeCommands();
    widgets::giveFirstSize(*this, {1000, 700});
    m_grid->setFocus();

    hearCodes();
    connect(&m_starter, &TrayStarter::leftFor, this, &TMainForm::processBarcode);
    // The callback is tied once here, so takeAlarm() need only start the timer.
    m_testerAwaited.callOnTimeout(this, &TMainForm::startTesterOnceFree);

    connect(m_grid, &QWidget::customContextMenuRequested, this, [this] { m_popup->popup(QCursor::pos()); });
    connect(m_grid, &QTableWidget::cellDoubleClicked, this, &TMainForm::showDetail);
    connect(&shell, &Shell::updated, this, &TMainForm::refresh);
    // Once m_closing is set, the wait window counts down the shutdown, and a contact move must not
    // replace that time.
    connect(&shell, &Shell::contactsMove, this, [this](TrayPlace, int seconds) {
        if (!m_closing)
            m_startWait.wait(seconds);
    });
    connect(&shell, &Shell::logged, this, &TMainForm::showLastEvent);
    // If listening fails, the error is logged and the window works on without alarms.
    if (auto alarms = platform::BroadcastListener::listen(
            memshare::alarmMessage, [this](qint64 source, qint64 code) { takeAlarm(source, code); }))
        m_alarms = std::move(*alarms);
    else
        shell.AddToLog(alarms.error());
}

void TMainForm::start()
{
    show();
    m_shell.AddToLog("Zevozidar odeve started");
    // For this minute an alarm that a tester runs already counts as a leftover of the last shell,
    // see takeAlarm().
    m_lastTesterCloses.setRemainingTime(1min);
    startTester();
}

void TMainForm::startTester()
{
    constexpr auto testerStarts = 10s;
    m_shell.StartTester();
    // With this as context, Qt drops the call if the window is destroyed within the ten seconds.
    QTimer::singleShot(testerStarts, this, [this] { m_shell.system().raise(memshare::HideTester); });
}

// Called every second while m_testerAwaited runs. It keeps waiting as long as the old tester holds
// its lock and the minute isn't over; after that the polling ends, whether or not a tester can be
// started.
void TMainForm::startTesterOnceFree()
{
    const bool isFree = !platform::InstanceLock::isHeld("TvkTest32");
    if (!isFree && !m_lastTesterCloses.hasExpired())
        return;
    m_testerAwaited.stop();
    // A default deadline has already expired, so a further alarm doesn't begin the waiting anew.
    m_lastTesterCloses = {};
    if (isFree && !m_closing)
        startTester();
}

QWidget *TMainForm::makeGround()
{
    constexpr int events = 4;
    m_grid->setContextMenuPolicy(Qt::CustomContextMenu);
    m_lastEvents->setObjectName("LastEvents");
    m_lastEvents->setSelectionMode(QAbstractItemView::NoSelection);
    m_lastEvents->setWordWrap(true);
    // Room for four lines of text, with two more for frame and spacing.
    const int height = m_lastEvents->fontMetrics().height() * (events + 2);
    m_lastEvents->setFixedHeight(height);

    auto *legend = new QWidget;
    auto *colors = new QGridLayout(legend);
    constexpr int rows = 4;
    for (int index = 0; const auto &[text, color] : statusColors()) {
        QLabel *sample = widgets::label(QString("Legend%1").arg(index), text);
        widgets::setColors(*sample, inkOn(color), color);
        sample->setMargin(2);
        // Fills the legend column by column: with four rows, index 5 stands in row 1 of column 1,
        // both counted from 0.
        colors->addWidget(sample, index % rows, index / rows);
        ++index;
    }

    auto *trays = new QVBoxLayout;
    trays->addWidget(m_grid, 1);
    trays->addWidget(
        widgets::row({widgets::group("Last events", m_lastEvents), widgets::group("Color codes", legend)}));
    auto *ground = new QWidget;
    auto *layout = new QHBoxLayout(ground);
    layout->addLayout(trays, 1);
    layout->addWidget(m_buttons);
    return ground;
}

void TMainForm::makeCommands()
{
    std::vector<QMenu *> menus;
    // The titles stand in the order of the enum Menu, whose values index this vector.
    for (const char *title : {"&File", "&View", "&Control", "&Edit", "&Help"})
        menus.push_back(menuBar()->addMenu(title));
    auto *column = new QVBoxLayout(m_buttons);
    column->setContentsMargins({});
    for (const Command &command : commands()) {
        const QString name = command.name;
        // The object name is the command's name plus its place, by which findChild() finds it
        // later, as with "EditRegimeItem".
        const auto addTo = [&](QMenu *menu, const char *place, const char *caption) {
            QAction *action = widgets::action(this, {.name = name + place, .caption = caption}, command.run);
            menu->addAction(action);
        };
        if (command.menu != NoMenu)
            addTo(menus[command.menu], "Item", command.caption);
        if (command.popup)
            addTo(m_popup, "Popup", command.popup);
        if (command.button) {
            QPushButton *button = widgets::button(name + "Btn", command.button, command.run);
            column->addWidget(button);
        }
    }
    column->addStretch();
    // findChild() gives null if no command makes this button, so commands() must keep one whose
    // name and "Btn" yield it.
    findChild<QPushButton *>(outputButton)->hide();
    allowManualStart();
    // Decided each time the menu opens, so that a changed barcode type counts at once.
    connect(menus[Edit], &QMenu::aboutToShow, this, [this] {
        findChild<QAction *>("EditRegimeItem")->setVisible(m_shell.settings().BarcodeType == 4);
    });
}

void TMainForm::allowManualStart()
{
    findChild<QPushButton *>("StartBtn")->setEnabled(!m_shell.settings().NoManStart);
}

void TMainForm::refresh()
{
    m_grid->refresh();
    allowManualStart();
    // Repeats the close request, and closeEvent() decides whether the time has come.
    if (m_closing)
        close();
}

void TMainForm::showLastEvent(const QString &line)
{
    constexpr int most = 4;
    m_lastEvents->addItem(line);
    // takeItem() only detaches the oldest line; the caller has to delete it.
    while (m_lastEvents->count() > most)
        delete m_lastEvents->takeItem(0);
    m_lastEvents->scrollToBottom();
}

void TMainForm::takeAlarm(qint64 source, qint64 code)
{
    const QString text = alarmText(source, code);
    // A code without a text is ignored altogether: it is neither logged nor acted on.
    if (text.isEmpty())
        return;
    m_shell.AddToLog(text);
    if (AlarmSource(source) == AlarmSource::Tester && code == TesterStarted)
        m_shell.system().readTesterAnew();
    // The tester just launched met an older one. The lock is then polled each second for up to
    // another minute; while that goes on, repeated alarms don't prolong it.
    if (AlarmSource(source) == AlarmSource::Tester && code == TesterRunsAlready
        && !m_lastTesterCloses.hasExpired() && !m_testerAwaited.isActive()) {
        m_lastTesterCloses.setRemainingTime(1min);
        m_testerAwaited.start(1s);
    }
    if (AlarmSource(source) != AlarmSource::Power)
        return;
    // Any power code other than OnBatteries calls the safety shutdown off.
    if (code == OnBatteries)
        m_safetyShutdown.StartSD(text);
    else
        m_safetyShutdown.StopSD();
}

// Ctrl, Alt and Shift together with Tab or Pause show or hide the digital output button. Qt
// reports Tab with Shift as Backtab, so both are checked.
void TMainForm::keyPressEvent(QKeyEvent *event)
{
    constexpr Qt::KeyboardModifiers all = Qt::ControlModifier | Qt::AltModifier | Qt::ShiftModifier;
    const bool isSecret = platform::isOneOf(event->key(), Qt::Key_Tab, Qt::Key_Backtab, Qt::Key_Pause);
    if (!isSecret || (event->modifiers() & all) != all)
        return QMainWindow::keyPressEvent(event);
    auto *button = findChild<QPushButton *>(outputButton);
    button->setVisible(button->isHidden());
}

bool TMainForm::cellsRest() const
{
    using enum ChannelState;
    return std::ranges::none_of(m_shell.state().cells, [](const Cell &cell) {
        return platform::isOneOf(cell.state, Active, Start, Starting, Waiting);
    });
}

// Its data are being copied, and only then it is handed on.
bool TMainForm::isStopping() const
{
    return std::ranges::find(m_shell.state().trays, TrayStatus::Stopping, &Tray::GenStatus)
           != m_shell.state().trays.end();
}

// A cell that the tester has yet to start would start with the next program start, if the tester ended before
// it has seen that the cell is suspended.
void TMainForm::closeEvent(QCloseEvent *event)
{
    if (m_closing) {
        // A hanging tester or the expired deadline ends the wait even if cells are still active.
        const bool isTime =
            m_closing->hasExpired() || m_shell.state().TvkTest32Hanging || (cellsRest() && !isStopping());
        event->setAccepted(isTime);
        if (isTime)
            m_shell.system().raise(memshare::ShutDownTester);
        return;
    }
    event->ignore();
    shutDown("Shut down?");
}

void TMainForm::answerLogout()
{
    shutDown("You can log out or switch off once the system is shut down. Shut down?");
}

void TMainForm::shutDown(const QString &question)
{
    constexpr int longestWait = 15; // seconds
    // The question runs its own event loop, in which another close request or a logout can arrive;
    // it must not ask a second time.
    if (m_closing || m_asksForShutdown)
        return;
    // Falls back to false on every way out, so the operator can ask again after a cancel.
    const QScopedValueRollback asking(m_asksForShutdown, true);
    const bool goOn = !cellsRest() && !Shell::isTesterThere();
    const QString warning = "The tester is closed, and the cells go on. To stop them, choose \"Cancel\", and "
                            "\"Restart Tester\" in the menu \"File\".\n\n";
    if (!platform::acceptCarefully(goOn ? warning + question : question, platform::Severity::Warning)
        || !m_shell.askPassword())
        return;
    m_shell.AddToLog("Operator shut down of zevozidar odeve.");
    m_shell.suspend(Target::system());
    // The deadline takes milliseconds, here 15000, while the wait window takes seconds.
    m_closing.emplace(longestWait * 1000);
    // Qt applies a change of modality only when a window is next shown, so it is hidden first.
    m_startWait.hide();
    m_startWait.setModal(true);
    m_startWait.wait(longestWait);
}

} // namespace formation
