#include "formation/core/supervision/supervisor.h"

#include "formation/core/files/channellists.h"
#include "formation/core/files/trayfiles.h"
#include "platform/files.h"
#include "platform/processes/instancelock.h"

namespace formation {
namespace {

using memshare::RemoteRequest;
using namespace std::chrono_literals;

constexpr auto timeBetweenPasses = 1s;
constexpr quint8 faultActionMask = 0x7F; // of GOTO_byte1, above its lowest three bits

// What happens when a cell's step has ended by a fault condition.
SafetyAction faultActionOf(const records::chInfoType &info)
{
    switch ((info.GOTO_byte1 & faultActionMask) / 8) {
    case 1:
        return SafetyAction::SuspendTray;
    case 2:
    case 3:
        return SafetyAction::SuspendSystem;
    default:
        return SafetyAction::SuspendChannel;
    }
}

bool hasFired(const Cell &cell)
{
    return cell.VSafeMaxCheckState == VoltageCheck::Fired || cell.VSafeMinCheckState == VoltageCheck::Fired;
}

void replaceCheck(Cell &cell, VoltageCheck from, VoltageCheck to)
{
    for (VoltageCheck *check : {&cell.VSafeMaxCheckState, &cell.VSafeMinCheckState}) {
        if (*check == from)
            *check = to;
    }
}

} // namespace

Supervisor::Supervisor(TesterLink tester, SupervisionPorts ports, const TShellSettings &settings,
                       std::vector<ChannelConfig> configs, SystemState state)
    : m_tester(std::move(tester)),
      m_ports(std::move(ports)),
      m_configs(std::move(configs)),
      m_state(std::move(state)),
      m_work(m_state.trays.size())
{
    // The cell contacts of running trays hang on them.
    for (int board = 1; board <= SystemState::maxBoards; ++board)
        m_state.outputs[size_t(board)] = m_tester.output(board);
    setSettings(settings);
}

void Supervisor::setSettings(const TShellSettings &settings)
{
    m_settings = settings;
    m_limits.clear();
    for (const ChannelConfig &config : m_configs)
        m_limits.push_back(limitsOf(config, settings.SafetySettings));
}

void Supervisor::setLayout(const formats::TSystemLayout &layout, std::vector<ChannelConfig> configs)
{
    // A tray may have started since the operator asked.
    if (const auto checked = checkNewLayout(m_state, layout); !checked)
        return m_ports.log(checked.error());
    SystemState changed = withLayout(m_state, layout);
    std::vector<TrayWork> work(changed.trays.size());
    for (size_t tray = 0; tray < work.size(); ++tray) {
        if (const auto before = indexOf(changed.places[tray]))
            work[tray] = std::move(m_work[*before]);
    }
    m_work = std::move(work);
    m_state = std::move(changed);
    m_configs = std::move(configs);
    setSettings(m_settings);
    UpdateStatus();
}

void Supervisor::tick(Clock::time_point now)
{
    m_now = now;
    for (size_t tray = 0; tray < m_work.size(); ++tray) {
        if (m_work[tray].contactsReady && now >= *m_work[tray].contactsReady)
            contactsAreReady(tray);
    }
    copyStopped();
    if (now < m_nextPass)
        return;
    m_nextPass = now + timeBetweenPasses;
    beat();
    UpdateStatus();
    askForUnformed();
}

void Supervisor::beat()
{
    if (m_settings.WatchdogTime <= 0)
        return;
    const bool isHanging = m_tester.beat() > m_settings.WatchdogTime;
    if (isHanging && !m_state.TvkTest32Hanging)
        m_ports.log("TvkTest32 is not responding.");
    m_state.TvkTest32Hanging = isHanging;
}

void Supervisor::UpdateStatus()
{
    const bool powerFail = platform::InstanceLock::isHeld("TPowerFailForm");
    for (size_t tray = 0; tray < m_state.trays.size(); ++tray)
        lookAt(tray, powerFail, std::nullopt);
    publish();
}

void Supervisor::lookAt(size_t index, bool powerFail, std::optional<TrayPlace> starting)
{
    Tray &tray = m_state.trays[index];
    readSwitch(tray);
    tray.MinProcStep.reset();
    TrayTally tally(powerFail);
    CellCheck found;
    for (int channel = tray.place.StartChannel; channel < tray.place.endChannel(); ++channel) {
        if (channel < 1 || channel >= std::ssize(m_state.cells))
            continue;
        Cell &looked = cell(channel);
        const records::chInfoType info = m_tester.info(channel);
        looked.state = m_tester.state(channel);
        const CellCheck check = checkCell(looked, info, m_limits[size_t(channel)]);
        found.needsAction |= check.needsAction;
        found.needsStoring |= check.needsStoring;
        tally.add(looked);
        if (m_work[index].rests && looked.state == ChannelState::Active && isLaunched(channel))
            suspendChannels({channel});
        if (starting && looked.state == ChannelState::Blocked)
            looked.CellState |= Empty;
        if (looked.state == ChannelState::Active)
            tray.MinProcStep = std::min(int(info.Step), tray.MinProcStep.value_or(int(info.Step)));
    }
    if (found.needsAction)
        SafetySuspend(index);
    else if (found.needsStoring)
        SetFormStatus(index);

    if (isBeingStopped(m_state.places[index]))
        return;
    const TrayStatus before = std::exchange(tray.GenStatus, tally.status());
    const TrayOutputs outputs = outputsOf(tray);
    BoardOutput &output = m_state.outputs.at(size_t(outputs.board()));
    sendIf(outputs.changeStatus(before, tray.GenStatus, m_settings.SafetySettings.ComplWFaults, output),
           outputs.board());
    // The last of its cells is in the last step.
    if (tray.GenStatus == TrayStatus::Active && tray.MinProcStep
        && *tray.MinProcStep + 1 == tray.run.ProcSteps)
        sendIf(outputs.nearlyComplete(output), outputs.board());
}

void Supervisor::readSwitch(Tray &tray) const
{
    using enum formats::TraySwitchType;
    if (m_state.layout.TraySwitch == None) {
        tray.LockStatus = TrayLock::Ready;
    } else if (const auto input = switchInputOf(m_state.layout.TraySwitch, tray.place.StartChannel)) {
        const records::chInfoType info = m_tester.info(input->channel);
        const quint16 inputs = info.aux_data.AsWords[47];
        tray.LockStatus = inputs >> input->bit & 1 ? TrayLock::SwitchSet : TrayLock::Ready;
    }
}

void Supervisor::SafetySuspend(size_t index)
{
    std::array<std::vector<int>, size_t(SafetyAction::None) + 1> byAction;
    for (const int channel : channelsOf(Target::of(m_state.places[index]))) {
        const SafetyAction action = m_settings.SafetySettings.VSafeAction;
        if (hasFired(cell(channel)) && action != SafetyAction::None) {
            replaceCheck(cell(channel), VoltageCheck::Fired, VoltageCheck::Handled);
            byAction[size_t(action)].push_back(channel);
        }
        if (cell(channel).CellState & FaultEnd)
            byAction[size_t(faultActionOf(m_tester.info(channel)))].push_back(channel);
    }
    suspendChannels(byAction[size_t(SafetyAction::SuspendChannel)]);
    if (const auto &stopped = byAction[size_t(SafetyAction::StopChannel)]; !stopped.empty())
        stopChannels(stopped, {});
    if (!byAction[size_t(SafetyAction::SuspendSystem)].empty())
        suspend(Target::system());
    else if (!byAction[size_t(SafetyAction::SuspendTray)].empty())
        suspend(Target::of(m_state.places[index]));
    SetFormStatus(index);
}

// Commands

std::vector<int> Supervisor::channelsOf(const Target &target) const
{
    int first = 1, end = int(m_state.cells.size());
    if (target.kind == Target::OneChannel) {
        first = target.channel;
        end = std::min(end, first + 1);
    } else if (target.kind == Target::OneTray) {
        const Tray *tray = m_state.trayAt(target.tray);
        first = tray ? tray->place.StartChannel : end;
        end = tray ? std::min(end, tray->place.endChannel()) : end;
    }
    std::vector<int> channels;
    for (int channel = std::max(first, 1); channel < end; ++channel)
        channels.push_back(channel);
    return channels;
}

std::vector<size_t> Supervisor::traysOf(const Target &target) const
{
    std::vector<size_t> trays;
    for (size_t tray = 0; tray < m_state.trays.size(); ++tray) {
        if (target.kind == Target::System
            || (target.kind == Target::OneTray && m_state.places[tray] == target.tray))
            trays.push_back(tray);
    }
    return trays;
}

std::optional<size_t> Supervisor::indexOf(TrayPlace place) const
{
    const std::vector<size_t> trays = traysOf(Target::of(place));
    return trays.empty() ? std::nullopt : std::optional(trays.front());
}

bool Supervisor::isLaunched(int channel) const
{
    return std::ranges::find(m_launched, channel) != m_launched.end();
}

// Completed and empty cells stay as they are. The published state may be a second old, so a channel that is
// just being started counts too.
bool Supervisor::canRun(int channel) const
{
    using enum ChannelState;
    if (isLaunched(channel))
        return true;
    constexpr std::array idle{Available, Completed, Blocked, NotAvailable, NotUsed, NotApplicable, NoAccess};
    return std::ranges::find(idle, m_tester.state(channel)) == idle.end();
}

void Supervisor::suspendChannels(const std::vector<int> &channels)
{
    for (const int channel : channels) {
        if (canRun(channel))
            m_tester.request(channel, RemoteRequest::Stop);
        for (TrayWork &work : m_work)
            std::erase(work.toResume, channel);
    }
    m_tester.raise(memshare::RemoteRequests);
}

void Supervisor::suspend(const Target &target)
{
    suspendChannels(channelsOf(target));
    for (const size_t index : traysOf(target)) {
        TrayWork &work = m_work[index];
        work.contactsReady.reset();
        work.rests = true;
        work.isHeld = work.isStarting || !work.toStart.empty();
        const Tray &tray = m_state.trays[index];
        if (tray.GenStatus == TrayStatus::Available || !outputsOf(tray).movesContacts())
            continue;
        work.opens = true;
        waitForContacts(index);
    }
    publish();
}

void Supervisor::resume(const Target &target, bool safetySuspendedToo)
{
    std::vector<int> channels = channelsOf(target);
    const bool isAll = safetySuspendedToo || target.kind == Target::OneChannel;
    for (const int channel : channels) {
        Cell &resumed = cell(channel);
        if (!isAll || (resumed.CellState & Empty))
            continue;
        replaceCheck(resumed, VoltageCheck::Handled, VoltageCheck::Armed);
        resumed.CellState = 0;
        resumed.StateCleared = false;
    }
    std::erase_if(channels, [&](int channel) { return cell(channel).CellState != 0 || !canRun(channel); });

    if (target.kind == Target::OneChannel) {
        for (const int channel : channels)
            m_tester.request(channel, RemoteRequest::Resume);
        m_tester.raise(memshare::RemoteRequests);
        if (const auto place = m_state.GetTrayPos(target.channel))
            SetFormStatus(*indexOf(*place));
        return publish();
    }
    for (const size_t index : traysOf(target)) {
        const Tray &tray = m_state.trays[index];
        TrayWork &work = m_work[index];
        work.isHeld = work.rests = work.opens = false;
        work.toResume.clear();
        std::ranges::copy_if(channels, std::back_inserter(work.toResume),
                             [&](int channel) { return tray.place.has(channel); });
        std::erase_if(channels, [&](int channel) { return tray.place.has(channel); });
        const TrayOutputs outputs = outputsOf(tray);
        if (tray.GenStatus != TrayStatus::Available && outputs.movesContacts()) {
            sendIf(outputs.closeContacts(m_state.outputs.at(size_t(outputs.board()))), outputs.board());
            waitForContacts(index);
        } else {
            run(index);
        }
        SetFormStatus(index);
    }
    // Those that belong to no tray.
    for (const int channel : channels)
        m_tester.request(channel, RemoteRequest::Resume);
    m_tester.raise(memshare::RemoteRequests);
    publish();
}

void Supervisor::waitForContacts(size_t index)
{
    if (m_state.layout.TraySwitch != formats::TraySwitchType::Delayed32To256)
        return contactsAreReady(index);
    m_work[index].contactsReady = m_now + std::chrono::seconds(m_settings.StartDelay);
    m_ports.contactsMove(m_state.places[index], m_settings.StartDelay);
}

void Supervisor::contactsAreReady(size_t index)
{
    TrayWork &work = m_work[index];
    work.contactsReady.reset();
    if (!std::exchange(work.opens, false))
        return run(index);
    const TrayOutputs outputs = outputsOf(m_state.trays[index]);
    sendIf(outputs.openContacts(m_state.outputs.at(size_t(outputs.board()))), outputs.board());
}

void Supervisor::run(size_t index)
{
    for (const int channel : std::exchange(m_work[index].toResume, {}))
        m_tester.request(channel, RemoteRequest::Resume);
    m_tester.raise(memshare::RemoteRequests);
    if (!m_work[index].isHeld)
        startCells(index);
}

// Starting a tray

bool Supervisor::prepareStart(TrayPlace place)
{
    const std::optional<size_t> index = indexOf(place);
    if (!index)
        return false;
    if (!m_state.trays[*index].isInUse() && !m_work[*index].isStarting) {
        for (const int channel : channelsOf(Target::of(place))) {
            Cell &emptied = cell(channel);
            emptied = {.state = emptied.state, .MarkBad = emptied.MarkBad};
        }
        storeClearedChannels();
        lookAt(*index, platform::InstanceLock::isHeld("TPowerFailForm"), place);
    }
    publish();
    return true;
}

void Supervisor::start(TrayPlace place, const TrayStart &start, const std::function<void(StartOutcome)> &done)
{
    const std::optional<size_t> index = indexOf(place);
    if (!index || !m_state.trays[*index].isReady() || m_work[*index].isStarting)
        return done({StartResult::Failed, "Tray location must be ready."});
    m_work[*index].isStarting = true;
    for (const int channel : channelsOf(Target::of(place))) {
        Cell &marked = cell(channel);
        if (marked.CellState == 0 && (marked.MarkEmpty || marked.MarkBad))
            marked.CellState = Empty;
    }
    m_ports.toFiles([=, this, settings = m_settings, tray = m_state.trays[*index].place,
                     cells = cellStatusOf(m_state.trays[*index])] {
        Result<ComposedTray> composed = composeTray(settings, tray, start);
        StartOutcome outcome{StartResult::Failed, composed ? QString() : composed.error()};
        if (composed) {
            composed->file.cellStatus = cells;
            outcome = storeNewTray(settings, composed->file, start.run.TestName);
        }
        m_ports.toSupervision([=, this] {
            if (outcome.result == StartResult::Started) {
                TrayRun run = start.run;
                run.ProcSteps = composed->file.stepCount();
                if (!composed->warning.isEmpty())
                    m_ports.log(composed->warning);
                std::vector<CellStart> toStart;
                for (const int channel : composed->cells)
                    toStart.push_back({channel, start.cellBarcodes.value(channel - tray.StartChannel)});
                started(place, std::move(run), std::move(toStart));
            } else if (const auto refused = indexOf(place)) {
                m_work[*refused] = {};
            }
            done(outcome);
        });
    });
}

void Supervisor::started(TrayPlace place, TrayRun run, std::vector<CellStart> cells)
{
    const std::optional<size_t> index = indexOf(place);
    if (!index)
        return;
    Tray &tray = m_state.trays[*index];
    TrayWork &work = m_work[*index];
    tray.run = std::move(run);
    work.isStarting = false;
    work.rests = work.isHeld;
    if (std::exchange(work.isStopped, false))
        return stop(Target::of(place));
    std::erase_if(cells, [&](const CellStart &start) { return cell(start.channel).CellState != 0; });
    work.toStart = std::move(cells);
    if (!work.isHeld) {
        const TrayOutputs outputs = outputsOf(tray);
        sendIf(outputs.start(m_state.outputs.at(size_t(outputs.board()))), outputs.board());
        waitForContacts(*index);
    }
    publish();
}

void Supervisor::startCells(size_t index)
{
    const std::vector<CellStart> cells = std::exchange(m_work[index].toStart, {});
    if (cells.empty())
        return;
    std::ranges::transform(cells, std::back_inserter(m_launched), &CellStart::channel);
    m_nextStartCheck = m_now + 5s;
    m_ports.toFiles([this, cells, folder = m_settings.remoteFolder(), run = m_state.trays[index].run] {
        const QStringList problems = writeCommandFiles(folder, cells, run.ProcName, run.TestName);
        m_ports.toSupervision([this, problems] { std::ranges::for_each(problems, m_ports.log); });
    });
}

// The tester refuses a cell, or drops those behind a failed one, and says so nowhere but in its folder.
void Supervisor::askForUnformed()
{
    std::erase_if(m_launched, [&](int channel) {
        const ChannelState state = cell(channel).state;
        return state == ChannelState::Active || state == ChannelState::Suspended
               || state == ChannelState::Completed || state == ChannelState::Problem;
    });
    if (m_launched.empty() || m_now < m_nextStartCheck)
        return;
    m_nextStartCheck = m_now + 5s;
    m_ports.toFiles([this, channels = m_launched, folder = m_settings.remoteFolder()] {
        m_ports.toSupervision([this, served = servedStarts(folder, channels)] { reportUnformed(served); });
    });
}

void Supervisor::reportUnformed(const std::vector<ServedStart> &served)
{
    std::map<QString, QStringList> byReason;
    for (const ServedStart &start : served) {
        const bool isIdle = cell(start.channel).state == ChannelState::Available;
        int &looks = m_unformedLooks[start.channel];
        looks = isIdle ? looks + 1 : 0;
        if (looks < 2 || std::erase(m_launched, start.channel) == 0)
            continue;
        m_unformedLooks.erase(start.channel);
        byReason[start.refusal] << QString::number(start.channel);
    }
    for (const auto &[reason, channels] : byReason)
        m_ports.log(QString("Not started: channel %1. %2").arg(channels.join(", "), reason).trimmed());
}

// Ending a tray

void Supervisor::stop(const Target &target)
{
    std::vector<TrayPlace> trays;
    for (const size_t index : traysOf(target)) {
        TrayWork &work = m_work[index];
        work = {.isStarting = work.isStarting, .isStopped = work.isStarting};
        if (work.isStarting || isBeingStopped(m_state.places[index]))
            continue;
        m_state.trays[index].GenStatus = TrayStatus::Stopping;
        trays.push_back(m_state.places[index]);
    }
    stopChannels(channelsOf(target), std::move(trays));
    publish();
}

void Supervisor::stopChannels(const std::vector<int> &channels, std::vector<TrayPlace> trays)
{
    suspendChannels(channels);
    std::erase_if(m_launched, [&](int channel) { return std::ranges::binary_search(channels, channel); });
    m_ports.toFiles([folder = m_settings.remoteFolder(), channels] { removeCommandFiles(folder, channels); });
    m_stops.push_back({.running = channels, .patience = m_now + 10s, .trays = std::move(trays)});
}

bool Supervisor::isBeingStopped(TrayPlace place) const
{
    return std::ranges::any_of(
        m_stops, [&](const Stop &stop) { return std::ranges::find(stop.trays, place) != stop.trays.end(); });
}

// A channel's file is whole when the channel rests.
void Supervisor::copyStopped()
{
    for (Stop &stop : m_stops) {
        std::erase_if(stop.running, [&](int channel) {
            if (m_now < stop.patience && m_tester.state(channel) == ChannelState::Active)
                return false;
            ++stop.copying;
            m_ports.toFiles([this, &stop, channel, settings = m_settings] {
                m_ports.toSupervision([this, &stop, channel, copy = copyChannelData(settings, channel)] {
                    copied(stop, channel, copy);
                });
            });
            return true;
        });
    }
    for (auto stop = m_stops.begin(); stop != m_stops.end();) {
        const auto looked = stop++;
        if (!looked->running.empty() || looked->copying > 0)
            continue;
        std::list<Stop> ended;
        ended.splice(ended.end(), m_stops, looked);
        endStop(ended.front());
    }
}

void Supervisor::copied(Stop &stop, int channel, const Result<void> &copy)
{
    --stop.copying;
    if (!copy) {
        stop.hasFailed = true;
        return m_ports.log(
            QString("Channel %1 is suspended but not reset, since its data can't be copied: %2")
                .arg(channel)
                .arg(copy.error()));
    }
    m_tester.request(channel, RemoteRequest::Reset);
    m_tester.raise(memshare::RemoteRequests);
    cell(channel).CellState = 0;
    cell(channel).StateCleared = false;
}

void Supervisor::endStop(const Stop &stop)
{
    for (const TrayPlace place : stop.trays) {
        if (const auto index = indexOf(place); index && !stop.hasFailed)
            FinalizeFormFile(*index);
    }
    storeClearedChannels();
    publish();
}

void Supervisor::FinalizeFormFile(size_t index)
{
    const Tray &tray = m_state.trays[index];
    const TrayOutputs outputs = outputsOf(tray);
    sendIf(outputs.end(m_state.outputs.at(size_t(outputs.board()))), outputs.board());
    if (tray.run.TestName.isEmpty())
        return;
    m_ports.toFiles([this, place = m_state.places[index], systemFolder = m_settings.SystemPath,
                     name = formats::formationFileName(tray.run.TestName, tray.place.TrayPosNo),
                     cells = cellStatusOf(tray)] {
        const Result<void> finished = finishFormationFile(systemFolder, name, cells);
        const bool isStillActive = platform::fileExists(activeFormationFolder(systemFolder) + u'\\' + name);
        m_ports.toSupervision([=, this] {
            if (!finished)
                m_ports.log("Could not properly archive " + name + ". Please check manually.");
            if (const auto freed = indexOf(place); freed && !isStillActive)
                m_state.trays[*freed].run = {};
            publish();
        });
    });
}

// Marks

void Supervisor::mark(const std::vector<FormationSystem::Mark> &marks)
{
    for (const FormationSystem::Mark &mark : marks) {
        if (mark.channel < 1 || mark.channel >= std::ssize(m_state.cells))
            continue;
        cell(mark.channel).MarkEmpty = mark.MarkEmpty;
        cell(mark.channel).MarkBad = mark.MarkBad;
    }
    std::vector<int> bad;
    for (const int channel : channelsOf(Target::system())) {
        if (cell(channel).MarkBad)
            bad.push_back(channel);
    }
    m_ports.toFiles([this, bad, path = m_settings.SystemPath + badChannelsFile] {
        if (const auto stored = storeChannelList(path, bad); !stored)
            m_ports.toSupervision([=, this] { m_ports.log(stored.error()); });
    });
    publish();
}

void Supervisor::clearFaults(const std::vector<int> &channels)
{
    for (const int channel : channels) {
        if (channel >= 1 && channel < std::ssize(m_state.cells))
            cell(channel).StateCleared = true;
    }
    storeClearedChannels();
    publish();
}

void Supervisor::storeClearedChannels()
{
    std::vector<int> cleared;
    for (const int channel : channelsOf(Target::system())) {
        if (cell(channel).StateCleared)
            cleared.push_back(channel);
    }
    m_ports.toFiles([this, cleared, path = m_settings.SystemPath + clearedChannelsFile] {
        if (const auto stored = storeChannelList(path, cleared); !stored)
            m_ports.toSupervision([=, this] { m_ports.log(stored.error()); });
    });
}

// Outputs and files

TrayOutputs Supervisor::outputsOf(const Tray &tray) const
{
    return {m_state.layout.DigOutOption, tray.place.StartChannel};
}

void Supervisor::sendIf(bool hasChanged, int board)
{
    if (!hasChanged)
        return;
    const BoardOutput output = m_state.outputs.at(size_t(board));
    m_tester.send(board, output);
    m_ports.outputSent(board, output);
}

void Supervisor::SetDigOut(int board, BoardOutput output)
{
    if (board < 1 || board > SystemState::maxBoards)
        return;
    m_state.outputs[size_t(board)] = output;
    sendIf(true, board);
    publish();
}

std::vector<formats::TFormCellStatus> Supervisor::cellStatusOf(const Tray &tray) const
{
    std::vector<formats::TFormCellStatus> status;
    for (int channel = tray.place.StartChannel; channel < tray.place.endChannel(); ++channel) {
        const Cell cell = channel < std::ssize(m_state.cells) ? m_state.cells[size_t(channel)] : Cell();
        status.push_back({quint8(cell.VSafeMaxCheckState), quint8(cell.VSafeMinCheckState), cell.CellState});
    }
    return status;
}

void Supervisor::SetFormStatus(size_t index)
{
    const Tray &tray = m_state.trays[index];
    if (tray.run.TestName.isEmpty())
        return;
    const QString path = activeFormationFolder(m_settings.SystemPath) + u'\\'
                         + formats::formationFileName(tray.run.TestName, tray.place.TrayPosNo);
    m_ports.toFiles([this, path, cells = cellStatusOf(tray)] {
        if (const auto stored = formats::writeCellStatus(path, cells); !stored)
            m_ports.toSupervision([=, this] { m_ports.log(stored.error()); });
    });
}

// Layouts

Result<void> checkNewLayout(const SystemState &state, const formats::TSystemLayout &layout)
{
    for (size_t index = 0; index < state.trays.size(); ++index) {
        const Tray &tray = state.trays[index];
        const TrayPlace place = state.places[index];
        if (!tray.isInUse())
            continue;
        const bool isInside = place.column <= layout.TrayColumns && place.row <= layout.TrayRows;
        const formats::TTrayPos changed = isInside ? layout.at(place.column, place.row) : formats::TTrayPos();
        if (changed.TrayPosNo != tray.place.TrayPosNo || changed.StartChannel != tray.place.StartChannel
            || changed.Channels != tray.place.Channels || changed.TrayLayoutName != tray.place.TrayLayoutName)
            return failure(
                QString("Tray location %1 is in use. Its place, channels and layout must stay as they are.")
                    .arg(tray.place.TrayPosNo));
    }
    return {};
}

SystemState withLayout(SystemState before, const formats::TSystemLayout &layout)
{
    SystemState changed = before;
    changed.layout = layout;
    changed.trays.clear();
    changed.places.clear();
    for (int column = 1; column <= layout.TrayColumns; ++column) {
        for (int row = 1; row <= layout.TrayRows; ++row) {
            if (!layout.at(column, row).inUse())
                continue;
            const Tray *known = before.trayAt({column, row});
            changed.places.push_back({column, row});
            changed.trays.push_back(known ? *known : Tray());
            changed.trays.back().place = layout.at(column, row);
        }
    }
    return changed;
}

} // namespace formation
