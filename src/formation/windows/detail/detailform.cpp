/*
 * Shows one tray location cell by cell, and carries out commands on the tray or on its current
 * cell. showTray() sets the place, the layout and blank readings; update() then fetches the
 * readings and the tray's texts, at once and again by a timer, and redraws the grid, which asks
 * lookOf() for each cell. A second window for a single cell is fed from the same readings.
 * m_place, m_readings and the grid's tray belong together and change only in showTray().
 */
#include "formation/windows/detail/detailform.h"

#include "formation/windows/common/resume.h"
#include "formation/windows/detail/celllook.h"
#include "formation/windows/detail/chanmarkform.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "records/status.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QMenu>
#include <QTimer>

namespace formation {
namespace {

using namespace std::chrono_literals;

QLineEdit *readOnly(const char *name)
{
    QLineEdit *edit = widgets::readOnlyField(name);
    edit->setMinimumWidth(edit->fontMetrics().horizontalAdvance("A test name of usual length"));
    return edit;
}

} // namespace

TDetailForm::TDetailForm(Shell &shell, TrayPlace place, const TrayData &tray, QWidget *parent)
    : Dialog("DetailForm", "Detail", parent),
      m_shell(shell),
      DetailGrid(
          new CellGrid("DetailGrid", "Suspended 0", [this](const TrayCell &cell) { return lookOf(cell); })),
      m_popup(new QMenu(this))
{
    // All these must exist before showTray() below: it fills the description's fields, and the
    // drawing of a cell reads both choice boxes.
    add(widgets::row({DetailGrid->description(), makeStatus(), makeChoices(), widgets::stretch}));
    add(widgets::row({DetailGrid, makeCommands()}), 1);
    // Escape does the same as this button.
    setEscapeButton(addButton(
        "MainBtn", "&Main", [this] { accept(); }, QDialogButtonBox::AcceptRole));

    DetailGrid->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(DetailGrid, &QWidget::customContextMenuRequested, this,
            [this] { m_popup->popup(QCursor::pos()); });
    // Goes through commandCell(), so a double click on a place without a cell does nothing.
    connect(DetailGrid, &QAbstractItemView::doubleClicked, this,
            [this] { commandCell([this](const TrayCell &cell) { showCell(cell.Channel); }); });
    // The readings are already there, so a new choice needs a redraw but no update().
    for (QComboBox *choice : {ShowComboBox, ColorComboBox})
        connect(choice, &QComboBox::currentIndexChanged, this, [this] { DetailGrid->refresh(); });
    if (parent)
        setGeometry(parent->window()->geometry());
    else
        resize(1000, 700);
    // Brings the first readings itself, as the timer fires for the first time after 1.2 seconds.
    showTray(place, tray);
    DetailGrid->setFocus();

    auto *DetailedTimer = new QTimer(this);
    connect(DetailedTimer, &QTimer::timeout, this, &TDetailForm::update);
    DetailedTimer->start(1200ms);
}

QWidget *TDetailForm::makeStatus()
{
    auto *form = new widgets::Form;
    LockStatusEdit = form->add("LockStatus", readOnly("LockStatusEdit"));
    TrayStatusEdit = form->add("Tray location status", readOnly("TrayStatusEdit"));
    // Room for a status together with its note, which update() joins into one text.
    TrayStatusEdit->setMinimumWidth(
        fontMetrics().horizontalAdvance("Compl. w. faults, 128 cells wait for Resume "));
    FileNameEdit = form->add("File Name", readOnly("FileNameEdit"));
    ProcedureEdit = form->add("Procedure", readOnly("ProcedureEdit"));
    return form;
}

QWidget *TDetailForm::makeChoices()
{
    auto *form = new widgets::Form;
    ShowComboBox = form->add("Show", widgets::choice("ShowComboBox", shownValues(), int(ShownValue::Status)));
    ColorComboBox =
        form->add("Color Scheme", widgets::choice("ColorComboBox", colorSchemes(), int(ColorScheme::Mode)));
    return widgets::column({DetailGrid->numberChoice(), form});
}

QWidget *TDetailForm::makeCommands()
{
    // The current cell is looked up when the command is carried out, not here, so the same
    // function serves the menu and the button for any cell chosen later.
    const auto ofCell = [this](std::function<void(const TrayCell &)> carryOut) {
        return [this, carryOut = std::move(carryOut)] { commandCell(carryOut); };
    };
    const auto suspend =
        ofCell([this](const TrayCell &cell) { m_shell.suspend(Target::of(cell.AbsChannel)); });
    const auto resume =
        ofCell([this](const TrayCell &cell) { ResumeFormation(m_shell, Target::of(cell.AbsChannel)); });
    // The cell window counts channels within the tray. The other commands for a cell take the
    // system's absolute channel.
    const auto detail = ofCell([this](const TrayCell &cell) { showCell(cell.Channel); });
    const auto data = ofCell([this](const TrayCell &cell) { openDataFile(cell.AbsChannel); });
    const auto clear =
        ofCell([this](const TrayCell &cell) { m_shell.system().clearFaults({cell.AbsChannel}); });

    m_popup->addAction("Suspend channel", suspend);
    m_popup->addAction("Resume channel", resume);
    m_popup->addSeparator();
    m_popup->addAction("Cell detail", detail);
    m_popup->addAction("Data Scope", data);
    m_popup->addAction("Clear fault/problem", clear);

    // Offers no "Mark Empty", and numbers the cells as this grid does at that moment.
    const auto mark = [this] {
        markChannels(m_shell, this, m_place, Openings::Marks::BadOnly, DetailGrid->numbers());
    };
    using widgets::button;
    return widgets::column({button("SuspendTrayBtn", "&Suspend Tray Location",
                                   [this] { m_shell.suspend(Target::of(m_place)); }),
                            button("SuspendChannelBtn", "Suspend &Channel", suspend),
                            button("ResumeTrayBtn", "&Resume Tray Location",
                                   [this] { ResumeFormation(m_shell, Target::of(m_place)); }),
                            button("ResumeChannelBtn", "Resume C&hannel", resume),
                            button("PriorBtn", "&Prior Tray Location", [this] { step(-1); }),
                            button("NextBtn", "&Next Tray Location", [this] { step(1); }),
                            button("CellDetailBtn", "Cell detail", detail),
                            button("MarkBtn", "Mark channels", mark),
                            button("ClearFaultBtn", "Clear Probl/fault", clear),
                            button("ClearAllBtn", "Clear all prob/faults", [this] { clearFaults(); }),
                            button("DataScopeBtn", "Data Scope", data),
                            button("ViewTrayFileBtn", "View tray file",
                                   [] { platform::notify({.text = "Option not available yet."}); }),
                            widgets::stretch});
}

void TDetailForm::showTray(TrayPlace place, const TrayData &tray)
{
    m_place = place;
    // Also told when the operator steps to a neighbour, so that a scanned command follows the tray
    // on view.
    m_shell.chooseTray(place);
    // The cell window was made with the layout of the tray before. The next showCell() makes a new
    // one.
    m_cellWindow.reset();
    // Indexed by the channel within the tray, which starts at 1: 128 channels need 129 entries,
    // and entry 0 stays unused. This must come before the grid gets the tray, as drawing a channel
    // beyond the old size would make at() throw.
    m_readings.assign(tray.place.Channels + 1u, {});
    DetailGrid->showTray(tray);
    update();
}

void TDetailForm::step(int direction)
{
    // A neighbour that can't be loaded closes the dialog; it doesn't stay on the tray it showed.
    const TrayPlace place = neighbourOf(m_shell.state(), m_place, direction);
    if (const std::optional<TrayData> tray = m_shell.loadTray(place))
        showTray(place, *tray);
    else
        reject();
}

void TDetailForm::update()
{
    const Tray *tray = m_shell.state().trayAt(m_place);
    if (!tray)
        return reject(); // another layout has taken its place
    const formats::TTrayPos &place = DetailGrid->tray().place;
    for (int channel = 1; channel <= place.Channels; ++channel) {
        // The tray's channel 1 is StartChannel itself: with a start of 129, channel 3 is 131.
        const int absolute = place.StartChannel + channel - 1;
        // Channels beyond the system's cells keep the blank reading from showTray().
        if (absolute < std::ssize(m_shell.state().cells))
            formation::update(m_readings[size_t(channel)], m_shell.system().channelConfig(absolute),
                              m_shell.system().channelInfo(absolute), cellOf(absolute));
    }
    QStringList status{textOf(tray->GenStatus), noteOn(m_shell.state(), *tray)};
    // While the tester hangs, only the note about it is shown, without the tray's status.
    if (m_shell.state().TvkTest32Hanging)
        status.removeFirst();
    // Most notes are empty, and would leave a text such as "Active, ". With a note it reads
    // "Compl. w. faults, 3 cells wait for Resume".
    status.removeAll({});
    TrayStatusEdit->setText(status.join(", "));
    LockStatusEdit->setText(textOf(tray->LockStatus));
    FileNameEdit->setText(tray->run.TestName);
    ProcedureEdit->setText(tray->run.ProcName);
    DetailGrid->refresh();
    // A cell window that was closed is kept but hidden, and gets no readings meanwhile.
    if (m_cellWindow && m_cellWindow->isVisible())
        m_cellWindow->showReadings(readingsOf(m_cellWindow->Channel()));
}

const Cell &TDetailForm::cellOf(int channel) const
{
    // Stands in for a channel beyond the system's cells, so that the reference returned is valid
    // there too. It is static because the reference outlives the call.
    static const Cell none;
    const std::vector<Cell> &cells = m_shell.state().cells;
    return channel < std::ssize(cells) ? cells[size_t(channel)] : none;
}

CellGrid::Look TDetailForm::lookOf(const TrayCell &cell) const
{
    // at() relies on showTray() having made an entry for each channel of the tray.
    const CellReading &reading = m_readings.at(size_t(cell.Channel));
    const TSafetySettings &safety = m_shell.settings().SafetySettings;
    return {colorOf(reading, cellOf(cell.AbsChannel), ColorScheme(ColorComboBox->currentIndex()), safety),
            textOf(reading, ShownValue(ShowComboBox->currentIndex()), safety.ShowDiscontV)};
}

// Only the voltage goes through textOf(), and so may read "Blocked" or "Discon't". The other
// values are given as they were read, for a blocked channel too.
CellReadings TDetailForm::readingsOf(int channel) const
{
    const CellReading &reading = m_readings.at(size_t(channel));
    const bool showAll = m_shell.settings().SafetySettings.ShowDiscontV;
    return {.voltage = textOf(reading, ShownValue::Voltage, showAll),
            .current = formatReading(reading.Current),
            .capacity = formatReading(reading.Capacity),
            .energy = formatReading(reading.Energy),
            .step = QString::number(reading.Step),
            .mode = reading.Mode,
            .stepTime = FormatDuration(reading.StepTime),
            .testTime = FormatDuration(reading.TestTime),
            .state = reading.State,
            .cycle = QString::number(reading.Cycle),
            .faultState = reading.FaultState,
            .isFaultCleared = cellOf(DetailGrid->tray().place.StartChannel + channel - 1).StateCleared};
}

void TDetailForm::commandCell(const std::function<void(const TrayCell &)> &carryOut)
{
    // Without a current cell the command is dropped silently. The cell passed on is the grid's
    // own, and holds until the next showTray().
    if (const TrayCell *cell = DetailGrid->currentCell())
        carryOut(*cell);
}

void TDetailForm::showCell(int channel)
{
    // Made at the first use, then reused for other cells until showTray() drops it.
    if (!m_cellWindow) {
        m_cellWindow = std::make_unique<TCellDetailForm>(DetailGrid->tray(), this);
        // When the operator changes the channel in the cell window, the grid's current cell
        // follows, so that the commands here go to the cell on view. Its readings are shown
        // without waiting for the timer.
        connect(m_cellWindow.get(), &TCellDetailForm::channelChanged, this, [this](int chosen) {
            DetailGrid->setCurrentCell(chosen);
            m_cellWindow->showReadings(readingsOf(chosen));
        });
    }
    m_cellWindow->showChannel(channel);
    m_cellWindow->show();
    m_cellWindow->activateWindow();
}

void TDetailForm::clearFaults()
{
    std::vector<int> channels;
    for (const TrayCell &cell : DetailGrid->tray().cells) {
        // Depends on the order of the cell states: those up to Empty count as nothing to clear.
        // Places without a cell are passed over.
        if (cell.Channel != 0 && cellOf(cell.AbsChannel).CellState > Empty)
            channels.push_back(cell.AbsChannel);
    }
    m_shell.system().clearFaults(channels);
}

void TDetailForm::openDataFile(int channel)
{
    const Tray *tray = m_shell.state().trayAt(m_place);
    const formats::ActiveFolder active = m_shell.settings().activeFolder();
    // The folder and the extension are found by a channel counted from 0, so absolute channel 1
    // asks for 0. The file carries the name of the tray's test.
    const QString path = active.folderOf(channel - 1) + u'\\' + (tray ? tray->run.TestName : QString()) + u'.'
                         + active.extensionOf(channel - 1);
    // Without such a file the program is still started, just with nothing to open.
    m_shell.StartProgram("DataScope2", platform::fileExists(path) ? QStringList(path) : QStringList());
}

void showDetail(Shell &shell, QWidget *parent, TrayPlace place)
{
    // Loaded before the dialog is made, so that a layout that can't be read brings a message and
    // no empty window.
    const std::optional<TrayData> tray = shell.loadTray(place);
    if (!tray)
        return;
    TDetailForm dialog(shell, place, *tray, parent);
    widgets::runModal(dialog);
}

} // namespace formation
