#include "engine/start/channel/resumes.h"

#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/outputs.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/firmware/setuptime.h"
#include "engine/link/polling/storedreadings.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/supervision/otherboards.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/turns.h"
#include "engine/start/channel/resume.h"
#include "engine/start/events.h"
#include "records/position.h"

#include <QScopeGuard>

#include <map>

namespace engine::start {
namespace {

using base::shared;
using enum records::ChannelState;

struct Resume {
    records::VBchInfoType stopped;
    int wishesToStand;
    bool isLoaded = false;
    std::optional<link::Patience> patience; // of a restart behind a reset, with the test's other boards
};

constinit UnitOf<std::map<int, Resume>> resumes;

class Reload : public ChannelLoad
{
public:
    explicit Reload(int channel) : m_work(reloadStopped(channel)) {}

    bool advance() override
    {
        return base::guarded(Place::ResumePosDLL, false, [&] { return m_work.advance(); });
    }
    bool conclude() override { return m_work.result().has_value(); }

private:
    link::BoardWork m_work;
};

// A board that was silent comes back with its tests shown as free, until it tells of them.
bool isBackInReach(int channel)
{
    return base::stateOf(channel) == Available && shared().positions[channel].HdrPtr != 0
           && link::mustStand(channel);
}

bool isCalledOff(int channel, const Resume &resume)
{
    return link::standstillWishes(channel) != resume.wishesToStand
           || !(isInterrupted(base::stateOf(channel)) || isBackInReach(channel));
}

// Whether its board has yet to get its tests back, or to tell of them or what it has stored.
bool awaitsBoard(int channel, const Resume &resume)
{
    const int board = link::boardNumberOf(channel);
    return link::hasYetToTakeTests(board) || isBackInReach(channel)
           || (!resume.isLoaded && link::isCatchingUp(board));
}

// Not by the program itself, behind a reset.
bool isBeingResumed(int channel)
{
    return isResumeDue(channel) && !resumes->at(channel).patience;
}

void noteResume(int channel)
{
    (*resumes)[channel] = {shared().status[channel], link::standstillWishes(channel)};
}

void noteLoad(int channel, bool isLoaded)
{
    if (isLoaded)
        resumes->at(channel).isLoaded = true;
    else
        resumes->erase(channel);
}

void startLoaded(const std::vector<int> &channels)
{
    constexpr quint64 longestMs = 300;
    const quint64 begin = base::GetTickCount64ms();
    for (const int channel : channels) {
        if (base::GetTickCount64ms() - begin >= longestMs)
            return;
        if (link::isAnotherConnecting(channel))
            continue;
        const auto next = resumes->extract(channel);
        // A stop may have come with the polls for the channel before it.
        if (next && !isCalledOff(channel, next.mapped()))
            base::guarded(Place::ResumePosDLL, [&] {
                if (!next.mapped().patience)
                    goOn(channel, next.mapped().stopped);
                else if (!neighbours::devices().DelayResume(channel)) // or its battery is woken up first
                    restartAfterReset(channel);
            });
    }
}

} // namespace

Unit &resumesUnit()
{
    return resumes;
}

void resumeWithOthers(int channel)
{
    if (!isBeingResumed(channel)) // or else whoever is impatient would have it loaded again and again
        noteResume(channel);
    *shared().startPending = records::wordTrue;
}

void restartWithOtherBoards(int channel)
{
    base::publishState(channel, Problem); // as its board will tell
    noteResume(channel);
    Resume &resume = resumes->at(channel);
    resume.isLoaded = true;
    resume.patience.emplace(link::otherBoardsMs);
    *shared().startPending = records::wordTrue;
}

bool reloadAtOnce(int channel)
{
    noteResume(channel);
    const auto atEnd = qScopeGuard([=] { resumes->erase(channel); });
    return reloadStopped(channel).finish() && isResumeDue(channel);
}

bool isInterrupted(records::ChannelState state)
{
    return link::isOneOf(state, Suspended, Problem, PowerFail, NoController, ShutDown);
}

bool isResumeDue(int channel)
{
    const auto resume = resumes->find(channel);
    return resume != resumes->end() && !isCalledOff(channel, resume->second);
}

bool isAnyResumeDue()
{
    return !resumes->empty();
}

bool canAnyResumeGoOn()
{
    return std::ranges::any_of(*resumes,
                               [](const auto &each) { return !awaitsBoard(each.first, each.second); });
}

bool resumeNextChannels()
{
    std::erase_if(*resumes, [](const auto &each) { return isCalledOff(each.first, each.second); });
    std::vector<int> waiting, loaded, givenUp;
    for (auto &[channel, resume] : *resumes) {
        if (awaitsBoard(channel, resume)) {
            link::tellIfCatchingUp(link::boardNumberOf(channel));
            continue;
        }
        if (!resume.patience || !link::awaitOtherBoards(channel))
            (resume.isLoaded ? loaded : waiting).push_back(channel);
        else if (resume.patience->isOver())
            givenUp.push_back(channel);
    }
    for (const int channel : givenUp) { // it shows that its board was reset
        resumes->erase(channel);
        link::switchOutputsOff(channel); // a heater has stayed on for the restart
    }
    ChannelLoads loads;
    for (const int channel : nextInTurn(waiting))
        loads.emplace_back(channel, std::make_unique<Reload>(channel));
    loads.empty() ? startLoaded(loaded) : loadInTurns(loads, noteLoad, [](int) { return true; });
    return !waiting.empty() || !loaded.empty();
}

extern "C" quint8 IsBeingResumed(qint32 channel)
{
    return base::guarded(Place::ResumePosDLL, false, [&] { return isBeingResumed(channel); });
}

} // namespace engine::start
