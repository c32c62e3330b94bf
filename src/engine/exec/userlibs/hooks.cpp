#include "engine/exec/userlibs/hooks.h"

#include "engine/base/events/guard.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/timing/profiling.h"
#include "engine/exec/expressions/smbwritequeue.h"
#include "engine/exec/supervision/procdata.h"
#include "engine/exec/userlibs/librarycall.h"
#include "engine/exec/userlibs/services.h"
#include "engine/exec/userlibs/steplibrary.h"
#include "engine/link/readings/channelreadings.h"
#include "engine/link/readings/userdllinfo.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "records/procedures/userdll.h"
#include "records/readings.h"

namespace engine::exec {
namespace {

using base::shared;
using Library = std::shared_ptr<TUserDllEntry>; // a call holds its library, whatever a nested poll does

enum Slot { TestStartSlot = 66, StepStartSlot, StepEndSlot, TestEndSlot, SuspendSlot, ResumeSlot };
enum Event { LoadFailed = 460, StepStartFailed, SuspendFailed, ResumeFailed, StepEndFailed, UnloadFailed };

constexpr int noListing = -1;

constinit UnitOf<std::map<int, Library>> DLLlist;

// None while its load has come to nothing: it would drive the cell by what it had not yet set up.
Library libraryOf(int channel)
{
    const auto found = DLLlist->find(channel);
    return found == DLLlist->end() || found->second->wasLeftAtLoad ? nullptr : found->second;
}

quint8 stepOf(int channel)
{
    return shared().status[channel].Step;
}

// The records of one call of a plain or RevA entry.
class Arguments
{
public:
    explicit Arguments(int channel) : m_channel(channel) {}

    auto readings()
    {
        link::GetExpressionVariable(m_channel, shared().status[m_channel], m_readings, {true, true, true},
                                    &m_scales);
        return std::tuple(asPublic<TUserDllChannelLimits>(m_scales),
                          asPublic<TUserDllChannelData>(m_readings));
    }

    auto plainInfo(int listedStep)
    {
        link::FillUserDllTestInfo(m_channel, listedStep, m_info);
        head = &m_info.Head;
        return std::tuple(asPublic<TUserDllTestInfo>(m_info));
    }

    auto revAInfo(int listedStep)
    {
        link::FillUserDllChannelInfo(m_channel, listedStep, m_infoRevA);
        head = &m_infoRevA.Head;
        return std::tuple(asPublic<TUserDllTestInfoRevA>(m_infoRevA));
    }

