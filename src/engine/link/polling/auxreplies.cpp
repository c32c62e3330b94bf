/*
 * Takes in the reply of an auxiliary board: raw readings go to the shared state, digital blocks
 * are kept here, and the analog readings are smoothed in place and handed to the channels that are
 * assigned to them. Smoothing has to come first, because the hand-over reads the same words and
 * turns some of them into temperatures. Questions about digital inputs are answered from the
 * stored blocks, without asking the board.
 */
#include "engine/link/polling/auxreplies.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/shared.h"
#include "engine/link/readings/auxinput.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/requests.h"
#include "metrology/auxiliary/inputs.h"
#include "platform/texts/numbers.h"

namespace engine::link {
namespace {

using namespace records;
using base::shared;

constexpr int auxPlace = 790;
constexpr u16 thermistorMask = 0x7FFF;
constexpr int ownInputsByte = 8;

struct DigitalBlocks {
    std::array<quint8, 16> DigOImsg{};
    std::array<quint8, digitalInputsPerAuxBoard / 8> moduleInputs{};
};

constinit UnitOf<base::Array<DigitalBlocks>> digital; // one an auxiliary board

using Readings = std::span<u16, auxInputsPerBoard>;

const VBAiPanelParam &panelOf(int auxBoard, int input)
{
    return shared().auxBoards[auxBoard].Panel[input / auxInputsPerPanel];
}

bool isConvertedHere(const VBAiPanelParam &panel)
{
    return panel.Kind == PanelKind::Thermistor && panel.SubType == metrology::Standard;
}

void smooth(int auxBoard, Readings readings)
{
    const int length = base::auxFilterLength();
    TAIBuf &ring = base::arrays().auxBuffers[auxBoard];
    // With a length of 4, BufPos goes from 3 back to 0 and BufSize stays at 4. If the length
    // shrinks, both are back in range with the next reply.
    ring.BufPos = u8(ring.BufPos + 1 < length ? ring.BufPos + 1 : 0);
    ring.BufSize = u8(std::min(ring.BufSize + 1, length));
    for (int input = 0; input < auxInputsPerBoard; ++input) {
        const VBAiPanelParam &panel = panelOf(auxBoard, input);
        // The top bit has to go before the reading enters the ring, or it would add 32768 to the
        // sum.
        if (isConvertedHere(panel))
            readings[input] &= thermistorMask;
        ring.Buf[ring.BufPos][input] = readings[input];
        // Until the ring is full, and for inputs that measure no temperature, the reading stays as
        // it came.
        if (ring.BufSize < length || !isOneOf(panel.Kind, PanelKind::Thermocouple, PanelKind::Thermistor))
            continue;
        double sum = 0;
        for (int slot = 0; slot < length; ++slot)
            sum += ring.Buf[slot][input];
        readings[input] = u16(std::lrint(sum / length));
    }
}

// The temperature in hundredths of a degree Celsius, by the beta equation.
u16 thermistorTemperature(const VBAiParam &sensor, u16 reading)
{
    constexpr double zeroCelsius = 27315;
    if (reading == 0)
        return reading;
    const double ohms = metrology::standardResistance(reading);
    // ConstC is on a scale of 100 and ConstB on one of 10,000, so the quotient is in hundredths of
    // a kelvin: 29815 less 27315 gives 2500, which is 25.00 degrees.
    const double divisor = sensor.ConstC + 100 * std::log(ohms);
    return u16(platform::roundTo(sensor.ConstB / divisor - zeroCelsius).value_or(reading));
}

void enterValue(int channel, std::size_t index, u16 value)
{
    Taux_data &words = shared().status[channel].aux_data;
    constexpr std::size_t wordCount = sizeof words / sizeof(u16);
    if (index < wordCount) {
        words.AsWords[index] = value;
        return;
    }
    std::vector<quint16> &further = base::arrays().extendedAuxReadings[channel];
    // The index is below the number of assignments and not below wordCount here, so the
    // subtraction can't wrap and the value has its place.
    further.resize(base::arrays().auxAssignments[channel].AbsAuxPos.size() - wordCount);
    further[index - wordCount] = value;
}

void handToChannels(int auxBoard, Readings readings)
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const std::vector<quint16> &assigned = base::arrays().auxAssignments[channel].AbsAuxPos;
        // Assignments count from 1 over all auxiliary boards, and the first 0 ends the list. The
        // number auxInputsPerBoard + 1 is input 0 of board 1.
        for (std::size_t index = 0; index < assigned.size() && assigned[index] != 0; ++index) {
            const int input = assigned[index] - 1 - auxBoard * auxInputsPerBoard;
            if (input < 0 || input >= auxInputsPerBoard)
                continue;
            const VBAiPanelParam &panel = panelOf(auxBoard, input);
            enterValue(channel, index,
                       isConvertedHere(panel)
                           ? thermistorTemperature(panel.Input[input % auxInputsPerPanel], readings[input])
                           : readings[input]);
        }
    }
}

} // namespace

Unit &auxRepliesUnit()
{
    return digital;
}

void storeAuxStatus(int auxBoard)
{
    TRawAuxReadings &raw = shared().rawAuxReadings[auxBoard];
    // An incomplete reply leaves the values of the previous one in place.
    if (transport().lastReply().size() < qsizetype(sizeof raw))
        return base::reportFailure(auxPlace,
                                   QString("Auxiliary board %1 sent incomplete readings.").arg(auxBoard + 1));
    std::ranges::copy(GetAuxReplyBlock(), raw.Input);
    digital->resize(shared().auxBoards.size());
    (*digital)[auxBoard] = {GetAuxDigitalBlock(), GetAuxExtraBlock()};

    // The span refers to raw.Input itself, so its last auxInputsPerBoard words hold smoothed
    // values afterwards.
    base::guarded(auxPlace, [&, readings = std::span(raw.Input).last<auxInputsPerBoard>()] {
        smooth(auxBoard, readings);
        handToChannels(auxBoard, readings);
    });
    base::frontEnd().HandleAutomatedTest(auxBoard);
}

bool isDigitalInputSet(int input)
{
    // Input 491 is on board 1, as input 11 there: bit 3 of byte 1. Taking the bit from the overall
    // number works because 480 is a multiple of 8.
    const int board = input / digitalInputsPerAuxBoard;
    return digital->has(board)
           && ((*digital)[board].moduleInputs[input % digitalInputsPerAuxBoard / 8] >> input % 8 & 1);
}

quint8 ownDigitalInputs(int auxBoard)
{
    return digital->has(auxBoard) ? (*digital)[auxBoard].DigOImsg[ownInputsByte] : 0;
}

} // namespace engine::link
