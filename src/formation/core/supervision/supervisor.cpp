/*
 * Watches the cells at the pace of tick(): it reads the tester's states, checks them against the
 * limits, suspends or stops what is at fault and keeps the boards' outputs up to date.
 * UpdateStatus() is one pass, in which lookAt() handles a tray from its cells to its status and
 * contacts. m_state.trays, m_state.places and m_work share one index per tray and must change
 * together. Outputs are first changed in m_state.outputs and then sent as a whole by sendIf(),
 * while file work goes through m_ports.toFiles() and reports back through m_ports.toSupervision().
 */
#include "formation/core/supervision/supervisor.h"

#include "formation/core/files/trayfiles.h"
#include "formation/core/supervision/layouts.h"
#include "platform/files/files.h"
#include "platform/processes/instancelock.h"
#include "records/status.h"

namespace formation {
namespace {

using namespace std::chrono_literals;

constexpr auto timeBetweenPasses = 500ms;
constexpr auto timeBetweenBeats = 1s;
constexpr quint8 faultActionMask = 0x7F; // of GOTO_byte1, above its lowest three bits

// What happens when a cell's step has ended by a fault condition.
SafetyAction faultActionOf(const records::chInfoType &info)
{
    // The highest bit is masked off and the division drops the lowest three: 0x8A becomes 0x0A,
    // and 10 / 8 = 1 suspends the tray. 0x18 gives 3 and suspends the system.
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

} // namespace

// m_work takes its size from m_state, which therefore has to be declared before it.
Supervisor::Supervisor(TesterLink tester, SupervisionPorts ports, const TShellSettings &settings,
                       std::vector<ChannelConfig> configs, SystemState state)
    : m_tester(std::move(tester)),
      m_ports(std::move(ports)),
      m_configs(std::move(configs)),
      m_state(std::move(state)),
      m_work(m_state.trays.size())
{
    // The cell contacts of running trays hang on them.
    for (size_t board = 1; board <= SystemState::maxBoards; ++board) {
        m_state.outputs[board] = m_tester.output(int(board));
        // Outputs that aren't zero count as sent, so findContacts() leaves that board alone. Zero
        // may also mean that the shared memory was emptied, so such a board stays open to be
        // worked out.
        m_state.sentOutputs[board] = m_state.outputs[board] != BoardOutput();
    }
    setSettings(settings);
}

// Also works out anew what depends on layout and configs, the contact boards and the limits, so it
// has to run after either has changed.
void Supervisor::setSettings(const TShellSettings &settings)
{
    m_settings = settings;
    m_tester.setTimeToMove(timeToMove());
    for (const int channel : channelsOf(Target::system())) {
        const Tray *tray = m_state.trayOf(channel);
        const bool hasContacts = tray && outputsOf(*tray).hasContacts();
        // Board 0 stands for a channel without contacts.
        m_tester.setContactBoard(channel, hasContacts ? outputsOf(*tray).board() : 0);
    }
    // lookAt() takes the limits by channel number, so m_configs needs an entry for index 0 and for
    // the channels up to the last cell.
    m_limits.clear();
    for (const ChannelConfig &config : m_configs)
        m_limits.push_back(limitsOf(config, settings.SafetySettings));
}

void Supervisor::setTester(const TShellSettings &read, std::vector<ChannelConfig> configs)
{
    m_configs = std::move(configs);
    // The new values are merged into a copy of the present settings, so those that don't belong to
    // the tester are kept.
    TShellSettings settings = m_settings;
    settings.takeTester(read);
    setSettings(settings);
}

// Reserves the change: once this has succeeded, start() refuses until setLayout() has run. Without
// the reservation a tray could start on channels that are about to move.
Result<void> Supervisor::acceptLayout(const formats::TSystemLayout &layout)
{
    if (m_isLayoutChanging || std::ranges::any_of(m_work, &TrayWork::isStarting))
        return failure("A tray is starting or a layout is being set at this moment. Please try again.");
    const Result<void> checked = checkNewLayout(m_state, layout);
    // A refused layout leaves the mark off, so trays can start as before.
    m_isLayoutChanging = checked.has_value();
    return checked;
}

void Supervisor::setLayout(const formats::TSystemLayout &layout, std::vector<ChannelConfig> configs,
                           const std::vector<ActiveTray> &active)
{
    m_isLayoutChanging = false;
    SystemState changed = withLayout(m_state, layout);
    std::vector<TrayWork> work(changed.trays.size());
    // The work follows its tray by place, not by index. indexOf() still has to see the old places
    // here, so m_state is replaced afterwards.
    for (size_t tray = 0; tray < work.size(); ++tray) {
        if (const auto before = indexOf(changed.places[tray]))
            work[tray] = std::move(m_work[*before]);
    }
    m_work = std::move(work);
    m_state = std::move(changed);
    m_configs = std::move(configs);
    // Needs the new trays and their work in place, and fills just those trays that have no run.
    takeRuns(active);
    // The settings are the same, but the contact boards and limits must follow the new layout and
    // configs.
    setSettings(m_settings);
    UpdateStatus();
}

void Supervisor::tick(Clock::time_point now)
{
    m_now = now;
    // Contacts and stops are served on each tick, not just on the slower passes below, so that
    // waiting cells aren't held up longer than needed.
    for (size_t tray = 0; tray < m_work.size(); ++tray) {
        if (m_work[tray].closesBy)
            closeContacts(tray);
        if (m_work[tray].contactsReady && (now >= *m_work[tray].contactsReady || awaitsContacts(tray)))
            actOnReadyContacts(tray);
    }
    copyStopped();
    if (now < m_nextPass)
        return;
    // Counted from the present tick, so passes that were missed aren't made up for.
    m_nextPass = now + timeBetweenPasses;
    // The beat is part of a pass, so with passes 500 ms apart it comes with every second one at
    // most.
    if (now >= m_nextBeat) {
        m_nextBeat = now + timeBetweenBeats;
        beat();
    }
    UpdateStatus();
    askForUnformed();
}

void Supervisor::beat()
{
    // A time of 0 or less turns the watch off and takes back an earlier alarm.
    if (m_settings.WatchdogTime <= 0) {
        m_state.TvkTest32Hanging = false;
        return;
    }
    const bool isHanging = m_tester.beat() > m_settings.WatchdogTime;
    // Logged when it begins, not again with each beat while it lasts.
    if (isHanging && !m_state.TvkTest32Hanging)
        m_ports.log("TvkTest32 is not responding.");
    m_state.TvkTest32Hanging = isHanging;
}

void Supervisor::UpdateStatus()
{
    const bool powerFail = platform::InstanceLock::isHeld("TPowerFailForm");
    // This must come before the trays are looked at: a look may send a board's output, and the
    // first one sent has to hold the contacts of the other trays.
    findContacts();
    for (size_t tray = 0; tray < m_state.trays.size(); ++tray)
        lookAt(tray, powerFail);
    // Relies on the cell states that lookAt() has just taken over.
    forgetResumed();
    publish();
}

// Somebody may have resumed them at the tester, or ended their tests.
void Supervisor::forgetResumed()
{
    const std::vector<int> channels = channelsOf(Target::system());
    // A cell that still awaits its stop may show as active. m_restBy moves on as long as there is
    // such a cell, so activity counts as a resume only timeToRest after the last of them.
    if (std::ranges::any_of(channels, [this](int channel) {
            return cell(channel).SuspendedAlone && m_tester.awaits(memshare::RemoteRequest::Stop, channel);
        }))
        m_restBy = m_now + timeToRest;
    bool hasForgotten = false;
    for (const int channel : channels) {
        const ChannelState state = cell(channel).state;
        const bool isOver =
            state == ChannelState::Completed || (state == ChannelState::Active && m_now >= m_restBy);
        // The exchange clears the mark and tells whether it was set. `|=` doesn't skip its right
        // side, so the marks of later channels are cleared too.
        hasForgotten |= isOver && std::exchange(cell(channel).SuspendedAlone, false);
    }
    if (hasForgotten)
        storeMarks();
}

// A restart of the computer has emptied the shared memory, but the boards have kept their outputs. The first
// one that is sent must not open the contacts of other trays, whose cells have run on. Those of a tray that
// the tester doesn't know yet count as closed.
void Supervisor::findContacts()
{
    using enum ChannelState;
    constexpr std::array mayBeDriven{Active, Start, Starting, Waiting, EDA, PowerFail, NoController};
    if (m_state.layout.DigOutOption == 0)
        return;
    for (const Tray &tray : m_state.trays) {
        const TrayOutputs outputs = outputsOf(tray);
        const auto board = size_t(outputs.board());
        // Once a board has been sent its output, m_state.outputs holds and must not be guessed
        // anew.
        if (tray.run.TestName.isEmpty() || m_state.sentOutputs.test(board))
            continue;
        std::set<ChannelState> states;
        for (int channel = tray.place.StartChannel; channel < tray.place.endChannel(); ++channel)
            states.insert(m_tester.state(channel));
        states.erase(Blocked); // the others of a combined cell
        states.erase(NotUsed);
        // If no state may be driven and not all are Available, a suspended cell decides before a
        // completed one. With moving contacts, Suspended and Completed together count as open,
        // Completed without Suspended as closed.
        const bool areClosed =
            std::ranges::any_of(mayBeDriven, [&](ChannelState each) { return states.contains(each); })
            || states == std::set{Available}
            || (states.contains(Suspended) ? !outputs.movesContacts() : states.contains(Completed));
        BoardOutput &output = m_state.outputs.at(board);
        // This changes the output in m_state alone; nothing is sent until a tray has a reason to.
        areClosed ? outputs.start(output) : outputs.openContacts(output);
    }
}

void Supervisor::lookAt(size_t index, bool powerFail)
{
    Tray &tray = m_state.trays[index];
    readSwitch(tray);
    tray.MinProcStep.reset();
    TrayTally tally(powerFail);
    CellCheck found;
    std::vector<int> beyondLimits, endedByFault;
    bool hasNewCurrent = false;
    for (int channel = tray.place.StartChannel; channel < tray.place.endChannel(); ++channel) {
        // Channels outside the system have no cell, limits or state to look at.
        if (channel < 1 || channel >= std::ssize(m_state.cells))
            continue;
        Cell &looked = cell(channel);
        const records::chInfoType info = m_tester.info(channel);
        // Must be read before takeState() replaces the state, or a cell that has just become
        // active would go unnoticed.
        const bool comesUp = looked.state != ChannelState::Active;
        found |= takeState(looked, m_tester.state(channel), isBeingStopped(channel));
        const CellCheck check = checkCell(looked, info, m_limits[size_t(channel)]);
        found |= check;
        if (check.hasEndedByFault)
            endedByFault.push_back(channel);
        if (awaitsAction(looked, info, m_limits[size_t(channel)]))
            beyondLimits.push_back(channel);
        tally.add(looked);
        // Two kinds of cells must not go on running: those suspended while their start was on its
        // way, and those that come up during a stop.
        const bool mustRest = m_launches.mustRest(channel) || (comesUp && isBeingStopped(channel));
        if (looked.state == ChannelState::Active && mustRest)
            suspendChannels({channel});
        // A cell that is suspended again at once is no reason to close contacts.
        hasNewCurrent |= comesUp && looked.state == ChannelState::Active && !mustRest;
        // The slowest active cell sets the step. With 5 ProcSteps, the tray is nearly complete
        // when this reaches 4.
        if (looked.state == ChannelState::Active)
            tray.MinProcStep = std::min(int(info.Step), tray.MinProcStep.value_or(int(info.Step)));
    }
    if (found.countsAgain)
        storeMarks();
    // The action may have been chosen after the check had fired.
    const bool hasAction = m_settings.SafetySettings.VSafeAction != SafetyAction::None;
    // SafetySuspend() stores the cell status itself, so the other branch is for changes without an
    // action.
    if (found.needsAction || (hasAction && !beyondLimits.empty()))
        SafetySuspend(index, beyondLimits, endedByFault);
    else if (found.needsStoring)
        SetFormStatus(index);

    // During a stop the status stays Stopping and the outputs are left to FinalizeFormFile(). The
    // cells were still checked above.
    if (isBeingStopped(m_state.places[index]))
        return;
    TrayStatus status = tally.status();
    if ((isResuming(index) || isLaunching(index)) && status == TrayStatus::CompleteWithFaults)
        status = TrayStatus::Mixed; // the others need their contacts
    // The old status is kept for changeStatus(), which acts on the change from one to the other.
    const TrayStatus before = std::exchange(tray.GenStatus, status);
    const TrayOutputs outputs = outputsOf(tray);
    BoardOutput &output = m_state.outputs.at(size_t(outputs.board()));
    bool &isCleared = m_work[index].isCleared;
    // The mark of a cleared tray lasts until it is Available; up to then a completion isn't
    // signalled.
    isCleared = isCleared && status != TrayStatus::Available;
    if (outputs.changeStatus(before, status, {m_settings.SafetySettings.ComplWFaults, !isCleared}, output)) {
        // The change may have cleared a contact bit that other trays use, so theirs is set again
        // before sending.
        keepSharedContacts(index);
        sendIf(true, outputs.board());
    }
    if (outputs.hasContacts())
        restoreContacts(index, hasNewCurrent);
    // The last of its cells is in the last step.
    if (tray.GenStatus == TrayStatus::Active && tray.MinProcStep
        && *tray.MinProcStep + 1 == tray.run.ProcSteps)
        sendIf(outputs.nearlyComplete(output), outputs.board());
}

// A board loses its outputs with its power, and the tester resumes the cells by itself.
void Supervisor::restoreContacts(size_t index, bool hasNewCurrent)
{
    const Tray &tray = m_state.trays[index];
    const TrayOutputs outputs = outputsOf(tray);
    TrayWork &work = m_work[index];
    // New current is remembered over several looks, because it can't be acted on while the
    // contacts are opening or patience still runs. The exchange below uses it up once they allow
    // it.
    work.hasNewCurrent |= hasNewCurrent;
    // Somebody has resumed a cell at the tester. Right after a suspend it may be an old state.
    const bool isDrivenOpen =
        !work.opens && m_now >= work.patience && std::exchange(work.hasNewCurrent, false)
        && hasCell(index, ChannelState::Active) && !tray.run.TestName.isEmpty() && !areClosed(index);
    if (isDrivenOpen)
        outputs.start(m_state.outputs.at(size_t(outputs.board())));
    // During a power failure the output is sent with each look, even unchanged, so that the board
    // has it back as soon as it has power.
    sendIf((isDrivenOpen || tray.GenStatus == TrayStatus::PowerFail) && isOutputKnown(index),
           outputs.board());
}

void Supervisor::readSwitch(Tray &tray) const
{
    using enum formats::TraySwitchType;
    // Without switches the tray is Ready. If switches are in use but this tray has no input, its
    // LockStatus stays as it was.
    if (m_state.layout.TraySwitch == None) {
        tray.LockStatus = TrayLock::Ready;
    } else if (const auto input = switchInputOf(m_state.layout.TraySwitch, tray.place.StartChannel)) {
        const records::chInfoType info = m_tester.info(input->channel);
        const quint16 inputs = info.aux_data.AsWords[47];
        // The shift binds before the mask: inputs 0x0008 with bit 3 give 1, and the tray counts as
        // SwitchSet.
        tray.LockStatus = inputs >> input->bit & 1 ? TrayLock::SwitchSet : TrayLock::Ready;
    }
}

void Supervisor::SafetySuspend(size_t index, const std::vector<int> &beyondLimits,
                               const std::vector<int> &endedByFault)
{
    // Holds one list per action, with None as the highest value. What lands under None is
    // collected but not acted on.
    std::array<std::vector<int>, size_t(SafetyAction::None) + 1> byAction;
    const SafetyAction action = m_settings.SafetySettings.VSafeAction;
    byAction[size_t(action)] = beyondLimits;
    for (const int channel : beyondLimits) {
        // A check that was acted on becomes Handled. Under None it stays Fired, so an action that
        // is chosen later can still take it up.
        if (action != SafetyAction::None)
            cell(channel).changeChecks(VoltageCheck::Fired, VoltageCheck::Handled);
    }
    // A step that ended by a fault brings its own action, whatever the settings choose for the
    // voltage limits.
    for (const int channel : endedByFault)
        byAction[size_t(faultActionOf(m_tester.info(channel)))].push_back(channel);
    suspendChannels(byAction[size_t(SafetyAction::SuspendChannel)]);
    // No tray is passed on, so the rest of the tray runs on and its file isn't finished. This list
    // comes from beyondLimits alone, which is in channel order as stopChannels() needs it.
    if (const auto &stopped = byAction[size_t(SafetyAction::StopChannel)]; !stopped.empty())
        stopChannels(stopped, {}, Faults::Kept);
    // Suspending the system includes this tray, so the wider action replaces the narrower one.
    if (!byAction[size_t(SafetyAction::SuspendSystem)].empty())
        suspendTrays(Target::system());
    else if (!byAction[size_t(SafetyAction::SuspendTray)].empty())
        suspendTrays(Target::of(m_state.places[index]));
    SetFormStatus(index);
}

TrayOutputs Supervisor::outputsOf(const Tray &tray) const
{
    // Built anew from layout and place on each call, so a new layout takes effect without further
    // steps.
    return {m_state.layout.DigOutOption, tray.place.StartChannel};
}

// Trays of one half may hang on the same output.
void Supervisor::keepSharedContacts(size_t index)
{
    const int board = outputsOf(m_state.trays[index]).board();
    for (size_t other = 0; other < m_state.trays.size(); ++other) {
        const Tray &tray = m_state.trays[other];
        const TrayOutputs outputs = outputsOf(tray);
        // A tray that is stopping still needs its contacts as long as its stop is in m_stops,
        // since its cells may not rest yet.
        const bool hasEnded =
            tray.run.TestName.isEmpty() || tray.GenStatus == TrayStatus::Complete
            || tray.GenStatus == TrayStatus::CompleteWithFaults
            || (tray.GenStatus == TrayStatus::Stopping && !isBeingStopped(m_state.places[other]));
        // For trays that keep their contacts, start() just sets the contact bit. It has to follow
        // the clearing and come before the sending, or the board would open contacts that are in
        // use.
        if (other != index && outputs.board() == board && outputs.keepsContacts() && !hasEnded)
            outputs.start(m_state.outputs.at(size_t(board)));
    }
}

void Supervisor::sendIf(bool hasChanged, int board)
{
    if (!hasChanged)
        return;
    // The board gets its whole output, so m_state.outputs must already hold the bits of its other
    // trays.
    const BoardOutput output = m_state.outputs.at(size_t(board));
    m_tester.send(board, output);
    // From now on findContacts() leaves the trays of this board alone.
    m_state.sentOutputs.set(size_t(board));
    m_ports.outputSent(board, output);
}

void Supervisor::SetDigOut(int board, BoardOutput output)
{
    // Board numbers count from 1, and others are ignored. For a valid one the output is sent even
    // if it is the same as before.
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
        // A channel beyond the system gets the status of a default cell, so the list keeps one
        // entry per channel of the tray and takeRun() can read it by position.
        const Cell cell = channel < std::ssize(m_state.cells) ? m_state.cells[size_t(channel)] : Cell();
        status.push_back({quint8(cell.VSafeMaxCheckState), quint8(cell.VSafeMinCheckState), cell.CellState});
    }
    return status;
}

void Supervisor::SetFormStatus(size_t index)
{
    const Tray &tray = m_state.trays[index];
    // Without a test there is no formation file to write to.
    if (tray.run.TestName.isEmpty())
        return;
    const QString path = activeFormationFolder(m_settings.SystemPath) + u'\\'
                         + formats::formationFileName(tray.run.TestName, tray.place.TrayPosNo);
    // The status is copied now, so the file gets the states of this moment even if it is written
    // later.
    m_ports.toFiles([this, path, cells = cellStatusOf(tray)] {
        // A file that has gone on to be graded had the last states already.
        if (const auto stored = formats::writeCellStatus(path, cells); !stored && platform::fileExists(path))
            m_ports.toSupervision([=, this] { m_ports.log(stored.error()); });
    });
}

} // namespace formation
