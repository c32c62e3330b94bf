/*
 * Runs the main screen, on which kanbans are begun and ended, tracking numbers scanned and tests
 * started and stopped. The state lives in m_station: the handlers change it and then call refresh
 * or tell, which redraw the fields, tiles and results from it, as tick does too. Keys go through
 * FormKeyPress to m_burst, and when a scan ends, takeScan gives its text to a holder and selects
 * the next usable one. A kanban has to be begun before the test button is enabled, and can be
 * ended only when all channels are available.
 */
#include "engine/customer/vesk/windows/veskform.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/customer/colors.h"
#include "engine/customer/places.h"
#include "engine/customer/vesk/cycle.h"
#include "engine/customer/vesk/results.h"
#include "engine/customer/vesk/windows/adminbox.h"
#include "engine/customer/vesk/windows/channeltile.h"
#include "engine/customer/vesk/windows/startlotform.h"
#include "engine/start/channel/underway.h"
#include "platform/messages.h"
#include "records/vocabulary.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/scans/scanner.h"
#include "widgets/input/quickstarts.h"
#include "widgets/views/table.h"
#include "widgets/windows/wholescreen.h"

#include <QAction>
#include <QHeaderView>
#include <QKeyEvent>

namespace engine::customer::vesk {

using namespace widgets;

namespace {

constexpr int buttonPoints = 14, timePoints = 20;
constexpr QSize tileSize(127, 140);

QString captionOf(const Station &station)
{
    return QString("VESK Tester No. %1. TvkTest32 version %2")
        .arg(testerNumberText(station), records::versionText(base::GetEngineVersion()));
}

QLineEdit *shownField(Form &form, const QString &caption, const QString &name)
{
    QLineEdit *field = form.add(caption, readOnlyField(name));
    field->setFocusPolicy(Qt::NoFocus);
    return field;
}

// The size is fixed for longestText, so that the button doesn't change its size when refresh gives
// it another caption.
QPushButton *largeButton(QWidget &screen, const QString &name, const QString &longestText,
                         std::function<void()> clicked)
{
    QPushButton *made = button(name, longestText, [&screen, clicked = std::move(clicked)] {
        start::outsideStartOrReset(screen, [clicked] { base::guarded(Place::VeskClick, clicked); });
    });
    made->setAutoDefault(true); // Enter presses the one in focus
    setEmphasis(*made, buttonPoints);
    made->setFixedSize(made->sizeHint().grownBy({buttonPoints, 0, buttonPoints, 0}));
    return made;
}

} // namespace

TVESKForm::TVESKForm(Station &station)
    : Dialog("TVESKForm", captionOf(station)),
      m_station(station),
      m_scanGuard(Place::VeskScan),
      m_burst(station.SetupData.BarcodeWaitTime,
              [this](const QString &text, const QString &) { m_scanGuard.run([&] { takeScan(text); }); })
{
    m_admin = add(new AdminGroupBox(station, [this] { return m_channels->currentTile(); }));
    add(row({makeKanbanBox(), makeTestBox()}));
    add(row({stretch, makeChanGrid(), stretch}));
    add(makeResultGrid(), 1);
    // Needs the grid that makeChanGrid has just created, and gives it a size until a kanban brings
    // its own layout.
    SetGridLayout(OneRow);
    previewKeys(*this, [this](const QKeyEvent &key) { return FormKeyPress(key); });
    coverDesktop(*this);
    m_kanbanButton->setFocus();
    // The station may already have a kanban when the screen is built. Its layout and focus are
    // then set as if it had just begun.
    if (station.hasKanban())
        kanbanBegun();
}

QWidget *TVESKForm::makeKanbanBox()
{
    m_kanbanButton = largeButton(*this, "LOTBtn", "BEGIN\nKANBAN", [this] { LOTBtnClick(); });
    auto *numbers = new Form, *rules = new Form;
    m_script = shownField(*numbers, "Test Script #", "PartNoEdit");
    m_part = shownField(*numbers, "Part #", "LOTEdit");
    m_kanban = shownField(*numbers, "Kanban #", "LotIDFNameEdit");
    m_procedure = shownField(*rules, "Test procedure", "ProcEdit");
    m_description = shownField(*rules, "Test procedure description", "ProcDescEdit");
    m_trackSource = shownField(*rules, "Tracking source", "TrackSourceEdit");
    return group("LOT", row({m_kanbanButton, numbers, rules}));
}

QWidget *TVESKForm::makeTestBox()
{
    // This caption only serves to measure the button: it joins the four lines of the COMPLETED
    // text with the long START TEST line. refresh replaces it.
    m_testButton =
        largeButton(*this, "TestBtn", "TEST\nCOMPLETED\nClick to\nSTART TEST", [this] { TestBtnClick(); });
    widgets::ignoreSecondHalves(*m_testButton); // it would end the tests
    m_summary = readOnlyField("SumRepEdit");
    m_summary->setFocusPolicy(Qt::NoFocus);
    m_summary->setMinimumWidth(fontMetrics().horizontalAdvance("T00_000000_000000.XML_"));
    m_testTime = label("TestTimeLabel");
    setEmphasis(*m_testTime, timePoints);
    m_testBox = group(
        "Test",
        row({m_testButton, column({label("SumRepLabel", "Summary report name"), m_summary, m_testTime})}));
    m_testBox->setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred);
    return m_testBox;
}

