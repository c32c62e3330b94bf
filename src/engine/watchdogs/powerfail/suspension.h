#pragma once

#include "engine/link/commands/shellstatus.h"

#include <map>
#include <set>

namespace engine::watchdogs {

// By the latest status of the boards that sense it; one that has fallen silent since still counts.
bool hasPowerFailed();

// The channels that a power failure has suspended, until each is running again or has to stay as it is.
class Suspension
{
public:
    // Every running channel: those that charge first, and across the boards before along them.
    // Whether there was any.
    bool suspendRunning(bool markForResume);
    void forget() { m_marked.clear(); }

    void beginResume();
    // Resumes a few of the channels whose boards are back. Whether some are still to come.
    bool resumeSome();
    bool hasResumedAll() const { return !m_leftBehind; }

private:
    bool isReady(int channel);

    std::set<int> m_marked;
    std::map<int, link::ContactWait> m_contacts; // by board
    quint64 m_giveUpAtMs = 0;
    bool m_leftBehind = false;
};

} // namespace engine::watchdogs
