/*
 * Takes typed specifications to one or more channels: it reads the channel list, refuses channels
 * that may not be set, words what the operator should know beforehand, and stores the records. The
 * checks and texts work on copies and write nothing. Typed values are entered in the same way for
 * the preview in rescaledBy and for storeSpecifications, so both see the same result. Calibration
 * constants go to the boards separately, after their images are stored.
 */
#include "calibration/core/channels/saving.h"

#include "calibration/core/typedlist.h"
#include "metrology/temperaturesensor.h"
#include "platform/texts/namedbynumber.h"
#include "records/channel.h"
#include "records/channelstate.h"
#include "records/combination.h"

namespace calibration {
namespace {

// A combined channel's full scale is the sum of several.
Result<void> checkCombinedAlike(const Tester &tester, const std::vector<int> &channels)
{
    // All are compared with the first. An empty list passes, as front() is only reached inside the
    // loop.
    for (const int channel : channels) {
        if (tester.CombChans[channel].NumBlocked != tester.CombChans[channels.front()].NumBlocked)
            return failure(QString("Channels %1 and %2 are not combined alike, and need specs of their own. "
                                   "Settings not saved.")
                               .arg(tester.shownNumber(channels.front()))
                               .arg(tester.shownNumber(channel)));
    }
    return {};
}

// In amperes and volts, also of the lower ranges.
std::vector<float> fullScaleOf(const records::ChParm &channel, const Ranges &ranges)
{
    // Two voltages, then discharge and charge maximum of each range: ranges 1 and 4 give six
    // numbers. Lists are only comparable if they were made with the same ranges.
    std::vector<float> scale{channel.minV, channel.maxV};
    for (int range = 1; range <= fullRange; ++range) {
        for (const bool charges : {false, true}) {
            if (ranges[std::size_t(range)])
                scale.push_back(float(rangeMaximum(channel, charges, range)));
        }
    }
    return scale;
}

bool isSameNumber(double one, double other)
{
    // Compared as floats and relative to their size: 10 and 10.00005 are the same, 10 and 10.001
    // are not. Zero equals only zero.
    return qFuzzyCompare(float(one), float(other));
}

bool isRescaled(const Specifications &typed, const Specifications &present)
{
    const auto isSameSide = [](const Specifications::Side &one, const Specifications::Side &other) {
        return isSameNumber(one.Imax, other.Imax)
               && std::ranges::equal(one.rangeMaxima, other.rangeMaxima, isSameNumber);
    };
    return !isSameNumber(typed.minV, present.minV) || !isSameNumber(typed.maxV, present.maxV)
           || !isSameSide(typed.chg, present.chg) || !isSameSide(typed.dis, present.dis);
}

} // namespace

Result<std::vector<int>> channelsIn(const Tester &tester, const QString &list)
{
    // The list names channels by their shown numbers, which begin at that of channel 0. The result
    // holds the indexes that the tester's arrays use.
    auto channels = listedIn(list, tester.shownNumber(0), tester.channelCount());
    if (channels && channels->empty())
        return failure(QString("\"%1\" names no channel of this tester.").arg(list));
    return channels;
}

Result<void> checkSet(const Tester &tester, const std::vector<int> &channels, SetRights rights)
{
    for (const int channel : channels) {
        const QString name = QString("Channel %1 ").arg(tester.shownNumber(channel));
        // Privileged operators get past this check and the next, but not past the one for a test.
        if (!rights.hasController && !rights.isPrivileged)
            return failure(name + "has Status No Controller. Settings not saved.");
        if (tester.stateOf(channel) == records::ChannelState::Blocked && !rights.isPrivileged)
            return failure(name + "must be uncombined to set the specs. Settings not saved.");
        if (tester.mayHoldTest(channel))
            return failure(name + "holds a test, whose records would be wrong. Settings not saved.");
    }
    // The shown channel is compared too, even if it isn't in the list. Otherwise specs shown for a
    // single channel could go to combined ones, whose full scale differs.
    std::vector<int> alike = channels;
    if (rights.shown)
        alike.push_back(*rights.shown);
    return checkCombinedAlike(tester, alike);
}

QString rescaledBy(const Specifications &specs, const Tester &tester, const std::vector<int> &channels)
{
    std::vector<qint64> rescaled;
    for (const int channel : channels) {
        const int systemType = tester.settings.SystemType;
        const records::BrdTypeStruct &board = tester.boardTypeOf(channel);
        const Ranges ranges = usableRanges(systemType, board);
        const records::ChParm &present = tester.ChParms[channel];
        records::ChParm tried = present;
        records::ExtParam ext = tester.ExtParams[channel];
        // Entered into copies, so the full scale before and after can be compared without storing
        // anything.
        enterSpecifications(specs, systemType, board, tried, ext);
        // The channel that the specs were typed for is compared value by value with what it has
        // now, range maxima included. For the others the full scales of the usable ranges decide.
        const bool isOther =
            channel == specs.channel
                ? isRescaled(specs, specificationsOf(tester, channel))
                : !std::ranges::equal(fullScaleOf(present, ranges), fullScaleOf(tried, ranges), isSameNumber);
        if (isOther)
            rescaled.push_back(tester.shownNumber(channel));
    }
    // An empty text means that no channel is rescaled.
    return rescaled.empty() ? QString() : platform::namedByNumber("channel", rescaled);
}

QString tellOfSharedSensor(const Specifications &specs, const Tester &tester,
                           const std::vector<int> &channels)
{
    if (!specs.temperature || specs.temperature->input <= 0)
        return {};
    std::vector<qint64> sharing;
    for (const int channel : channels) {
        // Names only the other channels whose present TempMaxChanTemp is 0 or less.
        if (channel != specs.channel && tester.ChParms[channel].chg.TempMaxChanTemp <= 0)
            sharing.push_back(tester.shownNumber(channel));
    }
    return metrology::tellOfSharedSensor(specs.temperature->input, sharing);
}

Result<void> storeSpecifications(Tester &tester, const std::vector<int> &channels,
                                 const Specifications &specs)
{
    if (channels.empty())
        return {};
    // Checked before the first write, so that unreadable ExtParams are noticed while ChParms is
    // still unchanged.
    if (const auto readable = tester.ExtParams.checkReadable(); !readable)
        return readable;
    platform::Array<records::ChParm> parms;
    platform::Array<records::ExtParam> exts;
    for (const int channel : channels) {
        parms.push_back(tester.ChParms[channel]);
        exts.push_back(tester.ExtParams[channel]);
        records::ChParm &parm = parms.back();
        enterSpecifications(specs, tester.settings.SystemType, tester.boardTypeOf(channel), parm,
                            exts.back());
        // Has to follow enterSpecifications, which has just put the typed values into the copy.
        // The present record is the source for what a channel other than the typed one keeps.
        if (channel != specs.channel)
            metrology::keepSensor(tester.ChParms[channel], parm);
    }
    const auto enter = [&](const auto &changed) {
        return [&](int channel, auto &record) {
            // The range may include channels that are not in the list, and these stay as they are.
            // A channel's place in `channels` is also its place in `parms` and `exts`.
            const auto found = std::ranges::find(channels, channel);
            if (found != channels.end())
                record = changed[found - channels.begin()];
        };
    };
    // First record and count, so `channels` must be in ascending order. For channels 2 and 5 this
    // is 2 and 4, which covers 2 to 5.
    const formats::RecordRange range{channels.front(), channels.back() - channels.front() + 1};
    return tester.ChParms.change(range, enter(parms)).and_then([&] {
        return tester.ExtParams.change(range, enter(exts));
    });
}

Result<void> resetChannel(Tester &tester, int channel)
{
    return tester.ChParms.change(channel,
                                 [&](records::ChParm &record) { resetSpecifications(record, channel); });
}

void downloadCalConstants(const Tester &tester, Commands &commands, const std::vector<int> &channels,
                          const Commands::Done &done)
{
    // If storing fails, nothing is sent and `done` is called before this function returns.
    if (const auto stored = storeCalibrationImages(tester, channels); !stored)
        return done(stored);
    commands.sendCalibrations(channels, done);
}

} // namespace calibration