    const records::UserDllHead *head = nullptr; // of the information that was handed over

private:
    int m_channel;
    records::ChannelReadings m_readings{};
    records::ChannelScales m_scales{};
    records::UserDllTestInfo m_info{};
    records::UserDllChannelInfo m_infoRevA{};
};

// Calls the best revision that the library has. Each maker gives the arguments between the flags and the
// services. 0 when there is none.
template<typename Entry, typename Plain, typename RevA, typename RevB>
LibraryAnswer callBest(TUserDllEntry &library, Entry TUserDllEntry::*event, int channel, CallKind kind,
                       qint32 flags, Plain plain, RevA revA, RevB revB)
{
    const Entry &entry = library.*event;
    const auto call = [&](auto *function, int served, auto own, auto... services) {
        const auto all = std::tuple_cat(std::tuple(channel, flags), own, std::tuple(services...));
        return callLibrary(library.module, served, kind, kind == CallKind::Load ? loadPatience : callPatience,
                           [&] { return std::apply(function, all); });
    };
    if (entry.revB)
        return call(entry.revB, channel, revB, &userDllCallbacks());
    if (entry.revA)
        return call(entry.revA, channel, revA(), &ReportUserMessage, &DllQueueSmbWrite);
    if (entry.plain)
        return call(entry.plain, noChannel, plain());
    return 0;
}

// For the events whose older entries get readings and test information behind `lead`.
template<typename Entry, typename Lead, typename RevB>
LibraryAnswer callWithInfo(TUserDllEntry &library, Entry TUserDllEntry::*event, int channel, CallKind kind,
                           Arguments &arguments, int listedStep, Lead lead, RevB revB)
{
    return callBest(
        library, event, channel, kind, 0,
        [&] { return std::tuple_cat(lead, arguments.readings(), arguments.plainInfo(listedStep)); },
        [&] { return std::tuple_cat(lead, arguments.readings(), arguments.revAInfo(listedStep)); }, revB);
}

// `call` gets the arguments to fill and returns what callBest does.
template<typename Call>
void notify(int channel, Slot slot, Event failure, Call call)
{
    base::guarded(userLibraryPlace, [&] {
        const base::ProfileBracket profile(slot);
        Arguments arguments(channel);
        if (!call(arguments))
            reportLibraryEvent(channel, failure);
    });
}

// Ends the quiet time after a reset once it is over.
bool isQuietAfterReset(int channel)
{
    TDLLStepExitInfo &exit = procData(channel).DLLStepExitInfo;
    exit.TestResetFlag = exit.TestResetFlag && base::PerfCounterMs() - exit.MilliSecCount < quietAfterResetMs;
    return exit.TestResetFlag;
}

qint32 callOnLoad(int channel, TUserDllEntry &library)
{
    constexpr qint32 refused = 1;
    Arguments arguments(channel);
    const auto result = callWithInfo(library, &TUserDllEntry::OnLoad, channel, CallKind::Load, arguments,
                                     noListing, std::tuple(), std::tuple());
    if (!result || !library.OnLoad.exists())
        reportLibraryEvent(channel, LoadFailed);
    if (arguments.head) {
        TSetPoints &setPoints = procData(channel).SetPoints;
        setPoints.DLLversion = quint32(arguments.head->LibraryVersion);
        setPoints.DLLversionString = platform::trimmedText(arguments.head->Description);
        setPoints.DLLName = platform::fileNameOf(library.source);
    }
    library.wasLeftAtLoad = !result && result.error() == platform::CallEnd::Left;
    return result.value_or(library.wasLeftAtLoad ? refused : 0);
}

void unload(int channel)
{
    const auto leaving = DLLlist->extract(channel);
    notify(channel, TestEndSlot, UnloadFailed, [&](Arguments &) {
        const auto none = [] { return std::tuple(); };
        return callBest(*leaving.mapped(), &TUserDllEntry::OnUnLoad, channel, CallKind::Unload, 0, none, none,
                        none());
    });
}

// Or else one that has failed goes on, with what it has counted and opened.
bool isToBeLoadedAnew(int channel)
{
    const auto found = DLLlist->find(channel);
    return found != DLLlist->end()
           && (found->second->wasLeftAtLoad
               || (found->second->module.hasFailed() && hasBeenReplaced(*found->second)));
}

} // namespace

Unit &stepLibrariesUnit()
{
    return DLLlist;
}

void InitDLL()
{
    DLLlist->clear();
    initSmbWriteQueues();
}

bool hasUserLibrary(int channel)
{
    return DLLlist->contains(channel);
}

int TestStartEvent(int channel, int, qint64, int)
{
    return base::guarded(userLibraryPlace, libraryNotLoaded, [&] {
        const base::ProfileBracket profile(TestStartSlot);
        DLLlist->erase(channel);
        THandleProcData &data = procData(channel);
        data.ResumeEventInfo.ResumeEvent = data.ResumeEventInfo.StepStartEvent = false;
        data.DLLStepExitInfo.ExitFlag = data.DLLStepExitInfo.TestResetFlag = false;

        const auto library = loadStepLibrary(channel);
        if (!library)
            return library.error();
        (*DLLlist)[channel] = *library;
        return callOnLoad(channel, **library);
    });
}

void StepStartEvent(int channel, int step, qint64, int)
{
    const Library library = libraryOf(channel);
    if (!library || isQuietAfterReset(channel))
        return;
    notify(channel, StepStartSlot, StepStartFailed, [&](Arguments &arguments) {
        const std::tuple lead{quint8(step)};
        return callWithInfo(*library, &TUserDllEntry::OnStepStart, channel, CallKind::StepStart, arguments,
                            step, lead, lead);
    });
}

void TestSuspendEvent(int channel, int, qint64, int)
{
    constexpr int firstEndedMode = 30;
    const Library library = libraryOf(channel);
    if (!library || !isLibraryStep(procData(channel))
        || (shared().status[channel].RF1 & records::modeCodeMask) >= firstEndedMode)
        return;
    notify(channel, SuspendSlot, SuspendFailed, [&](Arguments &arguments) {
        return callWithInfo(*library, &TUserDllEntry::OnSuspend, channel, CallKind::Suspend, arguments,
                            noListing, std::tuple(), std::tuple(stepOf(channel)));
    });
}

void TestResumeEvent(int channel, int step, qint64 testTime, int)
{
    constexpr int loadedAtResume = 3;
    if (isToBeLoadedAnew(channel))
        unload(channel);
    if (!hasUserLibrary(channel))
        TestStartEvent(channel, step, testTime, loadedAtResume);
    THandleProcData &data = procData(channel);
    data.DLLStepExitInfo.TestResetFlag = false;
    const Library library = libraryOf(channel);
    if (!library || !isLibraryStep(data))
        return;
    data.ResumeEventInfo = {{quint8(step), testTime, base::PerfCounterMs()}, true, false};
    notify(channel, ResumeSlot, ResumeFailed, [&](Arguments &arguments) {
        return callWithInfo(*library, &TUserDllEntry::OnResume, channel, CallKind::Resume, arguments,
                            noListing, std::tuple(), std::tuple(stepOf(channel)));
    });
}

void StepEndEvent(int channel, int step, qint64, int)
{
    const Library library = libraryOf(channel);
    if (!library || isQuietAfterReset(channel))
        return;
    procData(channel).DLLStepExitInfo.ExitFlag = false;
    notify(channel, StepEndSlot, StepEndFailed, [&](Arguments &arguments) {
        const std::tuple lead{quint8(step)};
        const auto older = [&] { return std::tuple_cat(lead, arguments.readings()); };
        return callBest(*library, &TUserDllEntry::OnStepEnd, channel, CallKind::StepEnd, 0, older, older,
                        lead);
    });
}

void TestEndEvent(int channel)
{
    if (!hasUserLibrary(channel) || shared().status[channel].RF1 != 0)
        return;
    procData(channel).DLLStepExitInfo.TestResetFlag = false;
    unload(channel);
}

tl::expected<LibrarySetpoints, SetpointFailure> callGetSetpoint(int channel, qint32 flags)
{
    const Library library = libraryOf(channel);
    if (!library || !library->GetSetpoint.exists())
        return tl::unexpected(SetpointFailure::NoEntry);

    LibrarySetpoints answer{.DumpData = library->DumpData};
    Arguments arguments(channel);
    auto *const setpoints = asPublic<::TUserSetpoints>(answer.setpoints);
    const auto older = [&] { return std::tuple_cat(arguments.readings(), std::tuple(setpoints)); };
    const auto result = callBest(*library, &TUserDllEntry::GetSetpoint, channel, CallKind::Setpoint, flags,
                                 older, older, std::tuple(stepOf(channel), setpoints));
    if (!result)
        return tl::unexpected(SetpointFailure::Crashed);
    answer.Flag = quint32(*result);
    return answer;
}

} // namespace engine::exec
