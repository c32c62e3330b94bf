/*
 * Turns the raw readings of auxiliary inputs into engineering units. An input is reached either by
 * its number over all boards, counted from 0, or by a channel and an index into that channel's
 * assignments. The second way goes through AuxAssignmentAbsAuxPos, whose numbers count from 1 with
 * 0 for none, so the channel functions subtract one before they go on to the first way. There the
 * kind of the input's panel chooses the conversion. The firm variants differ in that they hold
 * back a value until the board has sent readings.
 */
#include "engine/link/readings/auxvalues.h"

#include "engine/base/events/guard.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/link/readings/auxinput.h"
#include "engine/link/wire/boardtable.h"
#include "formats/datafile/thermistors.h"
#include "metrology/auxiliary/inputs.h"
#include "platform/texts/text.h"

#include <numeric>

namespace engine::link {
namespace {

using auxinput::Place;
namespace PanelKind = records::PanelKind;

constexpr int auxValuePlace = 760;

// Empty when there is no temperature to give. valueOf hands that on to shownR950Temperature, while
// watchedTemperature makes it NAN.
std::optional<float> thermistorTemperature(const Place &place)
{
    return neighbours::devices().AuxThermistorTemp(place.board, place.panel, place.onPanel, place.raw());
}

double valueOf(const Place &place)
{
    const int raw = place.raw();
    switch (place.panelParameters().Kind) {
    case PanelKind::Hundredths:
        // A raw 2534 gives 25.34.
        return raw / 100.0;
    case PanelKind::R950Thermistor:
        return formats::shownR950Temperature(thermistorTemperature(place));
    default:
        return metrology::inputValue(place.panelParameters(), place.parameters(), raw);
    }
}

// The pointer leads into the engine's own arrays. It is null before these are bound and for a
// channel outside them, so the exports that use it then answer 0.
const base::TAuxAssignment *assignmentOf(int channel)
{
    return base::isBound() && base::arrays().auxAssignments.has(channel)
               ? &base::arrays().auxAssignments[channel]
               : nullptr;
}

} // namespace

// The sign has to be tested by itself: -1, which an unassigned index gives after the subtraction,
// would be divided to board 0.
bool hasAuxInput(int input)
{
    return input >= 0 && base::shared().auxBoards.has(input / records::auxInputsPerBoard);
}

int ChannelAuxCount(int channel)
{
    const auto &counts = base::arrays().auxAssignments[channel].NrInput;
    return std::accumulate(counts.begin(), counts.end(), 0);
}

// With counts 2, 3, 1, kind 2 and base 10 the result is 10 + 2 + 3 = 15. A negative kind gives the
// base alone, one beyond the last the base plus all inputs.
int AuxKindOffset(int channel, int kind, int base)
{
    const auto &counts = base::arrays().auxAssignments[channel].NrInput;
    return std::accumulate(counts.begin(), counts.begin() + std::clamp(kind, 0, int(counts.size())), base);
}

QString AuxInputName(int channel, int index)
{
    const int input = AuxAssignmentAbsAuxPos(channel, index) - 1;
    return hasAuxInput(input) ? platform::narrowFieldText(Place(input).parameters().RGE.engUnit) : QString();
}

float StatusAuxValue(int channel, int index, const records::VBchInfoType &status)
{
    // A negative index becomes a huge unsigned number and fails here too. The status record has
    // its own number of words, so both sizes are tested.
    if (std::size_t(index) >= base::arrays().auxAssignments[channel].AbsAuxPos.size()
        || std::size_t(index) >= std::size(status.aux_data.AsWords))
        return 0;
    const int raw = status.aux_data.AsWords[index];
    const int input = AuxAssignmentAbsAuxPos(channel, index) - 1;
    // Without an input there is no scaling to apply, and the raw count is returned as it is.
    return float(hasAuxInput(input) ? metrology::scaled(Place(input).parameters(), raw) : raw);
}

float AuxInputValue(int input)
{
    // A failure each time that somebody looks would soon be a high rate of events, which ends all tests.
    return hasAuxInput(input)
               ? base::guarded(auxValuePlace, 0.0f, [&] { return float(valueOf(Place(input))); })
               : 0;
}

// Only an existing input on a board without readings gives nothing. An input that the tester lacks
// still gives a definite 0, from AuxInputValue.
std::optional<float> firmAuxInput(int input)
{
    if (hasAuxInput(input) && !base::hasAuxReadings(input / records::auxInputsPerBoard))
        return {};
    return AuxInputValue(input);
}

std::optional<float> watchedTemperature(int input)
{
    const std::optional<float> shown = firmAuxInput(input);
    // The value shown for an R950 thermistor has gone through shownR950Temperature, which hides a
    // missing temperature. For this kind the temperature is therefore taken again without that
    // step. If firmAuxInput gave nothing, isCut is false and nothing is returned.
    const bool isCut =
        shown && hasAuxInput(input) && Place(input).panelParameters().Kind == PanelKind::R950Thermistor;
    return isCut ? thermistorTemperature(Place(input)).value_or(NAN) : shown;
}

// The input must exist, since its place is used here without asking hasAuxInput first.
bool followsItsSensor(int input)
{
    const Place place(input);
    const records::VBAiPanelParam &panel = place.panelParameters();
    if (panel.Kind == PanelKind::Hundredths || panel.Kind == PanelKind::R950Thermistor)
        return true;
    if (panel.Kind == PanelKind::Thermistor && panel.SubType == metrology::Standard && place.raw() == 0)
        return false;
    // Looks for a flat curve by converting three widely spread counts with the panel's present
    // parameters. One result that differs from the present value is enough. If the present count
    // is itself 20'000, that sample agrees, but 1'000 or 60'000 still shows the difference.
    const auto valueAt = [&](int raw) { return metrology::inputValue(panel, place.parameters(), raw); };
    constexpr int samples[] = {1'000, 20'000, 60'000};
    return std::ranges::any_of(
        samples, [&, present = valueAt(place.raw())](int raw) { return valueAt(raw) != present; });
}

// An index without an input gives 0, not an empty result, so a caller can't tell it from a reading
// of 0.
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

// Numbers count from 1 over all boards; 0 stands for no input, a bad index or a bad channel.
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
    // The test for bound arrays comes first, so that auxBlocks isn't touched before it exists.
    if (!base::isBound() || !isHighPowerSystem() || !base::arrays().auxBlocks.has(channel))
        return 0;
    return base::arrays().auxBlocks[channel].AsSettings.STFLAG;
}

} // namespace engine::link
