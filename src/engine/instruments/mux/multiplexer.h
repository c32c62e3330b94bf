#pragma once

#include "engine/instruments/network/network.h"
#include "engine/instruments/scheduler/settings.h"

namespace engine::instruments {

int channelsPerController(TMuxType type);

// The multiplexer controllers of one unit. It is used on the UI thread; the switching is done in order on the
// thread of askNetwork(). On a tester with one unit it finds and stores a first address that isn't known.
class Multiplexer
{
public:
    Multiplexer(FraSettings &settings, int FRANum, TMuxType type);

    // True when this channel is connected and no other one can be.
    std::shared_future<bool> SetMux(int MuxChan);
    // True when every controller has answered.
    std::shared_future<bool> ResetMux();
    bool isBusy() const { return m_last.valid() && !isReady(m_last); }

private:
    std::shared_future<bool> switchTo(std::optional<int> MuxChan);

    TFRASettings &m_unit;
    TMuxType m_type;
    bool m_isOnlyUnit;
    std::shared_ptr<std::function<void(int)>> m_storeFirstAddress; // jobs hold it weakly
    std::shared_future<bool> m_last;
};

} // namespace engine::instruments
