/*
 * Keeps the last frame of each identifier and works out which identifiers come steadily enough to
 * be missed. Each stored frame updates the rhythm, the repeat interval and the counter detection
 * of its entry; hasCeased and steadyInterval judge by these. Identifiers known from before but not
 * heard yet wait in m_expected until their first frame moves them into CANData. Public methods
 * take LockIt, and m_indexes must match the places in CANData whenever it is released.
 */
#include "engine/devices/can/frametable.h"

namespace engine::devices {
namespace {

// Only lateness breaks the rhythm. After 100 ms the next frame may take up to 700 ms, and after an
// unknown interval of 0 up to 500.
bool keepsRhythm(quint64 interval, qint32 before)
{
    constexpr quint64 toleranceMs = 500;
    return interval <= 2 * quint64(before) + toleranceMs;
}

bool isSteady(const TCANRegData &known)
{
    return known.regular >= TCANRegData::regularFrames && known.repeatedAfter;
}

// Some counters leave out the highest number.
bool hasRisen(int before, int now, int highest)
{
    // For a whole byte both 255 to 0 and 254 to 0 count as a rise.
    return now == ((before + 1) & highest) || (now == 0 && before == highest - 1);
}

// A frame with a counter never comes without a change, but is sent at fixed times all the same.
bool countUntilSureOfCounter(TCANRegData &known, const formats::CanData &data, quint64 interval)
{
    // Each byte has three counts: whole, low half and high half. The high half of byte 2 is at 3 *
    // 2 + 2 = 8.
    constexpr quint64 longestIntervalMs = 2000;
    constexpr quint16 risesToBelieve = 300;
    bool isCounting = false;
    for (std::size_t i = 0; i < data.size(); ++i) {
        const int before = known.Data[i], now = data[i];
        const bool rises[] = {hasRisen(before, now, 0xFF), hasRisen(before & 0xF, now & 0xF, 0xF),
                              hasRisen(before >> 4, now >> 4, 0xF)};
        for (std::size_t part = 0; part < std::size(rises); ++part) {
            quint16 &count = known.counted[std::size(rises) * i + part];
            // One miss or a gap of over 2 seconds starts the count again. The cap keeps it from
            // overflowing and lets a proven counter stay proven while it rises.
            count = rises[part] && interval <= longestIntervalMs
                        ? std::min<quint16>(count + 1, risesToBelieve)
                        : 0;
            isCounting |= count == risesToBelieve;
        }
    }
    return isCounting;
}

} // namespace

// The caller holds LockIt. An expected identifier counts as steady at once: with 100 ms at tick
// 5000 its last update is set to 4900, so store finds an interval of exactly 100.
TCANRegData FrameTable::firstOf(quint32 identifier, quint64 tick)
{
    const auto expected = m_expected.extract(identifier);
    if (expected.empty())
        return {.ID = identifier, .LastUpdate = tick};
    const quint64 interval = expected.mapped().interval;
    return {.ID = identifier,
            .LastUpdate = tick - interval,
            .Rate = qint32(interval),
            .regular = TCANRegData::regularFrames,
            .repeatedAfter = interval};
}

void FrameTable::store(const CanMessage &frame, quint64 tick)
{
    const std::scoped_lock lock(LockIt);
    // The index is the place that push_back fills next, so both must happen under the same lock.
    const auto [entry, isNew] = m_indexes.try_emplace(frame.identifier, CANData.size());
    if (isNew)
        CANData.push_back(firstOf(frame.identifier, tick));
    TCANRegData &known = CANData[entry->second];
    // A new identifier is stored once even if the filter lacks it. Later refusals leave its data
    // and time untouched.
    known.Filtered = !isNew && HasTest && !Filter.empty() && !Filter.contains(frame.identifier);
    if (known.Filtered)
        return;

    const quint64 interval = tick - std::exchange(known.LastUpdate, tick);
    // Compares with the previous Rate, so it has to come before the line that replaces it.
    known.regular = keepsRhythm(interval, known.Rate) ? known.regular + 1 : 0;
    known.Rate = interval <= std::numeric_limits<quint16>::max() ? qint32(interval) : 0;
    // The counter check comes first so that it sees every accepted repeat; after the comparison,
    // an unchanged frame would skip it and not reset the counts. Both need the old Data, which is
    // replaced below.
    if (!isNew && (countUntilSureOfCounter(known, frame.data, interval) || frame.data == known.Data))
        known.repeatedAfter = interval;
    known.DL = frame.length;
    known.Data = frame.data;
}

std::optional<formats::CanData> FrameTable::dataOf(quint32 identifier) const
{
    const std::scoped_lock lock(LockIt);
    const auto entry = m_indexes.find(identifier);
    return entry == m_indexes.end() ? std::nullopt : std::optional(CANData[entry->second].Data);
}

bool FrameTable::hasCeased(quint32 identifier, std::chrono::milliseconds silence, quint64 now) const
{
    const std::scoped_lock lock(LockIt);
    // An expected signal gets two intervals: with 1000 ms and a silence of 5000 it has ceased
    // after more than 7000 ms.
    if (const auto expected = m_expected.find(identifier); expected != m_expected.end())
        return now > expected->second.since + 2 * expected->second.interval + quint64(silence.count());
    const auto entry = m_indexes.find(identifier);
    // Neither heard nor expected, so there is nothing that could have ceased.
    if (entry == m_indexes.end())
        return false;
    const TCANRegData &known = CANData[entry->second];
    return isSteady(known) && now > known.LastUpdate + *known.repeatedAfter + quint64(silence.count());
}

std::optional<quint64> FrameTable::steadyInterval(quint32 identifier) const
{
    const std::scoped_lock lock(LockIt);
    if (const auto expected = m_expected.find(identifier); expected != m_expected.end())
        return expected->second.interval;
    const auto entry = m_indexes.find(identifier);
    return entry != m_indexes.end() && isSteady(CANData[entry->second]) ? CANData[entry->second].repeatedAfter
                                                                        : std::nullopt;
}

void FrameTable::expect(quint32 identifier, quint64 interval, quint64 now)
{
    const std::scoped_lock lock(LockIt);
    // A signal already heard is judged by its own frames, and an earlier expectation keeps its
    // start time.
    if (!m_indexes.contains(identifier))
        m_expected.try_emplace(identifier, interval, now);
}

std::vector<TCANRegData> FrameTable::frames() const
{
    const std::scoped_lock lock(LockIt);
    return CANData;
}

void FrameTable::setFilter(const std::vector<quint32> &identifiers)
{
    const std::scoped_lock lock(LockIt);
    Filter = {identifiers.begin(), identifiers.end()};
}

void FrameTable::setHasTest(bool hasTest)
{
    const std::scoped_lock lock(LockIt);
    HasTest = hasTest;
}

void FrameTable::forget(bool keepsFiltersIdentifiers)
{
    const std::scoped_lock lock(LockIt);
    std::erase_if(CANData, [&](const TCANRegData &frame) {
        return !keepsFiltersIdentifiers || !Filter.contains(frame.ID);
    });
    std::erase_if(m_expected, [&](const auto &expected) {
        return !keepsFiltersIdentifiers || !Filter.contains(expected.first);
    });
    // Erasing moves the remaining frames, so the old places are no longer valid.
    m_indexes.clear();
    for (std::size_t index = 0; index < CANData.size(); ++index)
        m_indexes[CANData[index].ID] = index;
}

void FrameTable::forgetUntilHeard(quint64 now)
{
    const std::scoped_lock lock(LockIt);
    for (const TCANRegData &frame : std::exchange(CANData, {})) {
        // The wait starts at now instead of the last frame, so the sleeping time isn't held
        // against the signal.
        if (isSteady(frame))
            m_expected.try_emplace(frame.ID, *frame.repeatedAfter, now);
    }
    m_indexes.clear();
}

} // namespace engine::devices
