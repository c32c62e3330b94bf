/*
 * Shows the state of the environmental chambers in a grid with a row for each channel that is
 * assigned to one. refresh collects the channel numbers in m_channels and gives the model the row
 * count; the columns then find each cell by going from row to channel to chamber in the shared
 * state. Only the channel numbers are kept here, so a cell has the state of the moment it is asked
 * for. A timer repeats the refresh while the dialog is visible, and Close merely hides it.
 */
#include "frontend/maintenance/chambers/evmonitorform.h"

#include "frontend/startup/boards/type18.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/state/state.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"
#include "records/devices/chambermode.h"
#include "records/devices/chambertypes.h"
#include "records/position.h"
#include "records/status.h"
#include "records/system.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/views/table.h"

#include <QHeaderView>
#include <QPlainTextEdit>
#include <QTimer>

namespace frontend {
namespace {

using namespace widgets;
using records::TEVChamberStatus;

constexpr int refreshMs = 1000;
constexpr int refreshPlace = 1000;
constexpr int lastChamber = 255;
// The limits themselves still count as values: a humidity of 0 is shown as "0.0 %", while -1 gives
// "N/A".
constexpr float coldest = -273.15f, driest = 0; // below: a step without such a set point, or no reading

QString chamberAndLink()
{
    const Settings &s = settings();
    const QString chamber = QString("%1 (%2) on")
                                .arg(records::chamberType(s.Environmental_Chamber).name)
                                .arg(s.Environmental_Chamber);
    // The IP setting is tested before the chamber type, so a chamber with that setting on is
    // described by its network address even if it is an analog one.
    if (s.Environmental_Chamber_Use_IP)
        return chamber + " UDP/IP " + s.chamberAddress + " port  "
               + QString::number(s.Environmental_Chamber_Port);
    if (s.Environmental_Chamber == records::AnalogChambers)
        return chamber + " address  " + QString::number(s.Type18BrdNum);
    return chamber + " COM " + QString::number(s.COM_Port_No);
}

QString numberText(int number)
{
    // The space stands where a minus sign would: 5 becomes " 5" and -5 stays "-5".
    return (number < 0 ? "" : " ") + QString::number(number);
}

QString celsiusText(records::DateTime since, float value)
{
    // Both the time and the value must be valid: 23.46 with a time above 0 gives "23.5 C", and
    // with a time of 0 it gives "N/A".
    return since > 0 && value >= coldest ? platform::formatFixed(value, 1) + " C" : "N/A";
}

QString humidityText(records::DateTime since, float value)
{
    return since > 0 && value >= driest ? platform::formatFixed(value, 1) + " %" : "N/A";
}

QString stateText(const TEVChamberStatus &chamber)
{
    static const QStringList names = {"Normal", "In progess", "SP reached", "Clean up"};
    // A state outside the list, negative or above 3, falls back to "Unknown" instead of reading
    // past the end.
    return names.value(chamber.ChamberState, "Unknown");
}

QString lastReadText(const TEVChamberStatus &chamber)
{
    return chamber.ReadTime > 0 ? platform::timeText(platform::timeOf(chamber.ReadTime)) : QString();
}

int chamberOf(int channel)
{
    return state().positions[channel].EVchamber;
}

// The cell functions outlive this call and keep a reference to the caller's vector, not a copy.
// That vector must therefore live as long as the model, and a change to it changes what the rows
// show.
std::vector<Column> columnsOf(const std::vector<int> &channels)
{
    const auto ofChannel = [&](const QString &title, int (*number)(int channel)) {
        return Column{
            .title = title,
            .cell = [&channels, number](int row) { return Cell(numberText(number(channels.at(row)))); },
            .alignment = Qt::AlignRight};
    };
    const auto ofChamber = [&](const QString &title, QString (*text)(const TEVChamberStatus &)) {
        const auto cell = [&channels, text](int row) {
            // Indexing by chamber relies on refresh, which admits only channels whose chamber lies
            // from 1 to lastChamber.
            return Cell(text(state().EVChamberStatus[chamberOf(channels.at(row))]));
        };
        return Column{.title = title, .cell = cell, .alignment = Qt::AlignRight, .widest = "SP reached"};
    };
    using Chamber = const TEVChamberStatus &;
    // Set points depend on the time they were set and actual values on the time of the last read,
    // so one pair can show "N/A" while the other has numbers. Steps are stored from 0 and shown
    // from 1.
    return {ofChannel("Chamber", chamberOf),
            ofChamber("Status", stateText),
            ofChamber("Set temp.", [](Chamber c) { return celsiusText(c.ChamberSetTime, c.SetTemp); }),
            ofChamber("Act temp.", [](Chamber c) { return celsiusText(c.ReadTime, c.ActTemp); }),
            ofChamber("Set hum.", [](Chamber c) { return humidityText(c.ChamberSetTime, c.SetHum); }),
            ofChamber("Act hum.", [](Chamber c) { return humidityText(c.ReadTime, c.ActHum); }),
            ofChamber("Last read", lastReadText),
            ofChannel("Channel", shownNumber),
            ofChannel("Step", [](int channel) { return state().status[channel].Step + 1; }),
            ofChannel("Sub. lvl.", [](int channel) { return int(state().positions[channel].SubLvl); })};
}

} // namespace

// m_channels must stay declared before m_model: members are initialised in that order, and the
// model's columns refer to the vector.
EVMonitorForm::EVMonitorForm(QWidget *parent)
    : Dialog("EVMonitorForm", "Environmental chamber", parent),
      m_model(new TableModel(columnsOf(m_channels))),
      m_comms(new QPlainTextEdit)
{
    add(new Form)->add("Environmental chamber", readOnlyField("EVText", chamberAndLink()));
    QTableView *grid = tableView("EVGrid", m_model);
    // The header's length is the sum of its column widths, so the model must already be in the
    // view here.
    grid->setMinimumWidth(grid->horizontalHeader()->length() + fontMetrics().height() * 2);
    m_comms->setObjectName("CommsMemo");
    m_comms->setReadOnly(true);
    m_comms->setLineWrapMode(QPlainTextEdit::NoWrap);
    m_comms->hide();
    add(row({grid, m_comms}), 1);
    m_detailButton = addButton("DetailBtn", "Show comms", [this] { showComms(m_comms->isHidden()); });
    m_detailButton->setVisible(settings().Environmental_Chamber == records::AnalogChambers);
    setEscapeButton(addButton(
        "CloseBtn", "&Close", [this] { hide(); }, QDialogButtonBox::RejectRole));

    auto *timer = new QTimer(this);
    // The timer goes on while the dialog is hidden, but then does no work; showEvent makes up for
    // the ticks passed over.
    timer->callOnTimeout(this, [this] {
        if (isVisible())
            refresh();
    });
    timer->start(refreshMs);
}

void EVMonitorForm::refresh()
{
    guarded(refreshPlace, [this] {
        m_channels.clear();
        for (int channel = 0; channel < channelCount(); ++channel) {
            if (chamberOf(channel) >= 1 && chamberOf(channel) <= lastChamber)
                m_channels.push_back(channel);
        }
        // Rows are grouped by chamber, and a stable sort keeps the channels within a chamber in
        // ascending order: channels 0, 1, 2 in chambers 2, 1, 2 give the rows 1, 0, 2.
        std::ranges::stable_sort(m_channels, {}, chamberOf);
        // The row count must follow every change of m_channels, because the cells read it with
        // at(), which throws for a row past its end.
        m_model->refresh(int(m_channels.size()));
    });
}

void EVMonitorForm::showEvent(QShowEvent *event)
{
    // Each opening starts with the comms box closed and fresh rows, before the base class handles
    // the event.
    showComms(false);
    refresh();
    Dialog::showEvent(event);
}

void EVMonitorForm::showComms(bool shown)
{
    m_comms->setVisible(shown);
    m_detailButton->setText(shown ? "Hide comms" : "Show comms");
}

} // namespace frontend