QWidget *TVESKForm::makeChanGrid()
{
    const auto tile = [this](int channel) {
        Tile shown = channelTile(m_station, channel);
        // Applies only in the lit phase of the blinking, so the tile alternates between aqua and
        // its own colour. A holder marked unusable keeps its colour even when selected.
        if (m_blinkOn && isScanning() && channel == m_channels->currentTile()
            && m_station.VESKTestData[channel].isUsable())
            shown.ground = Colors::aqua;
        return shown;
    };
    m_channels = new TileGrid("ChanGrid", channelCount, tile, Qt::AlignHCenter);
    m_channels->setSelectionMode(QAbstractItemView::ContiguousSelection);
    // Without this the highlight would follow a new selection only at the next tick.
    connect(m_channels, &TileGrid::itemSelectionChanged, this, [this] { refresh(); });

    const auto marking = [this](const QString &name, const QString &caption, Mark mark) {
        return action(m_channels, {name, caption},
                      [this, mark] { tell(markChannels(m_station, m_channels->selectedTiles(), mark)); });
    };
    auto *separator = new QAction(m_channels);
    separator->setSeparator(true);
    m_channels->addActions({marking("MarkEmpty", "Mark EMPTY", Mark::Empty),
                            marking("MarkNormal", "Mark NORMAL", Mark::Normal), separator,
                            marking("MarkDisabled", "Mark DISABLED", Mark::Disabled)});
    m_channels->setContextMenuPolicy(Qt::ActionsContextMenu);
    // An item view gets its mouse events at the viewport, so a filter on the grid itself would
    // miss the clicks.
    m_channels->viewport()->installEventFilter(this);
    return m_channels;
}

QWidget *TVESKForm::makeResultGrid()
{
    std::vector<Column> columns;
    for (const QString &title : resultHeaders()) {
        // The size is read before the column is added and so equals its own position: 0 for the
        // first. resultRow therefore has to return its values in the order of resultHeaders, one
        // for each title.
        columns.push_back(
            {.title = title,
             .cell = [this, at = columns.size()](int channel) { return resultRow(m_station, channel)[at]; },
             .alignment = Qt::AlignHCenter});
    }
    m_results = new TableModel(std::move(columns));
    QTableView *grid = tableView("ResultGrid", m_results);
    grid->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    // Has to follow the call for all columns, which would undo this exception.
    grid->horizontalHeader()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    return grid;
}

// Values other than the two layouts leave the grid as it is. With 8 channels, TwoRows gives 4
// columns and a grid of 508 by 280 pixels.
void TVESKForm::SetGridLayout(int layout)
{
    if (layout != OneRow && layout != TwoRows)
        return;
    const int rows = layout == OneRow ? 1 : 2, columns = channelCount / rows;
    m_channels->setFixedSize(columns * tileSize.width(), rows * tileSize.height());
    m_channels->arrange(columns, rows);
}

void TVESKForm::tick(bool BlinkON)
{
    m_blinkOn = BlinkON;
    // Counts down the wait that TestBtnClick imposes before new tests can start, and stops at 0.
    m_ticksToStart = std::max(m_ticksToStart - 1, 0);
    // The configuration window can change this time while the screen is open.
    m_burst.setQuietTime(m_station.SetupData.BarcodeWaitTime);
    m_admin->refresh();
    keepInFront();
    refresh();
}

bool TVESKForm::event(QEvent *event)
{
    // The close is swallowed here: ignored and not passed to Dialog, so the screen stays until the
    // station has finished.
    if (event->type() == QEvent::Close && m_station.isFinishing) {
        event->ignore();
        return true;
    }
    // The zero timer lets the handling of this event end before the window is moved or restacked.
    if (event->type() == QEvent::WindowBlocked) // by a box, which must not lie behind the screen
        QTimer::singleShot(0, this, [this] { keepInFront(); });
    return Dialog::event(event);
}

