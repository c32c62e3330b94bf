/*
 * Suspends and resumes channels, trays or the whole system, and keeps the operator's marks on
 * cells. A tray's contacts have to close before its cells run, and they open once the cells have
 * stopped or patience has run out. So a tray's request is kept in its entry of m_work, which
 * shares its index with m_state.trays, and goes through waitForContacts to actOnReadyContacts,
 * which runs the cells or opens the contacts. A step that comes too early leaves a time behind and
 * has to be tried again.
 */
#include "formation/core/supervision/supervisor.h"

#include "formation/core/files/channellists.h"

namespace formation {

using memshare::RemoteRequest;

// A target of one channel yields no tray, so suspending a single channel leaves the contacts
// alone.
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

// Completed and empty cells stay as they are. What the tester shows may be a second old, and nothing at all
// when it has just started: a cell of a running tray counts as running until the tester says otherwise.
bool Supervisor::canRun(int channel) const
{
    using enum ChannelState;
    const ChannelState state = m_tester.state(channel);
    if (state == Available) {
        const Tray *tray = m_state.trayOf(channel);
        return tray && !tray->run.TestName.isEmpty() && !(m_state.cells[size_t(channel)].CellState & Empty);
    }
    constexpr std::array idle{Completed, Blocked, NotAvailable, NotUsed, NotApplicable, NoAccess};
    return std::ranges::find(idle, state) == idle.end();
}

// A cell that has ended or was stopped keeps the faults that it is graded by.
bool Supervisor::canGoOn(int channel) const
{
    if (!canRun(channel) || isBeingStopped(channel) || m_tester.awaits(RemoteRequest::Reset, channel))
        return false;
    // An Available cell goes on only if it is being launched, or if the tester hasn't shown it yet
    // and it isn't known to have been stopped.
    return m_tester.state(channel) != ChannelState::Available || m_launches.has(channel)
           || (isUnknown(channel) && !m_state.cells[size_t(channel)].IsStopped);
}

void Supervisor::suspendChannels(const std::vector<int> &channels)
{
    for (const int channel : channels) {
        // Cells that can't run get no request, but they too are set to rest and taken out of
        // toResume. Otherwise a wait for contacts that ends later would resume them.
        if (canRun(channel))
            m_tester.request(channel, RemoteRequest::Stop);
        m_launches.setResting(channel, true);
        for (TrayWork &work : m_work) {
            std::erase(work.toResume, channel);
            if (std::ranges::find(work.toStart, channel, &CellStart::channel) != work.toStart.end())
                work.toRest.insert(channel);
        }
    }
    m_tester.raise(memshare::RemoteRequests);
}

void Supervisor::resumeChannels(const std::vector<int> &channels)
{
    for (const int channel : channels) {
        m_tester.request(channel, RemoteRequest::Resume);
        m_launches.setResting(channel, false);
        for (size_t tray = 0; tray < m_work.size(); ++tray) {
            m_work[tray].toRest.erase(channel);
            if (m_state.trays[tray].place.has(channel))
                m_work[tray].resumesBy = m_now + timeToRest;
        }
    }
    m_tester.raise(memshare::RemoteRequests);
}

void Supervisor::suspend(const Target &target)
{
    suspendTrays(target);
    // Suspending the whole system leaves no SuspendedAlone marks. They are for cells that a later
    // resume of the system without `all` has to pass over.
    if (target.kind != Target::System)
        markAsAlone(target);
}

// Whoever suspends a single tray may have his hands in it.
void Supervisor::markAsAlone(const Target &target)
{
    for (const int channel : channelsOf(target)) {
        const auto place = m_state.GetTrayPos(channel);
        const auto index = place ? indexOf(*place) : std::nullopt;
        const bool isStarting = index && m_work[*index].isStarting && cell(channel).mayStart();
        cell(channel).SuspendedAlone |= isStarting || canRun(channel);
    }
    m_restBy = m_now + timeToRest;
    storeMarks();
    publish();
}

void Supervisor::suspendTrays(const Target &target)
{
    suspendChannels(channelsOf(target));
    for (const size_t index : traysOf(target)) {
        TrayWork &work = m_work[index];
        // Drops a closing that is still under way, or its end would run the cells that were just
        // suspended.
        work.closesBy.reset();
        work.contactsReady.reset();
        // Makes run leave the cells of toStart alone until a resume of the tray lifts it.
        work.isHeld = work.isStarting || !work.toStart.empty();
        const Tray &tray = m_state.trays[index];
        if (tray.GenStatus == TrayStatus::Available || !outputsOf(tray).movesContacts())
            continue;
        work.opens = true;
        work.patience = m_now + timeToRest;
        waitForContacts(index);
    }
    publish();
}

void Supervisor::resume(const Target &target, bool all)
{
    std::vector<int> channels = channelsOf(target);
    const bool isAll = all || target.kind == Target::OneChannel;
    const bool leavesAlone = target.kind == Target::System && !all;
    const auto isLeft = [&](int channel) { return leavesAlone && cell(channel).SuspendedAlone; };
    std::erase_if(channels, isLeft);
    bool hasMarks = false;
    for (const int channel : channels) {
        // Without isAll a cell with a fault keeps its mark, as it isn't resumed either. isLeft
        // reads the marks anew at each call, so it has to sort the channels before any are
        // cleared.
        if (isAll || cell(channel).CellState == 0)
            hasMarks |= std::exchange(cell(channel).SuspendedAlone, false);
    }
    if (hasMarks)
        storeMarks();
    // The order counts: watchAgain is called only for cells that can go on, and the last pass
    // drops those whose CellState still isn't 0. With isAll, cells that the tester doesn't show
    // yet are spared.
    std::erase_if(channels, [&](int channel) { return !canGoOn(channel); });
    // One that the tester doesn't show yet may have been stopped, and keeps its fault until it runs.
    const auto mayBeStopped = [this](int channel) { return isUnknown(channel); };
    for (const int channel : channels) {
        if (isAll && !mayBeStopped(channel) && !(cell(channel).CellState & Empty))
            cell(channel).watchAgain();
    }
    std::erase_if(channels, [&](int channel) {
        return cell(channel).CellState != 0 && !(isAll && mayBeStopped(channel));
    });

    if (target.kind == Target::OneChannel) {
        const auto place = m_state.GetTrayPos(target.channel);
        const auto index = place ? indexOf(*place) : std::nullopt;
        // The cell goes by way of the contacts if they are to open, aren't closed by the last
        // output, or no cell of the tray is active. Otherwise they are in place already and it is
        // resumed at once.
        if (index && !channels.empty() && outputsOf(m_state.trays[*index]).hasContacts()
            && (m_work[*index].opens || !areClosed(*index) || !hasCell(*index, ChannelState::Active))) {
            m_work[*index].opens = false;
            m_work[*index].toResume.push_back(target.channel);
            runWithContacts(*index);
        } else {
            resumeChannels(channels);
        }
        if (index)
            SetFormStatus(*index);
        return publish();
    }
    for (const size_t index : traysOf(target)) {
        const Tray &tray = m_state.trays[index];
        TrayWork &work = m_work[index];
        const auto isOfTray = [&](int channel) { return tray.place.has(channel); };
        if (std::ranges::any_of(channelsOf(Target::of(m_state.places[index])), isLeft)
            && std::ranges::none_of(channels, isOfTray))
            continue; // with its contacts as they are
        work.isHeld = work.opens = false;
        work.toResume.clear();
        std::erase_if(work.toRest, std::not_fn(isLeft));
        std::ranges::copy_if(channels, std::back_inserter(work.toResume), isOfTray);
        // Taken out tray by tray, so that what remains after the loop belongs to no tray and
        // nothing is resumed twice.
        std::erase_if(channels, isOfTray);
        runWithContacts(index);
        SetFormStatus(index);
    }
    resumeChannels(channels); // those that belong to no tray
    publish();
}

// By the last output; a board that has been reset has lost it.
bool Supervisor::areClosed(size_t index) const
{
    const TrayOutputs outputs = outputsOf(m_state.trays[index]);
    const BoardOutput sent = m_state.outputs.at(size_t(outputs.board()));
    // The closing is tried on a copy of the output; if that changes nothing, the contacts are
    // closed already.
    BoardOutput closed = sent;
    outputs.start(closed);
    return closed == sent;
}

void Supervisor::runWithContacts(size_t index)
{
    const Tray &tray = m_state.trays[index];
    if (!m_work[index].toStart.empty() || (tray.isInUse() && outputsOf(tray).hasContacts()))
        closeContacts(index);
    else
        run(index);
}

void Supervisor::closeContacts(size_t index)
{
    m_work[index].contactsReady.reset();
    std::optional<Clock::time_point> &closesBy = m_work[index].closesBy;
    // Set by the first call and kept by the next ones, so that repeated calls can't put the
    // deadline off. While it is set the closing is pending; once it has passed, the output is sent
    // even if other trays are still unknown.
    closesBy = closesBy.value_or(m_now + timeToAnswer);
    if (m_now < *closesBy && !isOutputKnown(index))
        return;
    closesBy.reset();
    findContacts();
    const TrayOutputs outputs = outputsOf(m_state.trays[index]);
    sendIf(outputs.start(m_state.outputs.at(size_t(outputs.board()))), outputs.board());
    waitForContacts(index);
}

// Whether the tester has told of the other trays on its board, whose contacts hang on the same byte.
bool Supervisor::isOutputKnown(size_t index) const
{
    const int board = outputsOf(m_state.trays[index]).board();
    // DigOutOption 0, or a board noted in sentOutputs, needs no wait. Otherwise each other tray on
    // the board is judged by its first channel alone.
    return m_state.layout.DigOutOption == 0 || m_state.sentOutputs.test(size_t(board))
           || std::ranges::none_of(m_state.trays, [&](const Tray &tray) {
                  return &tray != &m_state.trays[index] && outputsOf(tray).board() == board
                         && isUnknown(tray.place.StartChannel);
              });
}

bool Supervisor::hasCell(size_t index, ChannelState state) const
{
    return std::ranges::any_of(channelsOf(Target::of(m_state.places[index])),
                               [&](int channel) { return m_tester.state(channel) == state; });
}

bool Supervisor::isLaunching(size_t index) const
{
    return std::ranges::any_of(channelsOf(Target::of(m_state.places[index])),
                               [&](int channel) { return m_launches.has(channel); });
}

// The tester shows the cells that it has resumed only when it is through with all of them.
bool Supervisor::isResuming(size_t index)
{
    Clock::time_point &resumesBy = m_work[index].resumesBy;
    if (m_now >= resumesBy)
        return false;
    // Each look that finds an open request renews the time, so the answer stays true until
    // timeToRest after the last such look.
    if (std::ranges::any_of(channelsOf(Target::of(m_state.places[index])),
                            [&](int channel) { return m_tester.awaits(RemoteRequest::Resume, channel); }))
        resumesBy = m_now + timeToRest;
    return true;
}

// A cell that can't be stopped is better off without its contacts. On a board that is out of reach cells may
// run on, and others may just be starting.
bool Supervisor::mustStayClosed(size_t index)
{
    // Renewed at each look, so patience can't run out while this holds. Active cells alone don't
    // renew it, and the contacts open when it ends. With none of these they may open at once.
    if (hasCell(index, ChannelState::NoController) || isLaunching(index))
        m_work[index].patience = m_now + timeToRest;
    else if (!hasCell(index, ChannelState::Active))
        return false;
    return m_now < m_work[index].patience;
}

std::chrono::seconds Supervisor::timeToMove() const
{
    const bool isDelayed = m_state.layout.TraySwitch == formats::TraySwitchType::Delayed32To256;
    return std::chrono::seconds(isDelayed ? m_settings.StartDelay : 0);
}

void Supervisor::waitForContacts(size_t index)
{
    // Without delayed switches there is no wait for movement, and the cells may run within this
    // same call.
    if (m_state.layout.TraySwitch != formats::TraySwitchType::Delayed32To256)
        return actOnReadyContacts(index);
    m_work[index].contactsReady = m_now + timeToMove();
    m_ports.contactsMove(m_state.places[index], m_settings.StartDelay);
}

// They begin to close when their board has the output.
bool Supervisor::awaitsContacts(size_t index) const
{
    return !m_work[index].opens && !m_tester.hasTakenOutput(outputsOf(m_state.trays[index]).board());
}

void Supervisor::actOnReadyContacts(size_t index)
{
    TrayWork &work = m_work[index];
    work.contactsReady.reset();
    if (awaitsContacts(index)) {
        work.contactsReady = m_now + timeToMove();
        return m_tester.raise(memshare::DigitalOutputs); // one that ended meanwhile may have cleared it
    }
    // The tester carries out what is asked of its channels before it sends an output.
    if (work.opens && mustStayClosed(index)) {
        // Due again at once, and `opens` stays set, so the next try asks mustStayClosed anew.
        work.contactsReady = m_now;
        return;
    }
    const TrayOutputs outputs = outputsOf(m_state.trays[index]);
    // Cleared as it is read: a tray whose contacts were to close runs its cells now, one whose
    // contacts were to open goes on to send the output.
    if (!std::exchange(work.opens, false))
        return run(index);
    work.hasNewCurrent = false;
    sendIf(outputs.openContacts(m_state.outputs.at(size_t(outputs.board()))), outputs.board());
}

void Supervisor::run(size_t index)
{
    // The list is emptied as it is taken, so a second run doesn't resume the same cells again.
    // isHeld holds back only new starts, not these.
    resumeChannels(std::exchange(m_work[index].toResume, {}));
    if (!m_work[index].isHeld)
        startCells(index);
}

void Supervisor::mark(const std::vector<FormationSystem::Mark> &marks)
{
    for (const FormationSystem::Mark &mark : marks) {
        // Channels count from 1 and index m_state.cells directly. An entry out of range is passed
        // over, and the rest of the list still counts.
        if (mark.channel < 1 || mark.channel >= std::ssize(m_state.cells))
            continue;
        cell(mark.channel).MarkEmpty = mark.MarkEmpty;
        cell(mark.channel).MarkBad = mark.MarkBad;
    }
    storeChannels(badChannelsFile, &Cell::MarkBad);
    publish();
}

void Supervisor::clearFaults(const std::vector<int> &channels)
{
    for (const int channel : channels) {
        // Only a mark is set, and CellState stays. TrayTally::add leaves the cell out of its count
        // until takeState finds it taken up or active and takes the mark back.
        if (channel >= 1 && channel < std::ssize(m_state.cells))
            cell(channel).StateCleared = true;
    }
    storeMarks();
    publish();
}

void Supervisor::storeMarks()
{
    storeChannels(clearedChannelsFile, &Cell::StateCleared);
    storeChannels(suspendedChannelsFile, &Cell::SuspendedAlone);
}

void Supervisor::storeChannels(const QString &file, bool Cell::*mark)
{
    std::vector<int> marked;
    for (const int channel : channelsOf(Target::system())) {
        if (cell(channel).*mark)
            marked.push_back(channel);
    }
    // Carries its own copies of the list and the path, so marks that change later don't touch a
    // write already handed over. An error comes back through toSupervision to be logged.
    m_ports.toFiles([this, marked, path = m_settings.SystemPath + file] {
        if (const auto stored = storeChannelList(path, marked); !stored)
            m_ports.toSupervision([=, this] { m_ports.log(stored.error()); });
    });
}

} // namespace formation
