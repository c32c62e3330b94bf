#include "frontend/maintenance/chambers/evmonitorform.h"

#include "frontend/startup/boards/type18.h"
#include "frontend/startup/engine/events.h"
#include "frontend/startup/state/state.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"
#include "platform/time/localdates.h"
#include "records/position.h"
#include "records/system.h"
#include "records/vocabulary.h"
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
constexpr float coldest = -273.15f, driest = 0; // below: a step without such a set point

QString chamberTypeName(int type)
{
    // clang-format off
    static const std::map<int, QString> names = {
        {1, "Espec"}, {2, "Watlow 232"}, {3, "Thermotron 488"}, {4, "Thermo 232"}, {5, "ESI RS485"}, {6, "ESI RS422"},
        {7, "ESPEC RS322/422"}, {8, "Not operational"}, {9, "Honeywell UDC 3000 RS485"}, {10, "MIRAI"}, {11, "Weiss"},
        {12, "Watlow f4 modbus"}, {13, "HAAKE DC5"}, {14, "EuroTherm Modbus"}, {15, "Honeywell IPC1000"},
        {16, "Watlow SD modbus"}, {17, "Vötsch ASCII CTC175 controller"}, {18, "Trevik 0-10 volt controller"},
        {19, "Watlow 942 ANSI"}, {20, "ESPEC SPC-220"}, {21, "Presto RS232"}, {22, "Trevik"},
        {23, "Vötsch ASCII 2 J-Bus TCP/IP"}, {24, "ITC Controller"}, {25, "Thermo Scientific Controller"},
        {26, "Binder MB1 (with program option)"}, {27, "ESPEC SCP-220 w. humidity control"}, {28, "Thermotron 8800"},
        {29, "CSZ EZT-570i"}, {30, "TEMI 880 PCL1"}, {31, "MODBUS/TCP/IP (Generic)"}, {32, "N/A"},
        {33, "LAUDA Proline Interface"}, {34, "HANYOUG TD500 PC-Link"}, {35, "Generic UDP/IP"},
        {36, "HANYOUG TH500 PC-Link"}, {37, "CSZ EZT-430i"}, {38, "BIA CLIMATIC"}, {39, "TATO TT-5166"},
        {40, "UNIQUE UMC1100"}, {50, "Trevik II"}, {127, "Debug dummy"}};
    // clang-format on
    const auto found = names.find(type);
    return found == names.end() ? QString() : found->second;
}

QString chamberAndLink()
{
    const Settings &s = settings();
    const QString chamber =
        QString("%1 (%2) on").arg(chamberTypeName(s.Environmental_Chamber)).arg(s.Environmental_Chamber);
    if (s.Environmental_Chamber_Use_IP)
        return chamber + " UDP/IP " + s.chamberAddress + " port  "
               + QString::number(s.Environmental_Chamber_Port);
    if (s.Environmental_Chamber == records::AnalogChambers)
        return chamber + " address  " + QString::number(s.Type18BrdNum);
    return chamber + " COM " + QString::number(s.COM_Port_No);
}

QString numberText(int number)
{
    return (number < 0 ? "" : " ") + QString::number(number);
}

QString valueText(records::DateTime since, float value, const char *unit)
{
    return since > 0 ? platform::formatFixed(value, 1) + unit : "N/A";
}

QString setPointText(const TEVChamberStatus &chamber, float value, float lowest, const char *unit)
{
    return value < lowest ? "N/A" : valueText(chamber.ChamberSetTime, value, unit);
}

QString stateText(const TEVChamberStatus &chamber)
{
    static const QStringList names = {"Normal", "In progess", "SP reached", "Clean up"};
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
            return Cell(text(state().EVChamberStatus[chamberOf(channels.at(row))]));
        };
        return Column{.title = title, .cell = cell, .alignment = Qt::AlignRight, .widest = "SP reached"};
    };
    using Chamber = const TEVChamberStatus &;
    return {ofChannel("Chamber", chamberOf),
            ofChamber("Status", stateText),
            ofChamber("Set temp.", [](Chamber c) { return setPointText(c, c.SetTemp, coldest, " C"); }),
            ofChamber("Act temp.", [](Chamber c) { return valueText(c.ReadTime, c.ActTemp, " C"); }),
            ofChamber("Set hum.", [](Chamber c) { return setPointText(c, c.SetHum, driest, " %"); }),
            ofChamber("Act hum.", [](Chamber c) { return valueText(c.ReadTime, c.ActHum, " %"); }),
            ofChamber("Last read", lastReadText),
            ofChannel("Channel", shownNumber),
            ofChannel("Step", [](int channel) { return state().status[channel].Step + 1; }),
            ofChannel("Sub. lvl.", [](int channel) { return int(state().positions[channel].SubLvl); })};
}

} // namespace

EVMonitorForm::EVMonitorForm(QWidget *parent)
    : Dialog("EVMonitorForm", "Environmental chamber", parent),
      m_model(new TableModel(columnsOf(m_channels))),
      m_comms(new QPlainTextEdit)
{
    add(new Form)->add("Environmental chamber", readOnlyField("EVText", chamberAndLink()));
    QTableView *grid = tableView("EVGrid", m_model);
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
        std::ranges::stable_sort(m_channels, {}, chamberOf);
        m_model->refresh(int(m_channels.size()));
    });
}

void EVMonitorForm::showEvent(QShowEvent *event)
{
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