// A click selects or marks another holder than the one whose number is still awaiting the end of its scan.
bool TVESKForm::eventFilter(QObject *receiver, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress)
        m_burst.finish();
    return Dialog::eventFilter(receiver, event);
}

void TVESKForm::keepInFront()
{
    if (m_station.isInProduction())
        returnToCorner(*this);
    // The screen stays on top only in production, and gives way when dialogs are allowed or the
    // kanban window is open.
    holdInFront(*this, m_station.isInProduction() && !AllowDialogs && !m_kanbanWindow.isVisible());
}

void TVESKForm::refresh()
{
    const Kanban &kanban = m_station.ActiveLOT;
    m_kanbanButton->setText(m_station.hasKanban() ? "END\nKANBAN" : "BEGIN\nKANBAN");
    m_script->setText(kanban.PartNo);
    m_part->setText(kanban.LOTID);
    m_kanban->setText(kanban.KanbanName);
    m_procedure->setText(kanban.TestProc);
    m_description->setText(kanban.TestProcDesc);
    // setText leaves the cursor at the end, which would scroll a long description past its
    // beginning.
    m_description->setCursorPosition(0);
    m_trackSource->setText(m_station.hasKanban() ? m_station.ActiveTestConfig.TrackSource : QString());

    m_testBox->setEnabled(m_station.hasKanban());
    // Uses the same tests in the same order as TestBtnClick, so the caption names what a click
    // will do: start, clear or stop.
    m_testButton->setText(AllChannelsAvailable()    ? "READY !\nClick to\nSTART TEST"
                          : TestFinished(m_station) ? "TEST\nCOMPLETED\nClick to\nCLEAR"
                                                    : "TESTING !\nClick to\nSTOP TEST");
    m_summary->setText(m_station.summaryName);
    m_testTime->setText(durationText(LongestTestTime()));
    // The tiles keep their last picture while a stop is pending or being finished; the other
    // fields and the results go on being updated.
    if (m_station.PendingStop == 0 && !m_station.isFinishing)
        m_channels->refresh();
    m_results->refresh(channelCount);
}

// Redraws on success and failure alike. For a failure, AllowDialogs has to be set and applied by
// keepInFront before the message opens, or the screen could cover it.
void TVESKForm::tell(const Result<void> &outcome)
{
    refresh();
    if (outcome)
        return;
    AllowDialogs = true;
    keepInFront();
    platform::notify({.text = outcome.error()});
}

// Requires the focus on the grid, so keys meant for another control never end up in a tracking
// number.
bool TVESKForm::isScanning() const
{
    return m_station.scansTrackingNumbers() && focusWidget() == m_channels && isLoading(m_station);
}

bool TVESKForm::FormKeyPress(const QKeyEvent &key)
{
    const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    if (qobject_cast<QPushButton *>(focusWidget())) {
        const bool isOfScan = m_buttonKeys.take(key, quint32(m_station.SetupData.BarcodeWaitTime));
        // Enter and Space would both press the button. When they belong to a scan they are
        // swallowed, so that scanning a code can't start or stop tests.
        if (isOfScan && (isEnter || key.key() == Qt::Key_Space))
            return true;
        if (isEnter) // presses it
            return false;
    }
    if (!isScanning())
        return false;
    // Erases the whole number, not one character, and drops the unfinished burst too; its text
    // would otherwise be stored when the burst ends.
    if (key.key() == Qt::Key_Backspace || key.key() == Qt::Key_Delete) {
        m_station.VESKTestData[m_channels->currentTile()].TrackingNo.clear();
        m_burst.clear();
        refresh();
    } else if (key.key() == Qt::Key_Escape) {
        m_testButton->setFocus();
    } else {
        // Qt numbers Home, End, Left, Up, Right, Down, PageUp and PageDown in one run, so this
        // range covers the keys that move the selection.
        if (key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown)
            finishScanInPlace();
        // Enter is swallowed without joining the burst. For other keys, add decides whether the
        // grid still gets them.
        return isEnter || m_burst.add(key);
    }
    return true;
}

