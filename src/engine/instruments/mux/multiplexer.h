#pragma once

#include "engine/base/timing/sequence.h"
#include "engine/instruments/network/network.h"
#include "engine/instruments/scheduler/settings.h"

namespace engine::instruments {

int channelsPerController(TMuxType type);

// Only controllers of 32 channels tell the last two apart.
enum class MuxFault { None, Unconfirmed, NoResponse, Offline };

// The multiplexer controllers of one unit. It is used on the UI thread; the switching is done in order on the
// thread of askNetwork(). On a tester with one unit it finds and stores a first address that isn't known,
// once a cell is due: at the program's start the first controller may not be up yet.
class Multiplexer
{
public:
    // `selectTimeOut` is for a controller of 32 channels that is given one.
    Multiplexer(FraSettings &settings, int FRANum, TMuxType type,
                std::chrono::milliseconds selectTimeOut = std::chrono::seconds(1));

    // True when this channel is connected and no other one can be.
    std::shared_future<bool> SetMux(int MuxChan);
    // True when every controller has answered.
    std::shared_future<bool> ResetMux();
    // The program's last run may have left this channel connected. While its controller is silent, no other
    // controller gets a cell.
    void noteConnected(int MuxChan);
    // To be called once a second. A controller that has missed it may still have a cell, and at first each
    // may have one from the program's last run.
    void repeatMissedReset();
    bool isBusy() const { return m_last.valid() && !isReady(m_last); }
    MuxFault lastFault() const { return *m_fault; } // once it is not busy

private:
    std::shared_future<bool> switchTo(std::optional<int> MuxChan, bool onlyMissed = false);

    TFRASettings &m_unit;
    TMuxType m_type;
    std::chrono::milliseconds m_selectTimeOut;
    bool m_isOnlyUnit;
    std::shared_ptr<std::atomic<MuxFault>> m_fault =
        std::make_shared<std::atomic<MuxFault>>(MuxFault::Unconfirmed);
    std::shared_ptr<std::function<void(int)>> m_storeFirstAddress; // jobs hold it weakly
    std::shared_future<bool> m_last;
    bool m_mustBeOff;
    base::Stopwatch m_lastReset;
};

} // namespace engine::instruments
