/*
 * Adds the coolers' controls to the controller's window: a row of buttons, a box for data
 * checking, and two tables under tabs. Buttons send named commands through the form's controller,
 * while each table fetches its rows from the host on a timer of its own. The form is held by
 * reference throughout, so the controls must not outlive it.
 */
#include "chamber/windows/coolercontrols.h"

#include "chamber/windows/controllerform.h"
#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"

#include <QCheckBox>
#include <QTabWidget>

namespace chamber {

using namespace widgets;

namespace {

constexpr std::chrono::milliseconds betweenRefreshes(1000);

// Shows the rows that the driver hands over under the table's name.
QTableView *driversTable(TTrevikEVcontrollerForm &form, const QString &name, const QStringList &titles,
                         const QStringList &widest)
{
    // Shared by the column functions and the timer, so the rows live as long as either still needs
    // them.
    const auto rows = std::make_shared<QList<QStringList>>();
    std::vector<Column> columns;
    for (int column = 0; column < titles.size(); ++column) {
        // A row with fewer entries than there are titles gives empty cells. The row itself is
        // indexed without a check, so the model must never count more rows than the list holds.
        columns.push_back({.title = titles[column],
                           .cell = [rows, column](int row) { return Cell((*rows)[row].value(column)); },
                           .widest = widest.value(column)});
    }
    auto *model = new TableModel(std::move(columns));
    QTableView *view = tableView(name, model);
    // A child of the view, so it stops when the view is destroyed.
    auto *timer = new QTimer(view);
    // The name serves twice, as the table's object name and as the key for its rows. The list is
    // replaced before the model learns the new count, and the table stays empty until the first
    // tick.
    timer->callOnTimeout(view, [&form, rows, model, name] {
        *rows = form.controller().host().rows(name);
        model->refresh(int(rows->size()));
    });
    timer->start(betweenRefreshes);
    return view;
}

// To the driver; for what concerns all coolers, by way of the first.
void command(TTrevikEVcontrollerForm &form, const QString &name)
{
    form.controller().command(form.controller().range().first, name);
}

// Asks for a number and sends the command to that cooler. Cancelling ends it silently; text that
// is no number, or one outside the range, such as 9 with 8 coolers, brings up an error and sends
// nothing.
void simulateFault(TTrevikEVcontrollerForm &form)
{
    const ChamberRange range = form.controller().range();
    const auto answer = platform::askText(
        "Simulate FAULT", QString("Simulate Chill Fault on which Chill device? (1-%1)").arg(range.last));
    if (!answer)
        return;
    const auto number = platform::parseInt(*answer);
    // The range is checked first because the number goes to the controller as a chamber.
    if (number && range.has(*number))
        form.controller().command(*number, "SimulateFault");
    else
        platform::notify(
            {.text = *answer + " is not a valid Chill number.", .severity = platform::Severity::Error});
}

bool mayClose()
{
    return platform::confirmCarefully(
        "Without this program the coolers keep their last set points. Do you want to exit?",
        platform::Severity::Question);
}

} // namespace

void addCoolerControls(TTrevikEVcontrollerForm &form)
{
    // Made without a parent; it gets one when the column below is put into the form.
    auto *tabs = new QTabWidget;
    tabs->setObjectName("CoolerTabs");
    // Titles and sample texts are matched by position, so a new column needs an entry in both
    // lists at the same place.
    tabs->addTab(
        driversTable(
            form, "RawGrid",
            {"Cell", "ID + Ch", "DLen", "T (ms)", "B0", "B1", "B2", "B3", "B4", "B5", "B6", "B7"},
            {"888", "8888", "8", "88888", "0x88", "0x88", "0x88", "0x88", "0x88", "0x88", "0x88", "0x88"}),
        "Frames");
    tabs->addTab(
        driversTable(
            form, "DetailGrid",
            {"ID + Ch", "Signal", "ByteNum", "Bits", "Bit0", "Calculate", "Comment", "Value"},
            {"8888 [ 0x888 ]", "Chill_Setpoint", "8", "88", "8", "(X + 40) * 100", "Temperature", "-888.88"}),
        "Signals");

    auto *check = checkBox("DebounceBox", "Enable Data Checking", true);
    // Connected after the box has been made, so its first state sends no command; only a later
    // change does.
    QObject::connect(check, &QCheckBox::toggled, &form,
                     [&form](bool isOn) { command(form, isOn ? "CheckData" : "TrustData"); });
    form.addPanel(
        column({row({button("DefaultCtrlBtn", "Default Ctrl", [&form] { command(form, "DefaultControl"); }),
                     button("SimFaultBtn", "Simulate FAULT", [&form] { simulateFault(form); }),
                     button("ClearFaultBtn", "Clear Fault", [&form] { command(form, "ClearFault"); }), check,
                     stretch}),
                tabs}));
    // Replaces the form's default, which lets the window close without a question.
    form.mayClose = mayClose;
}

} // namespace chamber
