/*
 * Shows the state of a controller's chambers, its journal, its queue and a lamp, and owns the
 * controller while it does. A timer calls refresh, which copies every chamber's status into
 * m_chambers; the table's cells read that copy and do not ask the controller. Controls for a
 * single type are added from outside, through addPanel, setConfig and the two callbacks. When the
 * controller wants to end, refresh closes the window.
 */
#include "chamber/windows/controllerform.h"

#include "chamber/windows/typecontrols.h"
#include "platform/texts/numbers.h"
#include "records/devices/chambertypes.h"
#include "widgets/fields/controls.h"

#include <QCloseEvent>
#include <QDateTime>
#include <QMenuBar>
#include <QStatusBar>

namespace chamber {

using namespace widgets;

namespace {

constexpr std::chrono::milliseconds betweenRefreshes(250);
constexpr QSize firstSize(760, 520);
const QColor faulty(255, 170, 170);

Cell value(const std::optional<float> &number)
{
    return number ? platform::formatFixed(*number, 1) : QString("N/A");
}

// The first case that applies wins, so a chamber that reports an error while its stop waits shows
// the error. A reading with humidity but no temperature still counts as "No reading".
QString stateOf(const Chamber::Status &chamber)
{
    if (chamber.reportsError)
        return "Reports an error";
    if (chamber.stopWaits)
        return "Stop waits";
    if (chamber.setPointWaits)
        return "Set point waits";
    return chamber.reading && chamber.reading->celsius ? "" : "No reading";
}

} // namespace

// The order of the members in the class matters: columns() asks m_controller for its type, and the
// grid needs the model, so both must be set up earlier.
TTrevikEVcontrollerForm::TTrevikEVcontrollerForm(std::unique_ptr<Controller> controller)
    : m_controller(std::move(controller)),
      m_model(new TableModel(columns())),
      m_grid(tableView("ChamberGrid", m_model)),
      m_lamp(label("LEDLabel")),
      m_queueStatus(label("QueueStatus")),
      m_lines(new ColoredLog("CommMemo", Journal::mostLines))
{
    const int type = m_controller->host().configuration.type;
    setObjectName("TrevikEVcontrollerForm");
    setWindowTitle(QString("Environmental chambers of type %1").arg(type));
    setCentralWidget(column({m_grid, m_lines}));
    // Relies on column() giving the widget a box layout; addPanel makes the same cast.
    auto *content = static_cast<QBoxLayout *>(centralWidget()->layout());
    content->setStretchFactor(m_grid, 3);
    content->setStretchFactor(m_lines, 2);
    statusBar()->addWidget(m_queueStatus, 1);
    statusBar()->addPermanentWidget(m_lamp);
    resize(firstSize);
    showAllColumns(*m_grid);

    connect(m_grid, &QTableView::doubleClicked, this, [this](const QModelIndex &index) {
        // Empty unless the controls of the type have set it, and calling an empty std::function
        // throws. Row 0 stands for m_firstChamber, so with a first chamber of 1, row 1 is chamber
        // 2.
        if (onDoubleClick)
            onDoubleClick(m_firstChamber + index.row());
    });
    // Needs the central layout and the grid in place, since the controls may insert a panel there.
    addTypeControls(type, *this);
    m_timer.callOnTimeout(this, &TTrevikEVcontrollerForm::refresh);
    m_timer.start(betweenRefreshes);
    // Fills the window at once instead of leaving it empty until the timer first fires.
    refresh();
}

// Builds the columns once. Their functions hold `this` and look into m_chambers when a cell is
// drawn, so they show whatever the last refresh has put there.
std::vector<Column> TTrevikEVcontrollerForm::columns()
{
    const auto of = [this](auto show) {
        // `show` is copied, because the returned function lives on in the model after columns() is
        // done.
        return [this, show](int row) -> Cell { return show(m_chambers[row]); };
    };
    const auto number = [&](const QString &title, auto show) {
        return Column{.title = title, .cell = of(show), .alignment = Qt::AlignRight, .widest = "-888.8"};
    };
    using Status = Chamber::Status;
    std::vector<Column> columns{
        {.title = "Chamber",
         .cell =
             [this](int row) {
                 return Cell(QString::number(m_firstChamber + row), {},
                             m_chambers[row].reportsError ? faulty : QColor());
             }},
        number("Set °C", [](const Status &chamber) { return value(chamber.wanted.celsius); }),
        number("Sent °C", [](const Status &chamber) { return value(chamber.sent.celsius); }),
        number("Actual °C",
               [](const Status &chamber) {
                   return value(chamber.reading ? chamber.reading->celsius : std::nullopt);
               }),
        number("Set %RH", [](const Status &chamber) { return value(chamber.wanted.humidity); }),
        number("Actual %RH",
               [](const Status &chamber) {
                   return value(chamber.reading ? chamber.reading->humidity : std::nullopt);
               }),
    };
    // Comes before the state, which is therefore column 6 without a ramp rate and column 7 with
    // one.
    if (records::chamberType(m_controller->host().configuration.type).hasRampRate)
        columns.push_back(
            number("Rate C/min", [](const Status &chamber) { return value(chamber.wanted.rampRate); }));
    columns.push_back({.title = "State", .cell = of(stateOf), .widest = "Reports an error"});
    return columns;
}

void TTrevikEVcontrollerForm::addPanel(QWidget *panel)
{
    // Position 1 is right below the grid. A second panel would land above the first.
    static_cast<QBoxLayout *>(centralWidget()->layout())->insertWidget(1, panel);
}

void TTrevikEVcontrollerForm::setConfig(const std::function<void()> &open)
{
    QAction *config = menuBar()->addAction("&Config");
    config->setObjectName("Config1");
    connect(config, &QAction::triggered, this, open);
}

void TTrevikEVcontrollerForm::refresh()
{
    const ChamberRange range = m_controller->range();
    m_firstChamber = range.first;
    // Built anew each time, since changed settings can move either end of the range.
    m_chambers.clear();
    for (int number = range.first; number <= range.last; ++number)
        m_chambers.push_back(m_controller->statusOf(number));
    // Told after the list is complete, because the cells index m_chambers by row without a check.
    m_model->refresh(int(m_chambers.size()));

    Host &host = m_controller->host();
    for (const QString &line : host.journal.take())
        m_lines->addLine({{line, {}}});
    m_queueStatus->setText(host.queueStatus());
    const Lamp lamp = host.lamp();
    // A blinking lamp is dark for the first half of each second: at 200 ms it is off, at 700 ms it
    // is on. Refreshing every 250 ms is often enough to show both halves.
    const bool isOff = lamp.blinks && QTime::currentTime().msec() < 500;
    m_lamp->setText(isOff ? QString() : lamp.text);
    m_lamp->setStyleSheet(lamp.color.isEmpty() ? QString() : "color: " + lamp.color);
    // Leads to closeEvent, which accepts without asking in this case.
    if (m_controller->wantsToEnd())
        close();
}

void TTrevikEVcontrollerForm::closeEvent(QCloseEvent *event)
{
    // mayClose is only called when the controller does not want to end, so nobody has to confirm a
    // shutdown that the program began itself.
    event->setAccepted(m_controller->wantsToEnd() || mayClose());
}

} // namespace chamber
