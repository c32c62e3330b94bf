#include "engine/devices/can/frametable.h"

namespace engine::devices {
namespace {

bool keepsRhythm(quint64 interval, qint32 before)
{
    constexpr quint64 toleranceMs = 500;
    return interval <= 2 * quint64(before) + toleranceMs;
}

} // namespace

void FrameTable::store(const CanMessage &frame, quint64 tick)
{
    const std::scoped_lock lock(LockIt);
    const auto [entry, isNew] = m_indexes.try_emplace(frame.identifier, CANData.size());
    if (isNew)
        CANData.push_back({.ID = frame.identifier, .LastUpdate = tick});
    TCANRegData &known = CANData[entry->second];
    known.Filtered = !isNew && HasTest && !Filter.empty() && !Filter.contains(frame.identifier);
    if (known.Filtered)
        return;

    const quint64 interval = tick - std::exchange(known.LastUpdate, tick);
    known.regular = keepsRhythm(interval, known.Rate) ? known.regular + 1 : 0;
    known.Rate = interval <= std::numeric_limits<quint16>::max() ? qint32(interval) : 0;
    if (!isNew && frame.data == known.Data)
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
    const auto entry = m_indexes.find(identifier);
    if (entry == m_indexes.end())
        return false;
    const TCANRegData &known = CANData[entry->second];
    return known.regular >= TCANRegData::regularFrames && known.repeatedAfter
           && now > known.LastUpdate + *known.repeatedAfter + quint64(silence.count());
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
    m_indexes.clear();
    for (std::size_t index = 0; index < CANData.size(); ++index)
        m_indexes[CANData[index].ID] = index;
}

} // namespace engine::devices
