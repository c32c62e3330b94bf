#include "engine/devices/refresh/refresh.h"

#include "engine/api/devices.h"
#include "engine/api/start.h"
#include "engine/base/events/guard.h"
#include "engine/base/recording/datafiles.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/timing/clocks.h"
#include "engine/devices/refresh/linkedbattery.h"
#include "engine/devices/refresh/window.h"
#include "engine/devices/smb4/link/linkstate.h"
#include "engine/devices/smb4/smb4link.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/polling/polling.h"
#include "engine/link/supervision/lostboards.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/channel/resume.h"
#include "engine/watchdogs/events.h"
#include "platform/files/files.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "records/system.h"
#include "widgets/windows/windowslot.h"

#include <QTimer>

namespace engine::devices::refresh {
namespace {

using base::PerfCounterMs;
using base::shared;
using platform::isOneOf;
using records::ChannelState;
using enum records::ChannelState;

constexpr int passMs = 1000;
constexpr int refreshPlace = 1224;
constexpr int refreshFailedEvent = 544;
constexpr int passesAfterSuspension = 3;
constexpr auto StartedAfterHold = ChannelState(21); // until the board's next status

void TimerTimer();

struct Refreshes {
    Refreshes()
    {
        timer.callOnTimeout([this] { guard.run(TimerTimer); });
    }

