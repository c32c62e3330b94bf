/*
 * Answers three separate questions before a start, each by setting the channel against others:
 * whether too many channels of a board pulse briefly, whether combined channels have nearly the
 * same voltage, and whether the system can record the sum of all data rates. The functions share
 * no state of their own and change none; they read the channel states, statuses and settings, and
 * the data files of the tests that run. A system to which a question doesn't apply passes at once.
 */
#include "engine/start/preparation/startchecks.h"

#include "engine/base/recording/datapaths.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/compiler/events.h"
#include "engine/start/files/datafile.h"
#include "engine/start/preparation/channeltarget.h"
#include "platform/texts/text.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;
using link::isOneOf;

Result<QStringList> pulseOnTimes(const ProcedureFile &procedure)
{
    QStringList times;
    const auto collect = [&](const ProcedureFile &file, int row) {
        // The times stay texts, because the number that a text stands for depends on the rates of
        // the channel for which it is parsed.
        if (isPulse(stepKindOf(file.rows[row])))
            times << platform::fieldText(file.rows[row].Ends[1].Value);
        // True for each row keeps the walk going, so that the pulses of called procedures are
        // collected, too.
        return true;
    };
    return walkCallTree(procedure, collect).map([&](const TreeFindings &) { return times; });
}

bool isBusy(int channel)
{
    using enum ChannelState;
    return !isOneOf(base::stateOf(channel), Available, Selected, Completed, NotAvailable, Blocked,
                    NotApplicable);
}

} // namespace

Refusable<void> CheckOneMsPulseShare(int channel, const ProcedureFile &procedure)
{
    constexpr int tooManyPulsingChannels = 326;
    const TVBBrdTypeStruct &board = link::boardOf(channel);
    const int sharing = board.activeChan + 1;
    if (sharing == 1 || !isOneOf(+base::settings().SystemType, 0, 6, 7))
        return {};
    const Result<QStringList> times = pulseOnTimes(procedure);
    if (!times)
        return refusal(CompileEvent::CouldNotCompile, times.error());

    // With a minorTic of 250 and 4 sharing channels, `longest` is 250 * 4 / 1e6 = 0.001, and times
    // from 0.00025 to 0.001 count.
    const double longest = board.minorTic * (isOneOf(sharing, 2, 3, 4, 8) ? sharing : 1) / 1e6;
    const auto pulsesOn = [&](int candidate) {
        return std::ranges::any_of(*times, [&](const QString &text) {
            const float time = float(ParseRateValue(candidate, text));
            // Both sides are cut to float, so that a time equal to a bound isn't lost to the
            // digits that only a double has.
            return time >= float(longest / sharing) && time <= float(longest);
        });
    };
    if (!pulsesOn(channel))
        return {};
    // The count begins with the channel itself, which needn't be busy yet and which the loop
    // leaves out.
    int count = 1;
    for (int other = 0; other < base::channelCount(); ++other)
        count += other != channel && link::boardNumberOf(other) == link::boardNumberOf(channel)
                 && isBusy(other) && pulsesOn(other);
    // Whole numbers avoid rounding at the limit: of 8 channels 6 may pulse, as 24 > 24 is false,
    // while the seventh gives 28 > 24 and is refused.
    if (4 * count > 3 * sharing)
        return refusal(tooManyPulsingChannels);
    return {};
}

bool CombinedVoltagesAgree(int channel)
{
    constexpr float largestDifference = 2;
    if (!link::isHighPowerSystem())
        return true;
    // NumBlocked counts the channels behind this one. With 0 only its own voltage is compared,
    // which agrees with itself.
    const int last =
        std::min(channel + shared().combinedChannels[channel].NumBlocked, base::channelCount() - 1);
    std::vector<double> voltages = {link::ChannelVoltage(channel, shared().status[channel])};
    for (int member = channel + 1; member <= last; ++member)
        voltages.push_back(link::ChannelVoltage(channel, shared().status[member]));
    const auto [lowest, highest] = std::ranges::minmax(voltages);
    return float(highest - lowest) <= largestDifference;
}

bool CheckSystemType5DataRate(int channel, float RecordRate, float LevelRate)
{
    const TSystemRecord &settings = base::settings();
    // A T5MinRepTime of 0 or less sets no limit, and must not reach the division below.
    if (settings.SystemType != 5 || settings.T5MinRepTime <= 0)
        return true;
    double rate = double(RecordRate) + LevelRate;
    for (int other = 0; other < base::channelCount(); ++other) {
        if (other == channel || base::stateOf(other) == ChannelState::Completed)
            continue;
        const QString path = base::findActiveDataFile(other);
        if (path.isEmpty())
            continue;
        // The rates come from the header of the first section. A file that can't be read adds
        // nothing to the sum and doesn't hinder the start.
        const Result<FileSection> first =
            DataFile::open(path).and_then([](const DataFile &file) { return file.sectionAt(firstHeader); });
        if (first)
            rate += double(first->header.MaxStepsPerSec) + first->header.MaxDataRate;
    }
    // The shortest time between records is in milliseconds: 10 allows 100 records per second, with
    // exactly 100 still accepted.
    return float(rate) <= float(1000.0 / settings.T5MinRepTime);
}

} // namespace engine::start
