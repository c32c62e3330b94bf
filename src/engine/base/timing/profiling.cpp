/*
 * Measures how long bracketed pieces of work take and writes the figures out as text.
 * StartProfileMon notes the counter for a slot, EndProfileMon adds the difference to the last of
 * three samples, and StartProfileSample moves the samples up by one to begin afresh.
 * RequestProfiling only sets a flag, which takeProfilingRequest reads and clears.
 * WriteProfileDataFile turns the raw counts into milliseconds and rates. All of it shares one
 * state, which exists only while the unit is loaded.
 */
#include "engine/base/timing/profiling.h"

#include "engine/base/state/shared.h"
#include "engine/base/timing/profilenames.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"
#include "platform/time/datetime.h"

namespace engine::base {
namespace {

constexpr size_t slotCount = profileNames.size();

// A board's reply is timed before its kind is known: starting the first of these slots starts them all.
constexpr qint32 statusMessagesSlot = 95;
constexpr qint32 smbMessagesSlot = 98;

// Times are counts of platform::counter().
struct TProfile {
    qint64 Count = 0;
    qint64 MaxTime = 0;
    qint64 MinTime = 0;
    qint64 TotTime = 0;
};

// ResetTime is read when the object is made, so assigning a fresh one both clears the figures and
// starts the sample's clock. A sample has no end time of its own: it ends at the ResetTime of the
// next.
struct TProfileData {
    qint64 ResetTime = platform::counter();
    std::array<TProfile, slotCount> Profiles{};
};

struct Profiling {
    std::array<TProfileData, 3> samples; // the oldest first, the running one last
    std::array<std::optional<qint64>, slotCount> openSince;
    bool requested = false;
};

constinit UnitOf<Profiling> state;

// The bracket exports ask this first, as state-> throws while the unit is not loaded. A negative
// slot becomes a huge size_t and fails the same comparison as one that is too large.
bool isUsable(qint32 slot)
{
    return state.isLoaded() && size_t(slot) < slotCount;
}

double milliseconds(qint64 counts)
{
    return double(counts) * 1000 / platform::counterFrequency;
}

// A divisor of 0 gives 0.00, so a slot without a count needs no case of its own.
QString twoDecimals(double value, double divisor = 1)
{
    return platform::formatFixed(divisor > 0 ? value / divisor : 0, 2);
}

QStringList slotReport(size_t slot, const std::array<double, 3> &durationsMs)
{
    QStringList rows = {"Count          ", "Count/s        ", "Max Time [ms]  ",
                        "Min Time [ms]  ", "Avg Time [ms]  ", "Pct of time [%]"};
    for (size_t sample = 0; sample < durationsMs.size(); ++sample) {
        const TProfile &profile = state->samples[sample].Profiles[slot];
        const double totalMs = milliseconds(profile.TotTime);
        // In the order of the row titles above. With 50 counts that took 500 ms in a sample of
        // 2000 ms, the rate is 50 * 1000 / 2000 = 25.00, the average 10.00 and the share 500 * 100
        // / 2000 = 25.00.
        const QString values[] = {QString::number(profile.Count),
                                  twoDecimals(double(profile.Count) * 1000, durationsMs[sample]),
                                  twoDecimals(milliseconds(profile.MaxTime)),
                                  twoDecimals(milliseconds(profile.MinTime)),
                                  twoDecimals(totalMs, double(profile.Count)),
                                  twoDecimals(totalMs * 100, durationsMs[sample])};
        for (qsizetype row = 0; row < rows.size(); ++row)
            rows[row] += u'\t' + values[row];
    }
    const QString title = QString("ID:\t%1\t%2").arg(slot).arg(profileNames[slot]);
    return QStringList{QString(), title, "\tSample 1\tSample 2\tSample 3"} + rows;
}

} // namespace

Unit &profilingUnit()
{
    return state;
}

extern "C" void StartProfileMon(qint32 slot)
{
    if (!isUsable(slot))
        return;
    const qint64 now = platform::counter();
    const qint32 last = slot == statusMessagesSlot ? smbMessagesSlot : slot;
    for (qint32 each = slot; each <= last; ++each)
        state->openSince[each] = now;
}

extern "C" void EndProfileMon(qint32 slot)
{
    if (!isUsable(slot) || !state->openSince[slot])
        return;
    // Taking the start out closes the bracket, so a second end without a start does nothing.
    const qint64 duration = platform::counter() - *std::exchange(state->openSince[slot], std::nullopt);
    TProfile &profile = state->samples.back().Profiles[slot];
    // The first duration has to replace the initial 0, which would otherwise stay the minimum;
    // that is why Count goes up last.
    profile.MinTime = profile.Count == 0 ? duration : std::min(profile.MinTime, duration);
    profile.MaxTime = std::max(profile.MaxTime, duration);
    profile.TotTime += duration;
    ++profile.Count;
}

extern "C" void RequestProfiling()
{
    if (state.isLoaded())
        state->requested = true;
}

bool takeProfilingRequest()
{
    return std::exchange(state->requested, false);
}

void StartProfileSample()
{
    std::shift_left(state->samples.begin(), state->samples.end(), 1);
    state->samples.back() = {};
}

Result<void> WriteProfileDataFile()
{
    const auto &[oldest, previous, running] = state->samples;
    const std::array durationsMs = {milliseconds(previous.ResetTime - oldest.ResetTime),
                                    milliseconds(running.ResetTime - previous.ResetTime),
                                    milliseconds(platform::counter() - running.ResetTime)};
    // Hyphens instead of colons, since this text also goes into the file name, where Windows
    // allows no colon.
    const QString time = platform::formatDateTime(u"yyyy-MM-dd HH-mm-ss_zzz", platform::now());

    QStringList lines = {"Profile data from " + shared().paths.SystemID + " generated at " + time, QString()};
    for (int number = 0; const double duration : durationsMs)
        lines << QString("Sample %1:\t%2 s").arg(++number).arg(platform::formatFixed(duration / 1000, 3));
    for (size_t slot = 0; slot < slotCount; ++slot)
        lines << slotReport(slot, durationsMs);

    // Appended to a new name rather than replaced: no disk sync on a tester that is already stalling.
    const QString folder = systemFile(u"LogFiles");
    return platform::makeFolders(folder).and_then([&] {
        return platform::appendToFile(folder + "\\ProfileData " + time + ".txt",
                                      platform::encodeLines(lines));
    });
}

} // namespace engine::base
