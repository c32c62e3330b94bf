#pragma once

#include "formation/core/model.h"
#include "formation/core/settings.h"
#include "formation/core/testerconfig.h"
#include "records/channelstate.h"
#include "records/forward.h"

namespace formation {

// The safety voltages as the channel reports them.
struct CellLimits {
    quint16 VSafeMax = 0, VSafeMin = 0;
    double VSafeCheckDelay = 0; // ticks of a step after which the checks are armed whatever the voltage is
};
CellLimits limitsOf(const ChannelConfig &config, const TSafetySettings &safety);

struct CellCheck {
    bool needsAction = false; // a fault that has just come up
    bool needsStoring = false;
    bool countsAgain = false;     // though its fault was cleared
    bool hasEndedByFault = false; // its step, just now

    CellCheck &operator|=(const CellCheck &other);
};
// Its state comes first.
CellCheck takeState(Cell &cell, ChannelState state, bool isBeingStopped);
CellCheck checkCell(Cell &cell, const records::chInfoType &info, const CellLimits &limits);
// Whether a check has fired that nobody has acted on, and the cell is beyond that limit at this moment.
bool awaitsAction(Cell &cell, const records::chInfoType &info, const CellLimits &limits);

// The tray's status follows from its cells. `powerFail`: the tester waits for its power to return.
class TrayTally
{
public:
    explicit TrayTally(bool powerFail) : m_powerFail(powerFail) {}

    void add(const Cell &cell);
    TrayStatus status() const;

private:
    bool all(ChannelState state) const { return m_counts[size_t(state)] == m_total; }
    bool any(ChannelState state) const { return m_counts[size_t(state)] > 0; }

    const bool m_powerFail;
    std::array<int, 256> m_counts{};
    int m_total = 0;
};

// Which input tells whether a tray is in place: a bit of the last auxiliary word of a channel.
struct SwitchInput {
    int channel = 0;
    int bit = 0;
};
std::optional<SwitchInput> switchInputOf(formats::TraySwitchType type, int StartChannel);

} // namespace formation
