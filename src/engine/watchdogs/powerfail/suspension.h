#pragma once

#include "engine/link/commands/shellstatus.h"
#include "engine/link/firmware/setuptime.h"

#include <map>
#include <set>

namespace engine::watchdogs {

// Goes by the latest status of the boards that sense the mains; one that has fallen silent since still
// counts.
bool hasPowerFailed();

// Before anything is written: the disk may have lost its power, too.
void stopCellsAhead();

// The tests that a power failure has suspended or met while they waited, until each is running again or has
// to stay as it is.
class Suspension
{
public:
    // Suspends every running channel: those that charge first, and across the boards before along them. If
    // they are not to be resumed, also those that would go on when their boards are back. Returns whether
    // there was any.
    bool suspendRunning(bool markForResume);
    void suspendTest(int channel, bool markForResume);
    // The tests that have just lost another board that they need, before the failure was noticed.
    void takeOverStopped();
    // While the tests run on for a while, their boards may be reset.
    void markRunning();
    // Whoever stood before its board's reset, as for a lost sensor, may not tell of that any more. To be
    // called now and then.
    void leaveResetToOperator();
    bool willResume(int channel) const;
    void forget() { m_marked.clear(); }

    // Leaves out the tests that have simply run on.
    void beginResume();
    // Resumes the next channel whose board is back, since it takes a while, and others run. Whether some are
    // still to come.
    bool resumeNext();

    struct Outcome {
        bool hasSuspended = false, hasResumed = false;
        std::set<int> leftBehind; // could not be resumed, or their boards have not come back in time
    };
    Outcome takeOutcome() { return std::exchange(m_outcome, {}); }

private:
    enum class Next { Wait, Resume, Nothing };

    void mark(int channel);
    bool suspend(int channel, bool markForResume); // returns whether that is to be logged
    bool mustStay(int channel) const;
    bool isReady(int channel);
    Next prepareResume(int channel);

    std::set<int> m_marked;
    std::set<int> m_takenOver;      // see takeOverStopped
    std::set<int> m_leftToOperator; // see leaveResetToOperator
    std::optional<int> m_resuming;
    std::map<int, link::ContactWait> m_contacts; // by board
    link::Patience m_patience{0};
    Outcome m_outcome;
};

} // namespace engine::watchdogs