// For a key that moves on from the holder that is being scanned, which the user still sees selected.
void TVESKForm::finishScanInPlace()
{
    // Say holder 2 is selected, its scan is still open and the user presses Right. Ending the scan
    // stores the number and selects 3; handing the key on now would lead to 4. So the selection
    // goes back to 2, and the key itself moves it to 3. The timer runs after the key has been
    // handled, and selects 3 only if the key changed nothing.
    const int selected = m_channels->currentTile(), scanned = scannedHolder();
    m_burst.finish();
    const int next = m_channels->currentTile();
    if (next == selected)
        return;
    m_channels->setCurrentTile(scanned);
    QTimer::singleShot(0, this, [=, this] {
        if (m_channels->currentTile() == scanned) // the key leads nowhere
            m_channels->setCurrentTile(next);
    });
}

// A marked holder passes its number on.
int TVESKForm::scannedHolder() const
{
    const int selected = m_channels->currentTile();
    // With holder 1 marked and selected, a number scanned there goes to the next usable one, say
    // 2.
    return m_station.VESKTestData[selected].isUsable() ? selected : nextUsableChannel(m_station, selected);
}

void TVESKForm::takeScan(const QString &TrackingNo)
{
    if (!isLoading(m_station)) // the test was started before the scan was over
        return;
    const int channel = scannedHolder();
    m_station.VESKTestData[channel].TrackingNo = TrackingNo;
    // Counts from the holder that took the number, not from the selected one. If 1 is marked and 2
    // took the number, searching from 1 would find 2 again and the next scan would overwrite it.
    m_channels->setCurrentTile(nextUsableChannel(m_station, channel));
    refresh();
}

void TVESKForm::LOTBtnClick()
{
    using platform::Button;
    if (!m_station.hasKanban()) {
        // The screen has to give up its place in front before the window opens, as that window
        // isn't modal and could be hidden behind it.
        holdInFront(*this, false);
        return m_kanbanWindow.open(
            [this] {
                auto *form = new TVESKStartLOTForm(m_station, this);
                // The form is accepted only after StartLOT has succeeded, so kanbanBegun finds the
                // new kanban in the station.
                connect(form, &QDialog::accepted, this, &TVESKForm::kanbanBegun);
                return form;
            },
            Qt::NonModal);
    }
    if (!AllChannelsAvailable() || m_station.isFinishing)
        return tell(failure("All channels must be available to END a KANBAN."));
    // As in tell, the screen must make way before the question appears.
    AllowDialogs = true;
    keepInFront();
    if (platform::ask({.text = "Are you sure you want to END testing this KANBAN?",
                       .severity = platform::Severity::Warning,
                       .buttons = {Button::Yes, Button::No}})
        == Button::Yes)
        tell(EndLOT(m_station));
}

void TVESKForm::kanbanBegun()
{
    SetGridLayout(m_station.ActiveTestConfig.Layout);
    refresh();
    activateWindow();
    // The focus decides what happens to the next keys: on the grid they are taken as tracking
    // numbers, on the test button Enter starts the tests.
    if (!m_station.scansTrackingNumbers())
        return m_testButton->setFocus();
    awaitFirstCell();
}

void TVESKForm::awaitFirstCell()
{
    // The search begins behind the last channel, so that it comes to channel 0 first.
    m_channels->setCurrentTile(nextUsableChannel(m_station, channelCount - 1));
    m_channels->setFocus();
}

void TVESKForm::TestBtnClick()
{
    m_burst.finish();        // or the last cell would be left out
    if (m_ticksToStart != 0) // whoever clicks on wants no new tests
        m_ticksToStart = ticksAfterStop;
    // Both are read before acting, because StartTests and FinishTest change the states on which
    // they rest.
    const bool starts = AllChannelsAvailable(), stops = !TestFinished(m_station);
    // The wait holds back only a start: clicking again after a stop sets it to its full length,
    // and a start is ignored until the ticks have brought it to 0. Stopping and clearing aren't
    // delayed by it.
    if (m_station.PendingStop != 0 || m_station.isFinishing || (starts && m_ticksToStart != 0))
        return;
    const Result<void> outcome = starts ? StartTests(m_station) : FinishTest(m_station);
    m_ticksToStart = stops ? ticksAfterStop : 0;
    // With no cell in any holder, loading begins afresh, so the focus goes back to the first
    // usable holder for the next scan.
    const bool isEmpty = std::ranges::none_of(m_station.VESKTestData, &TVESKTestData::holdsCell);
    if (m_station.scansTrackingNumbers() && isLoading(m_station) && isEmpty)
        awaitFirstCell();
    // Comes last, as it may open a message; the focus and the wait are settled by then.
    tell(outcome);
}

} // namespace engine::customer::vesk
