/*
 * Takes a tray from the request to start up to cells that run or are reported as refused. start()
 * checks the request and leaves the files to m_ports.toFiles(), whose result comes back through
 * m_ports.toSupervision() to started(). The cells then wait in the tray's toStart until
 * startCells() writes their command files and enters them in m_launches, and askForUnformed()
 * follows them from there. Cells that are still unstarted when runs are read from the formation
 * files are held until the tray is resumed. Tray and work share one index, which is looked up anew
 * by place after file work.
 */
#include "formation/core/supervision/supervisor.h"

#include "formation/core/files/combining.h"
#include "formation/core/files/startlist.h"
#include "formation/core/files/trayfiles.h"
#include "formation/core/supervision/layouts.h"
#include "platform/processes/instancelock.h"
#include "platform/texts/namedbynumber.h"

namespace formation {

using namespace std::chrono_literals;

constexpr char nothingToStart[] =
    "There is no cell to start: these channels are not in use, or their cells are "
    "marked as bad or empty.";
constexpr char noReason[] = "The tester's log may say why. Stop the tray before you start it again.";

// Or a cell would get twice its current, or half of it.
static bool isCombinedFor(const TShellSettings &settings, const formats::TTrayPos &place,
                          const ComposedTray &tray)
{
    // TrayCombined counts the channels of a group and Combined the additional ones: 2 in the file
    // matches 1 in the layout, while 0 and 1 both match 0. A failure to read the present
    // combination counts as a mismatch.
    return place.Combined == std::max(1, int(tray.file.header.TrayCombined)) - 1
           && isCombinedAsWanted(settings.SystemPath, place).value_or(false);
}

// Clears what the last test left on the cells of a free tray and looks at it at once, so that its
// status is current before the start. A tray in use or starting is left as it is; false means that
// there is no tray at the place.
bool Supervisor::prepareStart(TrayPlace place)
{
    const std::optional<size_t> index = indexOf(place);
    if (!index)
        return false;
    if (!m_state.trays[*index].isInUse() && !m_work[*index].isStarting) {
        // With StartChannel 33 and Combined 1, channel 34 gives 1 % 2 = 1 and becomes Empty, while
        // channel 35 gives 0 and stays.
        const formats::TTrayPos location = m_state.trays[*index].place;
        for (const int channel : channelsOf(Target::of(place))) {
            Cell &emptied = cell(channel);
            // Apart from the state and the mark as bad, the cell falls back to its defaults, with
            // its old voltage checks.
            emptied = {.state = emptied.state, .faultEnd = quint8(0), .MarkBad = emptied.MarkBad};
            // It charges the cell of another channel. The tester may still show the groups before.
            if ((channel - location.StartChannel) % (location.Combined + 1) != 0)
                emptied.CellState = Empty;
        }
        storeMarks();
        lookAt(*index, platform::InstanceLock::isHeld("TPowerFailForm"));
    }
    publish();
    return true;
}

// Each refusal and each result is reported through `done`. The checks run first and change
// nothing; the cells are marked only once at least one of them can start.
void Supervisor::start(TrayPlace place, const TrayStart &start, const std::function<void(StartOutcome)> &done)
{
    const std::optional<size_t> index = indexOf(place);
    if (!index || !m_state.trays[*index].isReady() || m_work[*index].isStarting)
        return done({StartResult::Failed, "Tray location must be ready."});
    if (m_isLayoutChanging)
        return done({StartResult::Failed, "The system layout is being set. Please start the tray again."});
    std::vector<int> ready, leftOut;
    for (const int channel : channelsOf(Target::of(place))) {
        const Cell &asked = cell(channel);
        // A cell with a CellState was not asked for. One that was asked for but can't start is
        // left out and becomes Empty below.
        if (asked.CellState != 0)
            continue;
        if (!asked.mayStart() || m_state.isOutOfUse(m_state.trays[*index].place, channel))
            leftOut.push_back(channel);
        else
            ready.push_back(channel);
    }
    if (ready.empty())
        return done({StartResult::Failed, nothingToStart});
    for (const int channel : leftOut)
        cell(channel).CellState = Empty;
    // Until the files are done this keeps out a second start, a new layout and the clearing in
    // prepareStart().
    m_work[*index].isStarting = true;
    // The file work gets copies, because the state may change while it runs. The cell status is
    // taken after the left out cells were marked, so the stored file shows them as Empty.
    m_ports.toFiles([=, this, settings = m_settings, tray = m_state.trays[*index].place,
                     cells = cellStatusOf(m_state.trays[*index])] {
        Result<ComposedTray> composed = composeTray(settings, tray, start);
        StartOutcome outcome{StartResult::Failed, composed ? QString() : composed.error()};
        std::vector<CellStart> toStart;
        if (composed && !isCombinedFor(settings, tray, *composed)) {
            outcome.problem = "Its channels were still combined for another test or layout. If the tester "
                              "shows a test there, please reset it. Then start the tray again.";
            outcome.isCombinedOtherwise = true;
        } else if (composed && std::ranges::find_first_of(composed->cells, ready) == composed->cells.end()) {
            outcome.problem = nothingToStart; // the tray has no cell in the places of the others
        } else if (composed) {
            // Barcodes are numbered within the tray: channel 35 of a tray that begins at 33 has
            // index 2.
            for (const int channel : composed->cells)
                toStart.push_back({channel, start.cellBarcodes.value(channel - tray.StartChannel)});
            composed->file.cellStatus = cells;
            outcome = storeNewTray(settings, composed->file, start.run.TestName, toStart);
            // The tray has started all the same; the warning is logged and handed to `done` with
            // the outcome.
            if (outcome.result == StartResult::Started)
                outcome.problem = composed->warning;
        }
        m_ports.toSupervision([=, this] {
            if (outcome.result == StartResult::Started) {
                TrayRun run = start.run;
                run.ProcSteps = composed->file.stepCount();
                if (!outcome.problem.isEmpty())
                    m_ports.log(outcome.problem);
                started(place, std::move(run), toStart);
            } else if (const auto refused = indexOf(place)) {
                // This also drops the mark of a stop that came in meanwhile, since there is no run
                // for it to end.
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
    // A stop that came during the file work could only leave its mark, so it is carried out now
    // that the run is known. isStarting must be false by then, or stop() would just set the mark
    // again.
    if (std::exchange(work.isStopped, false))
        return stop(Target::of(place));
    // Cells that were given a CellState during the file work no longer start.
    std::erase_if(cells, [&](const CellStart &start) { return cell(start.channel).CellState != 0; });
    work.toStart = std::move(cells);
    if (!work.isHeld)
        closeContacts(*index);
    publish();
}

void Supervisor::takeRuns(const std::vector<ActiveTray> &active)
{
    for (const ActiveTray &tray : active) {
        // A tray that already has its run is passed over, so its waiting cells aren't replaced or
        // held again.
        if (!takeRun(m_state, tray))
            continue;
        if (!tray.problem.isEmpty())
            m_ports.log(tray.problem);
        hold(tray.place, tray.unstarted);
    }
}

void Supervisor::hold(TrayPlace place, std::vector<CellStart> cells)
{
    const std::optional<size_t> index = indexOf(place);
    // Cells with a CellState go first, so that the log counts just those that a resume would
    // start.
    std::erase_if(cells, [&](const CellStart &start) { return cell(start.channel).CellState != 0; });
    if (!index || cells.empty())
        return;
    m_ports.log(QString("Tray %1: %2 cells are not started yet. Resume the tray to start them.")
                    .arg(m_state.trays[*index].place.TrayPosNo)
                    .arg(cells.size()));
    m_work[*index].toStart = std::move(cells);
    m_work[*index].isHeld = true;
}

void Supervisor::startCells(size_t index)
{
    // The list is emptied as it is taken, so a second call can't start the same cells again.
    std::vector<CellStart> cells = std::exchange(m_work[index].toStart, {});
    // Marked while they waited.
    std::erase_if(cells, [&](const CellStart &start) { return cell(start.channel).MarkBad; });
    if (cells.empty())
        return;
    // The launches must be entered first, since setResting() ignores a channel that it doesn't
    // find.
    m_launches.add(cells);
    for (const int channel : std::exchange(m_work[index].toRest, {}))
        m_launches.setResting(channel, true);
    // Gives the tester 5 s before the first question about these cells.
    m_nextStartCheck = m_now + 5s;
    const Tray &tray = m_state.trays[index];
    m_ports.toFiles([this, cells, settings = m_settings, run = tray.run,
                     fileName = formats::formationFileName(tray.run.TestName, tray.place.TrayPosNo)] {
        // The start list is removed only after the command files were written without a problem;
        // otherwise it stays as the record of the cells that are yet to start.
        const QStringList problems = writeCommandFiles(settings, cells, run.ProcName, run.TestName);
        if (problems.isEmpty())
            removeStartList(settings.SystemPath, fileName);
        m_ports.toSupervision([this, problems] { std::ranges::for_each(problems, m_ports.log); });
    });
}

// The tester refuses a cell, or drops those behind a failed one, and says so in its folder or only in its
// log.
void Supervisor::askForUnformed()
{
    // Cells that run by now are dropped before the question, so the served starts are read just
    // for the rest.
    m_launches.forgetRunning(m_state.cells);
    const std::vector<int> channels = m_launches.channels();
    if (channels.empty() || m_now < m_nextStartCheck)
        return;
    // Questions are 5 s apart and takeRefused() needs two idle looks, so a refusal is reported 10
    // s after the start at the earliest.
    m_nextStartCheck = m_now + 5s;
    m_ports.toFiles([this, channels, folder = m_settings.remoteFolder()] {
        m_ports.toSupervision([this, served = servedStarts(folder, channels)] {
            // The answer is weighed against the cells as they are when it arrives. Channels with
            // the same reason share one message.
            for (const auto &[reason, refused] : m_launches.takeRefused(served, m_state.cells)) {
                std::vector<qint64> numbers;
                for (const int channel : refused)
                    numbers.push_back(m_settings.shownNumber(channel));
                m_ports.log(QString("Not started: %1. %2")
                                .arg(platform::namedByNumber("channel", numbers),
                                     reason.isEmpty() ? noReason : reason));
            }
        });
    });
}

} // namespace formation