    base::Array<TRefresh> channels; // empty without SMB4 boards
    QTimer timer;
    watchdogs::TickGuard guard{refreshPlace};
    widgets::WindowSlot window;
};

constinit UnitOf<Refreshes> state;

bool isLogging()
{
    return base::ReadDebugIniBool(u"General", u"smbrefreshlogging", false);
}

bool load(int channel, const QString &path)
{
    if (!state->channels.has(channel) || !platform::fileExists(path))
        return false;
    FlushCloseDataFile(qint16(channel), base::closeDataFile);
    return base::guarded(refreshPlace, false,
                         [&] { return readSettings(path, state->channels[channel].sequence.Settings); });
}

void SaveSettingsToFile(int channel)
{
    const QString path = base::findActiveDataFile(channel);
    if (path.isEmpty())
        return;
    FlushCloseDataFile(qint16(channel), base::closeDataFile);
    base::guarded(refreshPlace,
                  [&] { return writeSettings(path, state->channels[channel].sequence.Settings); });
}

void StartRefresh(int channel)
{
    TRefresh &refresh = state->channels[channel];
    const qint64 now = PerfCounterMs();
    refresh.Active = true;
    refresh.EndTime_ms =
        now + platform::roundTo<quint32>(refresh.sequence.Settings.StepTime * 1000.0).value_or(0);
    refresh.SuspendCount = 0;
    LinkedBattery battery(channel, isLogging());
    refresh.sequence.start(battery, now);
}

// Returns whether the channel's battery is to be woken up before the channel goes on.
bool prepareRefresh(int channel, TRefresh &refresh)
{
    const ChannelState stat = shared().positions[channel].Stat;
    refresh.Restart = stat == Starting;
    if (isOneOf(stat, Suspended, Problem, PowerFail, NoController, ShutDown))
        return start::allowsResume(channel) && start::CanResumeChannel(channel, false);
    return isOneOf(stat, Starting, EDA);
}

// A start that gets no answer is tried again in the next pass.
void releaseWhenDue(int channel, const TRefresh &refresh)
{
    if (link::mustStand(channel))
        return base::publishState(channel, Suspended);
    if (refresh.sequence.State < RefreshSequence::InitDone || PerfCounterMs() < refresh.EndTime_ms
        || base::arrays().startsAreHeld || link::isPolling() || !link::isThere(link::boardNumberOf(channel))
        || !link::FindOtherActiveChannel(channel))
        return;
    if (!refresh.Restart)
        ResumePosDLL(channel, 0);
    else if (link::startChannel(channel))
        base::publishState(channel, StartedAfterHold, base::Stored::Later);
}

void followChannel(int channel, TRefresh &refresh)
{
    const records::VBPositionData &position = shared().positions[channel];
    if (isOneOf(position.Stat, Suspended, ShutDown)) {
        if (refresh.SuspendCount++ > passesAfterSuspension
            && records::StartFlag(position.SMRFlag) != records::StartFlag::Call)
            refresh.Active = false;
    } else if (position.Stat == Completed) {
        refresh.Active = position.SubLvl != 0;
    } else if (position.Stat == SMBRefresh) {
        releaseWhenDue(channel, refresh);
    } else if (!isOneOf(position.Stat, Active, Problem, Start, PowerFail, NoController, Starting, Waiting,
                        EDA, StartedAfterHold)) {
        StopTest(channel);
    }
}

void stopChannel(int channel)
{
    const records::VBPositionData &position = shared().positions[channel];
    watchdogs::reportForChannel(channel, {.SysEventType = base::EventType::Normal,
                                          .SysEventID = refreshFailedEvent,
                                          .P1 = position.SMBbrd - 1,
                                          .P2 = position.SMBpos});
    link::stopForSafety(channel, link::SmbRefreshFailed);
    if (position.Stat == SMBRefresh)
        base::publishState(channel, Suspended); // and with its next status a problem
}

void ProcessChan(int channel, bool logs)
{
    TRefresh &refresh = state->channels[channel];
    LinkedBattery battery(channel, logs);
    battery.log(QString(": ProcessChan Called. Refresh State  = %1").arg(refresh.sequence.State));
    followChannel(channel, refresh);
    if (!refresh.Active || !refresh.sequence.step(battery, PerfCounterMs()))
        return;
    const ChannelState stat = shared().positions[channel].Stat;
    if (isOneOf(stat, Active, SMBRefresh))
        stopChannel(channel);
    else if (isOneOf(stat, NoController, PowerFail, EDA, Waiting, Starting,
                     StartedAfterHold)) // stopped once it shows Active
        refresh.sequence.State = RefreshSequence::Failed;
}

// A hold from before a restart of the program would never end, so that channel is handed to the operator.
void keepHeldChannelActive(int channel)
{
    TRefresh &refresh = state->channels[channel];
    if (shared().positions[channel].Stat != SMBRefresh)
        return;
    if (refresh.sequence.State == RefreshSequence::NeverStarted)
        base::publishState(channel, Suspended);
    else
        refresh.Active = true;
}

// The refresh of a test that runs on from before a restart of the program begins anew, once its module is
// heard and could take the first write.
void takeUpRefresh(int channel)
{
    const TRefresh &refresh = state->channels[channel];
    if (refresh.Active || refresh.sequence.State != RefreshSequence::NeverStarted
        || !refresh.sequence.Settings.Active || shared().positions[channel].Stat != Active)
        return;
    const std::optional<smb4::Place> place = smb4::placeOfChannel(channel);
    const smb4::TSMB4PosStatus *module = place ? smb4::positionStatus(*place) : nullptr;
    if (module && module->times().LastRx_us != 0 && !smb4::serverBoard(place->board)->hasWaitingCommands())
        StartRefresh(channel);
}

void TimerTimer()
{
    std::optional<bool> logs;
    bool anyIsActive = false;
    for (int channel = 0; channel < state->channels.count(); ++channel) {
        keepHeldChannelActive(channel);
        takeUpRefresh(channel);
        if (!state->channels[channel].Active)
            continue;
        if (!logs)
            logs = isLogging();
        ProcessChan(channel, *logs);
        anyIsActive |= state->channels[channel].Active;
    }
    if (anyIsActive && !state->window.isVisible())
        state->window.open([] { return new TSMBRefreshForm; }, Qt::NonModal);
    if (auto *window = state->window.window<TSMBRefreshForm>())
        window->UpdateGrid();
}

} // namespace

Unit &unit()
{
    return state;
}

void Initialize()
{
    state->timer.stop();
    state->channels = base::Array<TRefresh>(base::settings().SMB4_Boards > 0 ? base::channelCount() : 0);
    if (state->channels.count() == 0)
        return;
    const std::vector<bool> hasFile = base::channelsWithActiveData();
    for (int channel = 0; channel < state->channels.count(); ++channel) {
        if (hasFile[channel])
            LoadSettingsFromFile(channel);
    }
    state->timer.start(passMs);
}

void LoadSettingsFromFile(int channel)
{
    if (state->channels.has(channel))
        load(channel, base::findActiveDataFile(channel));
}

extern "C" qint16 LoadSettingsFromVB(qint16 channel, const char *const *FileName)
{
    return records::wordBool(base::guarded(refreshPlace, false, [&] {
        return load(channel, platform::fromAnsi(&base::required(base::required(FileName))));
    }));
}

void StepStart(int channel, const neighbours::SmbRefreshRequest &request)
{
    if (!state->channels.has(channel))
        return;
    state->channels[channel].sequence.Settings = settingsOf(request);
    SaveSettingsToFile(channel);
    if (request.Activate)
        StartRefresh(channel);
    else
        state->channels[channel].Active = false;
}

void StopTest(int channel)
{
    if (!state->channels.has(channel))
        return;
    state->channels[channel].sequence.Settings.Active = 0;
    state->channels[channel].Active = false;
}

bool wakesBattery(int channel)
{
    return state->channels.has(channel) && state->channels[channel].sequence.Settings.Active;
}

bool DelayResume(int channel)
{
    if (!wakesBattery(channel))
        return false;
    TRefresh &refresh = state->channels[channel];
    const records::VBPositionData &position = shared().positions[channel];
    if (position.Stat == SMBRefresh) {
        if (PerfCounterMs() >= refresh.EndTime_ms)
            base::publishState(channel, Suspended, base::Stored::Later);
    } else if (prepareRefresh(channel, refresh)) {
        StartRefresh(channel);
        base::publishState(channel, SMBRefresh, base::Stored::Later);
    }
    return position.Stat == SMBRefresh;
}

QByteArray CreateInDataFileHeader(int channel)
{
    if (state->channels.count() == 0)
        return {};
    return platform::bytesOf(channel < 0 ? TRefreshSettings{} : state->channels[channel].sequence.Settings)
        .toByteArray();
}

std::vector<int> refreshedChannels()
{
    std::vector<int> channels;
    for (int channel = 0; channel < state->channels.count(); ++channel) {
        if (refreshOf(channel).Active && refreshOf(channel).sequence.Settings.Active)
            channels.push_back(channel);
    }
    return channels;
}

const TRefresh &refreshOf(int channel)
{
    return state->channels[channel];
}

void refreshScanList(int channel)
{
    if (const std::optional<smb4::Place> place = smb4::placeOfChannel(channel)) {
        smb4::SendScanList(place->board, place->position, smb4::setupOf(*place).moduleList());
        smb4::StartScanning(place->board, place->position);
    }
}

void restartRefresh(int channel)
{
    if (shared().positions[channel].Stat == Problem)
        ResumePosDLL(channel, 0);
    else
        StartRefresh(channel);
}

} // namespace engine::devices::refresh
