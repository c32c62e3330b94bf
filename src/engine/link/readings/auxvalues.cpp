#include "engine/link/readings/auxvalues.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/link/readings/auxinput.h"
#include "engine/link/readings/thermistors.h"
#include "engine/link/wire/boardtable.h"
#include "formats/sensortables.h"
#include "platform/text.h"

#include <numeric>

namespace engine::link {
namespace {

using namespace auxinput;
using records::VBAiPanelParam;
using records::VBAiParam;

constexpr int auxValuePlace = 760;

bool exists(int input)
{
    return input >= 0 && base::shared().auxBoards.has(input / records::auxInputsPerBoard);
}

double scaled(const VBAiParam &input, int raw)
{
    return double(raw) * input.Cal.slope + input.Cal.offset;
}

// The model to which the calibration fits ConstB and ConstC, in hundredths of a degree.
double standardThermistorValue(const VBAiParam &input, int raw)
{
    const double resistance = standardResistance(raw);
    return raw == 0 ? 0 : input.ConstB / (input.ConstC + 100 * std::log(resistance)) / 100 + absoluteZero;
}

double thermistorValue(const VBAiPanelParam &panel, const VBAiParam &input, int raw)
{
    const float *k = panel.Constants;
    double resistance = scaled(input, raw);
    if (panel.SubType == Standard)
        return standardThermistorValue(input, raw);
    if (panel.SubType == FourTerms && panel.Linearisation == SteinhartHart)
        return SteinhartHartTemperature(k[D], k[C], k[B], k[A], resistance);
    if (panel.SubType > LastWithParallelResistor)
        return 0;
    if (k[ParallelR] != 0)
        resistance = 1 / (1 / resistance - 1.0 / k[ParallelR]);
    if (panel.Linearisation == BetaEquation)
        return BetaTemperature(k[R0], k[T0], k[Beta], resistance);
    return panel.Linearisation == SteinhartHart ? SteinhartHartTemperature(0, k[C], k[B], k[A], resistance)
                                                : 0;
}

double valueOf(const Place &place)
{
    const VBAiParam &input = place.parameters();
    const int raw = place.raw();
    switch (place.panelParameters().Kind) {
    case Thermocouples:
        return formats::ThermoVoltToTemp(float(scaled(input, raw)), quint8(input.Chan.TCType));
    case Thermistors:
        return thermistorValue(place.panelParameters(), input, raw);
    case Hundredths:
        return raw / 100.0;
    case HighPowerThermistors:
        return neighbours::devices()
            .AuxThermistorTemp(place.board, place.panel, place.onPanel, raw)
            .value_or(NAN);
    default:
        return scaled(input, raw);
    }
}

const base::TAuxAssignment *assignmentOf(int channel)
{
    return base::isBound() && base::arrays().auxAssignments.has(channel)
               ? &base::arrays().auxAssignments[channel]
               : nullptr;
}

} // namespace

int ChannelAuxCount(int channel)
{
    const auto &counts = base::arrays().auxAssignments[channel].NrInput;
    return std::accumulate(counts.begin(), counts.end(), 0);
}

int AuxKindOffset(int channel, int kind, int base)
{
    const auto &counts = base::arrays().auxAssignments[channel].NrInput;
    return std::accumulate(counts.begin(), counts.begin() + std::clamp(kind, 0, int(counts.size())), base);
}

QString AuxInputName(int channel, int index)
{
    const int input = AuxAssignmentAbsAuxPos(channel, index) - 1;
    return exists(input) ? platform::fieldText(Place(input).parameters().RGE.engUnit) : QString();
}

float StatusAuxValue(int channel, int index, const records::VBchInfoType &status)
{
    if (std::size_t(index) >= base::arrays().auxAssignments[channel].AbsAuxPos.size()
        || std::size_t(index) >= std::size(status.aux_data.AsWords))
        return 0;
    const int raw = status.aux_data.AsWords[index];
    const int input = AuxAssignmentAbsAuxPos(channel, index) - 1;
    return float(exists(input) ? scaled(Place(input).parameters(), raw) : raw);
}

float AuxInputValue(int input)
{
    return base::guarded(auxValuePlace, 0.0f, [&]() -> Result<float> {
        if (!exists(input))
            return failure(QString("There is no auxiliary input %1. Check the assignments.").arg(input + 1));
        return float(valueOf(Place(input)));
    });
}

std::optional<float> firmAuxInput(int input)
{
    if (exists(input) && !base::hasAuxReadings(input / records::auxInputsPerBoard))
        return {};
    return AuxInputValue(input);
}

std::optional<float> firmAuxValue(int channel, int index)
{
    const int number = AuxAssignmentAbsAuxPos(channel, index);
    return number > 0 ? firmAuxInput(number - 1) : 0;
}

extern "C" qint32 AuxAssignmentNrInput(qint32 channel, qint32 kind)
{
    const base::TAuxAssignment *assignment = assignmentOf(channel);
    return assignment && std::size_t(kind) < assignment->NrInput.size() ? assignment->NrInput[kind] : 0;
}

extern "C" qint32 AuxAssignmentAbsAuxPos(qint32 channel, qint32 index)
{
    const base::TAuxAssignment *assignment = assignmentOf(channel);
    return assignment && std::size_t(index) < assignment->AbsAuxPos.size() ? assignment->AbsAuxPos[index] : 0;
}

extern "C" float GetAuxValueRel(qint32 channel, qint32 index)
{
    const int number = AuxAssignmentAbsAuxPos(channel, index);
    return number > 0 ? AuxInputValue(number - 1) : 0;
}

extern "C" quint8 T5STFLAG(qint32 channel)
{
    if (!base::isBound() || !isHighPowerSystem() || !base::arrays().auxBlocks.has(channel))
        return 0;
    return base::arrays().auxBlocks[channel].AsSettings.STFLAG;
}

} // namespace engine::link
