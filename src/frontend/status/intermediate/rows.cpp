#include "frontend/status/intermediate/rows.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/values/conversions.h"
#include "frontend/status/channels/channelmodel.h"
#include "frontend/status/values/peek.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/position.h"
#include "widgets/fields/controls.h"

namespace frontend {
namespace {

using platform::isOneOf;
using records::Mode;
using widgets::storedColor;
using Column = IntermediateColumn;

constexpr float milli = 1000;

QString statusWord(Mode mode)
{
    switch (mode) {
        using enum records::Mode;
    case Charge:
    case PulseCharge:
    case ScanCharge:
        return "Charge";
    case Discharge:
    case PulseDischarge:
    case ScanDischarge:
        return "Discharge";
    case Rest:
        return "Rest";
    case Pause:
        return "Pause";
    case ExternalCharge:
    case ExternalDischarge:
        return "ECC/ELC";
    case NeedsPc:
        return "FRA";
    case EndOfProcedure:
        return "Complete";
    default:
        return {};
    }
}

widgets::Cell stateCell(int channel, const StateLook &look)
{
    ChannelCell cell{look.name, look.textColor, look.backColor};
    addStateMarks(cell, channel);
    if (stateOf(channel) == ChannelState::EDA && dll::FRATestChanStat(channel) == 0)
        cell.text += "  0";
    return {cell.text, storedColor(cell.textColor), storedColor(cell.backColor)};
}

// The modes without a full scale of their own are measured on the discharge side.
std::optional<float> currentOf(int channel, const PeekValues &values)
{
    if (stateOf(channel) != ChannelState::Active)
        return 0;
    if (!values.peekI || currentFullScale(channel))
        return values.peekI;
    return RawToValue(state().status[channel].current,
                      state().chParms[channel].dis.Imax / GetRangeFullScale(channel));
}

QString textOf(std::optional<float> value, float factor, QString (*format)(float))
{
    return value && std::isfinite(*value) ? format(*value * factor) : QString();
}

// The engine gives a cell without a mass one of 1 g.
QString perGram(const QString &text, int channel)
{
    const float mass = state().positions[channel].Mass;
    return text.isEmpty() || mass == 0 || mass == 1 ? text : text + " /g";
}

void fillValues(IntermediateRow &row, int channel)
{
    const Settings &units = settings();
    const PeekValues values = channelValues(channel);
    if (stateOf(channel) > ChannelState::Selected) {
        row[Column::Cycle].text = QString::asprintf("% d", values.peekCycle);
        row[Column::Step].text = QString::asprintf("% d", values.peekStep);
    }
    const bool pulses =
        isOneOf(records::modeOf(state().status[channel]), Mode::PulseCharge, Mode::PulseDischarge);
    row[Column::Current].text =
        pulses ? "Pulse"
               : textOf(currentOf(channel, values), units.AmpFlag ? 1 : milli, FormatAdaptiveDigits);
    row[Column::Voltage].text = textOf(values.peekV, units.VoltFlag ? 1 : milli, FormatVoltageDigits);
    if (!currentFullScale(channel))
        return;
    row[Column::Capacity].text =
        perGram(textOf(values.peekMAmpHr, units.WattFlag ? 1 / milli : 1, FormatAdaptiveDigits), channel);
    row[Column::Energy].text =
        perGram(textOf(values.PeekMwattHr, units.WattFlag ? 1 : milli, FormatEnergyDigits), channel);
}

} // namespace

QStringList intermediateCaptions()
{
    const auto caption = [](const char *pattern, bool inBaseUnit) {
        return QString(pattern).arg(inBaseUnit ? "" : "m");
    };
    const Settings &units = settings();
    return {"Channel",
            "Cycle",
            "Step",
            "Status",
            "State",
            caption("Current [%1A]", units.AmpFlag),
            caption("Voltage [%1V]", units.VoltFlag),
            caption("Capacity [%1Ah]", units.WattFlag),
            caption("Energy [%1Wh]", units.WattFlag),
            "Procedure",
            "Data File"};
}

Qt::Alignment intermediateAlignment(int column)
{
    return isOneOf(column, Column::Status, Column::State, Column::Procedure, Column::DataFile)
               ? Qt::AlignLeft
               : Qt::AlignRight;
}

IntermediateRow intermediateRow(const ChannelModel &channels, int channel)
{
    const StateLook look = channels.lookOf(channel);
    const records::VBPositionData &position = state().positions[channel];
    IntermediateRow row;
    row.fill({{}, storedColor(look.textColor), storedColor(look.backColor)});
    row[Column::Channel] = QString::number(shownNumber(channel));
    row[Column::Status].text = statusWord(records::modeOf(state().status[channel]));
    row[Column::State] = stateCell(channel, look);
    fillValues(row, channel);
    if (const QString procedure = platform::trimmedText(position.ProcName); !procedure.isEmpty())
        row[Column::Procedure].text = procedure + ".000";
    row[Column::DataFile].text = platform::trimmedText(position.DataFileName);
    return row;
}

} // namespace frontend
