/*
 * Completes a channel's record, freshly unpacked from a board's reply, with what the program
 * itself holds, before it is stored or recorded. completeFields leads through the work: auxiliary
 * readings first, then digital lines, climate and at last the counters, which are corrected for a
 * parallel resistor. The shared status record still holds the previous reading meanwhile. The
 * helpers rely on that when they compare steps and times, so this has to run before the new record
 * replaces it.
 */
#include "engine/link/polling/completion.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/procstore.h"
#include "engine/link/polling/auxreplies.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/supervision/parallelresistor.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "platform/bytes.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/procedures/compiled.h"
#include "records/procedures/stepparam.h"
#include "records/system.h"

namespace engine::link {
namespace {

using base::shared;
using records::VBchInfoType;

constexpr int completionPlace = 800;
constexpr int resistorPlace = 840;
constexpr int lastAuxWord = 47;
constexpr int digitalWord = 43; // of aux_data: the outputs, then the inputs
constexpr int outputsByte = 2 * digitalWord;
constexpr int inputsByte = outputsByte + 1;
constexpr int pinsPerModule = 32;

// The step's number, from 0. The boards of system type 1 hold one step, and don't know its number.
int stepOf(int channel, const VBchInfoType &status)
{
    return base::settings().SystemType == 1 ? shared().status[channel].Step : status.Step;
}

// A pulse step of this kind brings readings of its own behind the first eight words.
bool carriesPulseReadings(int channel, const VBchInfoType &status)
{
    // The end condition is looked up for pulse modes only, and `firstEnd` counts only when the
    // lookup returns 0.
    constexpr int pulseReadingsOperator = 5;
    records::dlERParam firstEnd{};
    return isOneOf(modeOf(status), Mode::PulseCharge, Mode::PulseDischarge)
           && base::GetCompiledEndCond(channel, stepOf(channel, status), 0, firstEnd) == 0
           && firstEnd.Oper == pulseReadingsOperator;
}

bool measuresDigitalInputs(int channel)
{
    constexpr char16_t digitalInputs = u'2';
    // SpecialDevice is read as one UTF-16 character per board position, hence the factor 2:
    // position 3 is at byte 6.
    return platform::valueAt<char16_t>(platform::bytesOf(boardOf(channel).SpecialDevice),
                                       2 * shared().extParams[channel].BrdPos)
           == digitalInputs;
}

void enterAuxValues(int channel, VBchInfoType &status, bool isDataPoint)
{
    constexpr int maxWordsInPulse = 8;
    const records::Taux_data &measured = shared().status[channel].aux_data;
    // Both words are saved now because the copy below can overwrite them.
    const quint16 boardsDigitalWord = status.aux_data.AsWords[digitalWord];
    const quint16 boardsLastWord = status.aux_data.AsWords[lastAuxWord];
    // In such a pulse step at most eight words are replaced, so the board's own readings from word
    // 8 on survive. With three auxiliary channels only words 0 to 2 are replaced; in other steps
    // the whole block is.
    const std::size_t words = carriesPulseReadings(channel, status)
                                  ? std::min(ChannelAuxCount(channel), maxWordsInPulse)
                                  : std::size(measured.AsWords);
    std::copy_n(measured.AsBytes, 2 * words, status.aux_data.AsBytes);
    if (base::settings().SystemType == 1 && !isDataPoint)
        status.aux_data.AsWords[lastAuxWord] = boardsLastWord;

    // The board's word goes back in, and its input byte becomes the channel's DigIN.
    // digitalInputsOf reads that later, so this has to come before enterDigitalLines.
    if (measuresDigitalInputs(channel)) {
        status.aux_data.AsWords[digitalWord] = boardsDigitalWord;
        base::arrays().channelInfo[channel].DigIN = status.aux_data.AsBytes[inputsByte];
    }
}

bool isConnected(int pin)
{
    return pin / pinsPerModule < base::settings().SW_DIG_IN_Boards;
}

std::optional<quint8> softwareInputs(int channel)
{
    quint8 inputs = 0;
    for (int bit = 0; bit < 8; ++bit) {
        const int pin = base::arrays().digitalLines[channel].DigIN[bit];
        if (!isConnected(pin))
            continue;
        // One auxiliary board without readings makes the whole result unknown, instead of passing
        // its inputs off as 0. Pins that aren't connected merely leave their bits at 0.
        if (!base::hasAuxReadings(pin / digitalInputsPerAuxBoard))
            return {};
        inputs |= quint8(isDigitalInputSet(pin) << bit);
    }
    return inputs;
}

// Eight channels share the inputs of one of them.
std::optional<quint8> groupInput(int channel)
{
    const std::optional<quint8> inputs = base::arrays().channelInfo[2 * (channel / 8)].DigIN;
    return inputs ? std::optional<quint8>(*inputs >> channel % 8 & 1) : std::nullopt;
}

bool hasGroupInputs()
{
    return base::settings().Special_GUI == records::DigitalIoVariant;
}

std::optional<quint8> digitalInputsOf(int channel)
{
    if (!hasDigitalInputs(channel))
        return {};
    if (hasGroupInputs())
        return groupInput(channel);
    return base::settings().SW_DIG_IN_Boards ? softwareInputs(channel)
                                             : base::arrays().channelInfo[channel].DigIN;
}

void enterDigitalLines(int channel, VBchInfoType &status)
{
    const records::TSystemRecord &system = base::settings();
    base::ChInfoType2 &info = base::arrays().channelInfo[channel];
    // The channel's info keeps "unknown" apart from "all off". The record can't, and gets 0 for
    // both.
    info.digitalInputs = digitalInputsOf(channel);
    // With so many auxiliary inputs, one of them has its reading there.
    if (ChannelAuxCount(channel) > digitalWord && !measuresDigitalInputs(channel))
        return;
    if (hasGroupInputs() || system.SW_DIG_IN_Boards) // or the board's own stand there already
        status.aux_data.AsBytes[inputsByte] = info.digitalInputs.value_or(0);
    if (system.SW_DIG_OUT_Boards)
        status.aux_data.AsBytes[outputsByte] = info.DigOUT;
}

qint16 hundredths(double value)
{
    // 23.456 becomes 2346; where the rounding yields no qint16, 0 is entered.
    return platform::roundTo<qint16>(value * 100).value_or(0);
}

void enterClimate(int channel, VBchInfoType &status)
{
    // In hundredths this is 32700, which still fits into a qint16, whose largest value is 32767.
    constexpr float largestAuxValue = 327;
    const int monitoredInput = shared().chParms[channel].chg.GlobalAuxMonChan;
    const int chamber = shared().positions[channel].EVchamber;
    status.EV_Temp = status.EV_Hum = 0;
    // Input numbers count from 1, and one beyond the boards present falls through to the chamber.
    // A valid input with too large a value doesn't: the temperature then stays 0, as the humidity
    // does with any monitored input.
    if (monitoredInput > 0 && monitoredInput <= records::auxInputsPerBoard * shared().auxBoards.count()) {
        if (const float value = shared().positionExts[channel].GlobalAuxVal;
            std::abs(value) < largestAuxValue)
            status.EV_Temp = hundredths(value);
    } else if (chamber != 0) {
        status.EV_Temp = hundredths(shared().chambers[chamber].ActTemp);
        status.EV_Hum = hundredths(shared().chambers[chamber].ActHum);
    }
}

// -1 where the resistor takes a share of what the channel counts, +1 where it adds to it.
int resistorSign(int channel, const VBchInfoType &status)
{
    using enum Mode;
    const Mode mode = modeOf(status);
    // The second test's bool turns into 1 or 0. A mode in neither list thus gives 0, and
    // addResistorsShare leaves the counters alone.
    const int sign = isOneOf(mode, Charge, PulseCharge, ScanCharge, Analyzer, Impedance)
                         ? -1
                         : isOneOf(mode, Discharge, Rest, PulseDischarge, DigitalOutput, WaitingForChamber,
                                   ScanDischarge, NeedsPc, Problem, Suspended, EndOfProcedure);
    const auto &rows = base::procRows(channel).legacy;
    // Steps count from 0 and the procedure's rows from 1. Option3 turns the sign round, so that a
    // Charge step marked with it gives +1 instead of -1.
    const int row = stepOf(channel, status) + 1;
    return rows.has(row) && rows[row].Option3 == 'Y' ? -sign : sign;
}

// A counter that would fall below 0 stays as it is.
void addResistorsShare(VBchInfoType &status, int sign, formats::ChargeAndEnergy share)
{
    if (sign == 0)
        return;
    formats::ChargeAndEnergy counted = formats::countersOf(status);
    const auto [low, high] = energyIn(counted, base::settings().SystemType);
    counted.watt_ticks = {low, high};
    const formats::ChargeAndEnergy sum = sign < 0 ? counted - share : counted + share;
    // Each counter is judged by itself: with 100 ticks counted and a share of 130 the charge stays
    // at 100, while the energy may still be corrected.
    if (sum.amp_ticks >= 0)
        counted.amp_ticks = sum.amp_ticks;
    // The high word is unsigned, so a difference below 0 shows as a set top bit, which the cast
    // makes negative.
    if (qint16(sum.watt_ticks.Hi) >= 0)
        counted.watt_ticks = sum.watt_ticks;
    setCounters(status, counted);
}

// Whether the board has begun to count from 0. It does so in each step that doesn't go on with the sums of
// the one before.
bool beginsNewSums(int channel, const VBchInfoType &status)
{
    const VBchInfoType &shown = shared().status[channel];
    const auto &rows = base::procRows(channel).legacy;
    const int step = stepOf(channel, status);
    // A step time that runs backwards tells of the same step begun again, as when 500 is shown and
    // 20 comes in. A step without a row in the procedure never counts as a new beginning.
    return shown.test_time != 0 && (step != shown.Step || status.step_time < shown.step_time)
           && rows.has(step + 1) && rows[step + 1].Option2 != 'Y';
}

void correctForParallelResistor(int channel, VBchInfoType &status)
{
    if (!hasParallelResistor(channel) || shared().positions[channel].Stat == records::ChannelState::Available)
        return;
    // In a waveform a board tells the level's step, and the sums began with the first level.
    if (const formats::ChargeAndEnergy counters = formats::countersOf(status); hasZeroPoint(counters)) {
        if (shared().positions[channel].WFReturnStep > 1)
            setCounters(status, counters - countedByWaveform(channel, parallelRSums(channel)));
        // Returning here keeps a change of level from being taken for a new step, which would
        // begin the resistor's sums anew.
        return noteShownParallelRSums(channel);
    }
    // This comes before the share is applied; otherwise the first reading of a new step would be
    // corrected by the sums of the one before.
    if (beginsNewSums(channel, status))
        beginParallelRSums(channel);
    noteShownParallelRSums(channel);
    // In steps 0 and 1 the sums are kept up, but the counters stay uncorrected.
    if (stepOf(channel, status) <= 1)
        return;
    addResistorsShare(status, resistorSign(channel, status), parallelRSums(channel));
}

} // namespace

bool carriesImpedance(const VBchInfoType &status)
{
    return isOneOf(modeOf(status), Mode::Analyzer, Mode::Impedance);
}

bool hasDigitalInputs(int channel)
{
    if (hasGroupInputs())
        return true;
    return base::settings().SW_DIG_IN_Boards
               ? std::ranges::any_of(base::arrays().digitalLines[channel].DigIN, isConnected)
               : measuresDigitalInputs(channel);
}

void completeFields(int channel, VBchInfoType &status, bool isDataPoint)
{
    // A data point is recorded even when something of this fails.
    base::guarded(completionPlace, [&] {
        // The board's block is kept before the program's values overwrite parts of it.
        base::arrays().auxBlocks[channel].AsAux_data = status.aux_data;
        if (!carriesImpedance(status))
            enterAuxValues(channel, status, isDataPoint);
        enterDigitalLines(channel, status);
        enterClimate(channel, status);
    });
    // A guard of its own lets the counters be corrected even when the fields above failed.
    base::guarded(resistorPlace, [&] { correctForParallelResistor(channel, status); });
    // Has to follow enterAuxValues, which writes the same word.
    if (channel == 0 && base::settings().Orventa01 == 1)
        status.aux_data.AsWords[lastAuxWord] = ownDigitalInputs(0);
}

} // namespace engine::link
