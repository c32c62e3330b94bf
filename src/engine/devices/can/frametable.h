#pragma once

#include "engine/devices/can/frametext.h"
#include "formats/canprofile.h"

#include <mutex>
#include <unordered_map>
#include <unordered_set>

namespace engine::devices {

struct TCANRegData {
    static constexpr quint64 overdueMs = 3000;
    static constexpr int regularFrames = 10;

    quint32 ID = 0;
    quint8 DL = 0;
    quint64 LastUpdate = 0; // a tick
    qint32 Rate = 0;        // ms between the last two frames; 0 when there is no telling
    int regular = 0;        // frames in a row that kept its rhythm
    bool Filtered = false;  // the last frame was refused
    formats::CanData Data{};
    std::optional<quint64> repeatedAfter; // ms, when it last came without a change, but for a counter
    std::array<quint16, 3 * sizeof(formats::CanData)>
        counted{}; // how often each byte and half of one rose by 1

    bool IsActive(quint64 now) const { return now <= LastUpdate + quint64(Rate) + overdueMs; }
};

// The last frame of each identifier on one bus. The receive thread writes it and the UI thread reads.
class FrameTable
{
public:
    void store(const CanMessage &frame, quint64 tick);
    std::optional<formats::CanData> dataOf(quint32 identifier) const; // nothing when it was never heard
    // Whether one that came regularly has stayed away for so long. One that is only sent when its value
    // changes may, and each counts as such until it has come without a change.
    bool hasCeased(quint32 identifier, std::chrono::milliseconds silence, quint64 now) const;
    // How often one comes that could cease; nothing for others.
    std::optional<quint64> steadyInterval(quint32 identifier) const;
    // The last run of the program heard it so often. It has ceased if it never comes again.
    void expect(quint32 identifier, quint64 interval, quint64 now);
    std::vector<TCANRegData> frames() const; // in the order in which they were first heard

    // While a test runs, other identifiers than these are no longer updated.
    void setFilter(const std::vector<quint32> &identifiers);
    void setHasTest(bool hasTest);
    void forget(bool keepsFiltersIdentifiers);
    // Keeps no data, but what came regularly is still to come.
    void forgetUntilHeard(quint64 now);

private:
    struct Expected {
        quint64 interval = 0, since = 0;
    };
    TCANRegData firstOf(quint32 identifier, quint64 tick);

    mutable std::mutex LockIt;
    std::vector<TCANRegData> CANData;
    std::unordered_map<quint32, std::size_t> m_indexes;
    std::unordered_map<quint32, Expected> m_expected; // and not heard yet
    std::unordered_set<quint32> Filter;
    bool HasTest = false;
};

} // namespace engine::devices
