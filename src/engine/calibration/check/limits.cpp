/*
 * Checks, sets and copies the safety limits of channels. Typed and copied limits pass through the
 * same checkLimit, which compares them with the ratings as they are shown. Changes reach the
 * records, the files and then the board through store. Copying first sorts out the targets that
 * must keep their limits and names them in a failure, so a failure from copying can mean that the
 * other channels were changed.
 */
#include "engine/calibration/check/limits.h"

#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/calibration/channel/maintenance.h"
#include "engine/calibration/channel/recordchange.h"
#include "engine/link/commands/boardconfig.h"
#include "engine/link/wire/boardtable.h"
#include "engine/link/wire/frame.h"
#include "engine/start/preparation/voltagedivider.h"
#include "metrology/temperaturesensor.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/holdstest.h"
#include "records/system.h"
#include "widgets/fields/form.h"

namespace engine::calibration {
namespace {

using base::shared;
using records::CdParm;

// What the operator reads on the screen is what he may type.
double shown(double value)
{
    // A rating of 4.123456 reads 4.12346 on the screen and is compared as that, so the operator
    // may type the number he sees although it is slightly larger.
    return platform::parseFloat(specText(value)).value_or(value);
}

Result<void> store(int board, const std::vector<int> &channels,
                   const std::function<void(records::TVBChParm &)> &edit)
{
    const auto editAll = [&] {
        for (const int channel : channels)
            edit(shared().chParms[channel]);
    };
    // All channels are edited in one change, so they are stored together or not at all. The boards
    // are told after that; if sending fails, the new values remain stored.
    return changeAndStore(channels, Files::Specifications, editAll).and_then([&] {
        if (!link::hasWideBoards())
            link::SendBoardConfig(board);
        return sendToBoards(channels);
    });
}

void copyLimits(const CdParm &from, CdParm &to)
{
    // The ratings, such as Imax and Vps, belong to the target's hardware and are left alone.
    to.Ilim = from.Ilim;
    to.Vsafe = from.Vsafe;
    to.Plim = from.Plim;
    to.TempMaxChanTemp = from.TempMaxChanTemp;
    to.R1UsefulPct = from.R1UsefulPct;
}

// What is driven by hand shows as Active.
bool needsItsLimits(int channel)
{
    // Maintenance is ruled out first, because a channel driven by hand would otherwise pass for
    // one with a test. An active data file counts as well, even if the position shows no test.
    return !base::isUnderMaintenance(channel)
           && (records::holdsTest(shared().positions[channel]) || base::hasActiveDataFile(channel));
}

// Whether "Set" would take them all. Stored ones may lie a rounding beyond the ratings that they were made
// for.
bool isRatedFor(int channel, const records::TVBChParm &from)
{
    const auto ratingsOf = [](const records::TVBChParm &each) {
        return std::array{each.minV, each.maxV, each.chg.Imax, each.dis.Imax};
    };
    // Equal ratings skip the check below, which could refuse a stored limit for its rounding.
    if (ratingsOf(shared().chParms[channel]) == ratingsOf(from))
        return true;
    // Each of the three limits is tried for both directions, as if the operator had typed its
    // shown text.
    for (float CdParm::*const field : {&CdParm::Vsafe, &CdParm::Ilim, &CdParm::Plim}) {
        for (const Limit limit : {Limit{field, Direction::Charge}, Limit{field, Direction::Discharge}}) {
            if (!checkLimit(channel, limit, specText(limit.of(from))))
                return false;
        }
    }
    return true;
}

std::vector<int> takeOut(std::vector<int> &channels, const std::function<bool(int)> &isMeant)
{
    // The partition keeps the order on both sides. From 4, 5, 6, 7 with 5 and 7 meant, the
    // caller's list becomes 4, 6 and the result is 5, 7.
    const auto others = std::ranges::stable_partition(channels, std::not_fn(isMeant));
    const std::vector<int> taken(others.begin(), others.end());
    channels.erase(others.begin(), others.end());
    return taken;
}

// A channel behind a voltage divider has its limits scaled, and gets its old ones back after its test. Those
// of any other test guard its cell.
Result<void> copy(int source, int board, std::vector<int> targets)
{
    // This has to be a copy, since the source can be among the targets and its record is then
    // edited below.
    const records::TVBChParm from = start::unscaledParameters(source);
    const auto isOverrated = [&](int channel) { return !isRatedFor(channel, from); };
    QStringList skipped;
    // Each rule removes its channels from the targets before the next one looks, so a channel is
    // named under the first rule that applies to it.
    for (const auto &[isSkipped, sentence] :
         {std::pair<std::function<bool(int)>, const char *>(
              start::isScaledByDivider, "Channel %1 runs behind a voltage divider and was skipped."),
          {needsItsLimits, "Channel %1 holds a test and was skipped."},
          {isOverrated, "Channel %1 is not rated for these limits and was skipped."}}) {
        if (const std::vector<int> channels = takeOut(targets, isSkipped); !channels.empty())
            skipped << QString(sentence).arg(channelList(channels));
    }
    const Result<void> stored = store(board, targets, [&](records::TVBChParm &to) {
        // keepSensor needs the target as it was, because copyLimits overwrites its sensor number.
        const records::TVBChParm before = to;
        copyLimits(from.chg, to.chg);
        copyLimits(from.dis, to.dis);
        metrology::keepSensor(before, to);
    });
    if (!stored)
        skipped.prepend(stored.error());
    // Skipped channels are reported as a failure even though the remaining ones have been stored.
    // A failure of the storing itself comes first in the text.
    return skipped.empty() ? Result<void>() : failure(skipped.join('\n'));
}

bool hasSensor(int channel)
{
    return shared().chParms[channel].chg.TempMaxChanTemp > 0;
}

Result<void> copyToAll(int source, int board, const std::vector<int> &channels)
{
    // Channels without a sensor are noted before the copy, so that those with one afterwards are
    // known to have received it from the source. A channel that had its own is not listed.
    std::vector<int> watched = channels;
    std::erase_if(watched, hasSensor);
    const Result<void> copied = copy(source, board, channels);
    std::vector<qint64> sharing;
    for (const int channel : watched) {
        if (hasSensor(channel))
            sharing.push_back(base::shownNumber(channel));
    }
    // This is worked out even after a failed copy, since that may have skipped some channels and
    // changed others. The notice travels as a failure to reach the operator.
    const QString told = metrology::tellOfSharedSensor(shared().chParms[source].chg.TempMaxChanTemp, sharing);
    if (told.isEmpty())
        return copied;
    return failure(copied ? told : copied.error() + '\n' + told);
}

} // namespace

float Limit::of(const records::TVBChParm &channel) const
{
    return metrology::sideOf(channel, direction).*field;
}

void Limit::set(records::TVBChParm &channel, double value) const
{
    // The records hold single precision, which is why checkLimit rejects numbers too large for a
    // float.
    metrology::sideOf(channel, direction).*field = float(value);
}

QString specText(double value)
{
    return platform::formatMask(u"0.0####", value);
}

Result<double> checkLimit(int channel, Limit limit, const QString &text)
{
    // The range is tested before any conversion to float, as converting a double beyond that range
    // is undefined.
    const std::optional<double> typed = widgets::typedNumber(text);
    if (!typed || std::abs(*typed) > std::numeric_limits<float>::max())
        return failure("Invalid value; try again");
    const records::TVBChParm &parameters = shared().chParms[channel];
    // The safe voltage for discharging is a lower bound and keeps its sign, because the minimum
    // can be negative. All other limits are magnitudes: -5 typed for a current becomes 5.
    if (limit.field == &CdParm::Vsafe && limit.direction == Direction::Discharge) {
        if (*typed < shown(parameters.minV))
            return failure("Limit must not exceed Minimum.");
        return *typed;
    }
    const double amperes = shown(metrology::sideOf(parameters, limit.direction).Imax),
                 volts = shown(parameters.maxV);
    const double maximum = limit.field == &CdParm::Vsafe  ? volts
                           : limit.field == &CdParm::Ilim ? amperes
                                                          : amperes * volts;
    // Compared as floats, so that rounding in the product does no harm: 0.7 A times 3 V comes out
    // slightly below 2.1, yet a typed 2.1 W passes.
    if (float(std::abs(*typed)) > float(maximum))
        return failure("Limit must not exceed Maximum.");
    return std::abs(*typed);
}

int highestAuxNumber()
{
    return records::auxInputsPerBoard * base::settings().Auxiliary_Input_Boards;
}

Result<void> setSpecifications(int channel, const std::function<void(records::TVBChParm &)> &edit)
{
    // The edit is applied as given, so limits must have passed checkLimit beforehand.
    return checkHoldsNoTest(channel).and_then(
        [&] { return store(link::boardNumberOf(channel), {channel}, edit); });
}

Result<void> copyFromPreviousChannel(int channel)
{
    // Channel 0 has no predecessor and is given its own limits. The previous channel may sit on
    // another board; the board that is told is the target's.
    return checkHoldsNoTest(channel).and_then(
        [&] { return copy(std::max(channel - 1, 0), link::boardNumberOf(channel), {channel}); });
}

Result<void> copyToBoard(int channel)
{
    const int board = link::boardNumberOf(channel);
    const std::vector<int> channels = link::channelsOf(board);
    // One Blocked channel refuses the whole copy before anything is changed.
    if (std::ranges::any_of(channels, [](int each) {
            return shared().positions[each].Stat == records::ChannelState::Blocked;
        }))
        return failure("All channels on this board must be uncombined to set the specs.");
    // Here a test on the source alone refuses the copy. Other channels that hold one are skipped
    // individually in copy.
    return checkHoldsNoTest(channel).and_then([&] { return copyToAll(channel, board, channels); });
}

} // namespace engine::calibration
