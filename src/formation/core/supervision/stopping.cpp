/*
 * Ends tests in steps that wait for one another: the channels are suspended, their data is copied
 * once they rest, they are reset, and the trays' formation files are finished. stopChannels()
 * opens an entry in m_stops, copyStopped() moves it on with each tick, and endStop() closes it. An
 * entry ends when `running` is empty and `copying` is 0, so file work that refers to it must be
 * counted in `copying` until it has reported. Since m_stops is a list, references to an entry stay
 * valid while others come and go.
 */
#include "formation/core/supervision/supervisor.h"

#include "formation/core/files/trayfiles.h"
#include "platform/files/files.h"

namespace formation {

using memshare::RemoteRequest;

void Supervisor::stop(const Target &target)
{
    std::vector<TrayPlace> trays;
    for (const size_t index : traysOf(target)) {
        TrayWork &work = m_work[index];
        // This drops the cells that wait to start. A tray whose files are still being written has
        // no run to end yet, so it just keeps a mark, which started() acts on.
        work = {.isStarting = work.isStarting, .isStopped = work.isStarting};
        // A tray that is already part of a stop isn't listed again, or its file would be finished
        // twice.
        if (work.isStarting || isBeingStopped(m_state.places[index]))
            continue;
        m_state.trays[index].GenStatus = TrayStatus::Stopping;
        trays.push_back(m_state.places[index]);
    }
    stopChannels(channelsOf(target), std::move(trays), Faults::Cleared);
    publish();
}

// The channels must be in ascending order, since they are searched by halves here and in
// isBeingStopped().
void Supervisor::stopChannels(const std::vector<int> &channels, std::vector<TrayPlace> trays, Faults faults)
{
    suspendChannels(channels);
    // Without this, channels that were told to start would later be reported as refused.
    m_launches.remove(channels);
    for (TrayWork &work : m_work) {
        std::erase_if(work.toStart, [&](const CellStart &start) {
            return std::ranges::binary_search(channels, start.channel);
        });
    }
    // `copying` begins at 1 for the file work below, so that the stop can't end before that has
    // answered.
    m_stops.push_back({.channels = channels,
                       .running = channels,
                       .copying = 1,
                       .patience = m_now + timeToRest,
                       .answersBy = m_now + timeToAnswer,
                       .trays = std::move(trays),
                       .faults = faults});
    m_ports.toFiles([this, &stop = m_stops.back(), settings = m_settings, channels] {
        removeCommandFiles(settings.remoteFolder(), channels);
        // The active folder numbers its files from 0, the channels from 1.
        const bool hasData = std::ranges::any_of(
            channels, [&](int channel) { return !settings.activeFolder().filesOf(channel - 1).isEmpty(); });
        m_ports.toSupervision([&stop, hasData] {
            --stop.copying;
            // An empty time lies in the past, so copyStopped() no longer waits for channels that
            // are unknown.
            if (!hasData) // nothing more can come
                stop.answersBy = {};
        });
    });
}

bool Supervisor::isBeingStopped(TrayPlace place) const
{
    return std::ranges::any_of(
        m_stops, [&](const Stop &stop) { return std::ranges::find(stop.trays, place) != stop.trays.end(); });
}

bool Supervisor::isBeingStopped(int channel) const
{
    return std::ranges::any_of(
        m_stops, [&](const Stop &stop) { return std::ranges::binary_search(stop.channels, channel); });
}

bool Supervisor::isUnknown(int channel) const
{
    return m_state.isUnknown(channel, [this](int each) { return m_tester.state(each); });
}

// A channel's file is whole when the channel rests.
void Supervisor::copyStopped()
{
    for (Stop &stop : m_stops) {
        std::erase_if(stop.running, [&](int channel) {
            // As long as a channel is unknown its patience is renewed, so that it still gets the
            // full timeToRest once the tester knows it.
            if (m_now < stop.answersBy && isUnknown(channel)) { // its last data points are yet to come
                stop.patience = m_now + timeToRest;
                return false;
            }
            // When patience runs out the data is copied even if the channel still shows as active,
            // so a tester that doesn't answer can't hold up the stop.
            if (m_now < stop.patience
                && (m_tester.state(channel) == ChannelState::Active
                    || m_tester.awaits(RemoteRequest::Stop, channel)))
                return false;
            // Counted before the channel leaves `running`, so the entry doesn't look finished
            // between the two.
            ++stop.copying;
            const Tray *tray = m_state.trayOf(channel);
            m_ports.toFiles([this, &stop, channel, settings = m_settings,
                             testName = tray ? tray->run.TestName : QString()] {
                m_ports.toSupervision(
                    [this, &stop, channel, copy = copyChannelData(settings, channel, testName)] {
                        copied(stop, channel, copy);
                    });
            });
            return true;
        });
    }
    for (auto stop = m_stops.begin(); stop != m_stops.end();) {
        // The iterator moves on first, because the entry may leave the list below.
        const auto looked = stop++;
        if (!looked->running.empty() || looked->copying > 0)
            continue;
        std::list<Stop> ended;
        // The entry leaves m_stops before endStop() runs, so isBeingStopped() no longer counts it
        // when shared contacts are worked out and the state is published.
        ended.splice(ended.end(), m_stops, looked);
        endStop(ended.front());
    }
}

void Supervisor::copied(Stop &stop, int channel, const Result<void> &copy)
{
    // Counted down on failure too, or the stop would wait for this copy for good.
    --stop.copying;
    if (!copy) {
        // One failed copy keeps the trays of this stop from being finished, and the channel isn't
        // reset, so its data stays with the tester.
        stop.hasFailed = true;
        return m_ports.log(
            QString("Channel %1 is suspended but not reset, since its data can't be copied: %2")
                .arg(m_settings.shownNumber(channel))
                .arg(copy.error()));
    }
    if (m_tester.state(channel) != ChannelState::NotUsed) { // a reset would put it in use again
        m_tester.request(channel, RemoteRequest::Reset);
        m_tester.raise(memshare::RemoteRequests);
    }
    cell(channel).SuspendedAlone = false;
    // With Faults::Kept the cell is marked as stopped and keeps its CellState. Otherwise the
    // CellState goes back to 0, with which start() counts the cell as asked for again.
    cell(channel).IsStopped = stop.faults == Faults::Kept;
    if (cell(channel).IsStopped)
        return;
    cell(channel).CellState = 0;
    cell(channel).StateCleared = false;
}

void Supervisor::endStop(const Stop &stop)
{
    for (const TrayPlace place : stop.trays) {
        // The place is looked up again, since a new layout may have moved or removed the tray
        // meanwhile.
        if (const auto index = indexOf(place); index && !stop.hasFailed)
            FinalizeFormFile(*index);
    }
    storeMarks();
    publish();
}

void Supervisor::FinalizeFormFile(size_t index)
{
    const Tray &tray = m_state.trays[index];
    // Keeps alarms and lamps quiet if the tray shows as complete afterwards; lookAt() takes the
    // mark back when the tray is Available.
    m_work[index].isCleared = true;
    const TrayOutputs outputs = outputsOf(tray);
    if (outputs.end(m_state.outputs.at(size_t(outputs.board())))) {
        // Ending this tray may have cleared a bit that others need, so theirs is set again before
        // the board gets its output.
        keepSharedContacts(index);
        sendIf(true, outputs.board());
    }
    if (tray.run.TestName.isEmpty())
        return;
    m_ports.toFiles([this, place = m_state.places[index], systemFolder = m_settings.SystemPath,
                     name = formats::formationFileName(tray.run.TestName, tray.place.TrayPosNo),
                     cells = cellStatusOf(tray)] {
        const Result<void> finished = finishFormationFile(systemFolder, name, cells);
        // If the file is still in the active folder, the tray keeps its run and so doesn't count
        // as free.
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

} // namespace formation
