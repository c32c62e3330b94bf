/*
 * Carries out a soak run and judges it. The main thread starts the tester, lets mishaps strike,
 * operates the desktop and looks at the programs, while one thread suspends channels and another
 * notes processor times. Both have ended before the hardware is switched off, the programs are
 * killed and the files are audited. The gaps in polling, the growth and the alarms are judged
 * last, from what was gathered on the way, and the findings collect in m_outcome.
 */
#include "testing/soak/soak.h"

#include "platform/files/paths.h"
#include "testing/soak/alarms.h"
#include "testing/soak/audit.h"
#include "testing/soak/laboratory/client.h"
#include "testing/soak/mishaps.h"
#include "testing/soak/programs/processoruse.h"
#include "testing/soak/programs/usage.h"

namespace soak {
namespace {

constexpr double secondsBetweenStops = 1;
constexpr double stopPatience = 12; // longer than a board is silent or needs for a restart
constexpr double longestStartUp = 120;
constexpr double longestFirstLoads = 900;  // of 512 channels, on a busy machine
constexpr double secondsBetweenLooks = 90; // into the viewers
// Shorter gaps aren't told, but still count for the longest one. Gaps that begin closer together
// than this are told as one.
constexpr double toldGap = 0.06;
constexpr std::chrono::minutes timeForChamberCycle{8}; // a minute, with all that interrupts it
constexpr double secondsUntilStarted = 60; // until tester and operator have missed what is gone

class Run
{
public:
    Run(const Plan &plan, Disk &disk)
        : m_plan(plan),
          m_ledgers(plan.channels / BoardLedger::positions),
          m_hardware(std::in_place, plan, m_ledgers),
          m_client(plan),
          m_mishaps(plan, *m_hardware, m_desktop, disk, m_client)
    {}

    Outcome carryOut();

private:
    void switchOn();
    void endure();
    void wait(double seconds);
    void look();
    void awaitAllPrograms();
    void keepChannelsBusy(const std::stop_token &stop);
    void watchProcessor(const std::stop_token &stop);
    void judge(const Client::Stop &stop);
    void judgeGaps(double end);
    void judgeExtent();

    Plan m_plan;
    std::vector<BoardLedger> m_ledgers;
    // Optional so that it can be switched off before the rest. judge() uses it unchecked on the
    // client's thread, which therefore has to end first.
    std::optional<Hardware> m_hardware;
    Desktop m_desktop;
    Alarms m_alarms;
    Client m_client;
    // Keeps references to the hardware, the desktop and the client, so it is declared after them
    // and mustn't strike once the hardware is gone.
    Mishaps m_mishaps;
    Period m_period;
    UsageRecord m_usage;
    std::vector<Period> m_testerWork; // of the thread that polls
    std::vector<Period> m_waits;      // for a processor, of whoever may keep that thread waiting
    Outcome m_outcome;
};

Outcome Run::carryOut()
{
    switchOn();
    {
        // Both threads are told to stop and are joined at the end of this block. What they have
        // recorded, such as m_waits, has no lock and may be read only after that.
        const std::jthread client([this](const std::stop_token &stop) { keepChannelsBusy(stop); });
        const std::jthread watch([this](const std::stop_token &stop) { watchProcessor(stop); });
        endure();
    }
    awaitAllPrograms();
    wait(1); // so that every board hears another poll
    const QString remains = qEnvironmentVariable("TREVIK_SOAK_REMAINS");
    if (!remains.isEmpty())
        m_desktop.savePicture(platform::nativePath("C:\\Screen.png"));

    std::vector<double> kills = m_mishaps.momentsOf(Mishaps::Kill);
    const double end = now();
    // A run of 80 minutes needs 10 cycles.
    if (m_hardware->chamberCycles() < m_plan.length / timeForChamberCycle)
        m_outcome.neverCameAbout << "enough cycles in each chamber";
    m_hardware.reset();
    wait(2);
    // The programs must not write any more while the files are copied and audited.
    for (const Program program : allPrograms)
        m_desktop.programs.kill(program);
    if (!remains.isEmpty())
        QProcess::execute("cp", {"-rT", platform::nativePath("C:\\"), remains});

    m_outcome.testsStarted = m_client.testsStarted();
    m_outcome.runsOnLowDisk = m_mishaps.runsOnLowDisk();
    auditFiles(m_plan, m_ledgers, kills, m_outcome);
    judgeGaps(end);
    // Growth counts from the time when the programs had been through every kind of mishap. If that
    // never came, the start is infinite and so is the growth.
    for (const Program program : allPrograms)
        m_outcome.growth.push_back(m_usage.growthOf(program, m_mishaps.allSurvivedSince(), m_period.to));
    m_outcome.lostAlarms = m_alarms.findLost();
    m_outcome.alarmsArrived = m_alarms.arrived();
    // Comes last, since it reads the number of alarms set just above.
    judgeExtent();
    return m_outcome;
}

void Run::switchOn()
{
    m_desktop.startTester();
    // wait() calls look(), which fills in the crashes, so a program that ends during the start
    // cuts the waiting short.
    for (const double end = now() + longestStartUp; !m_client.isAnswered(); wait(0.2)) {
        if (now() > end || !m_outcome.crashes.isEmpty())
            throw std::runtime_error("The tester did not come up.");
    }
    wait(2);
}

// A short run has just the time for each mishap once. A long one rests in between, so that the polling shows.
// The programs are killed once, and then stay alive, so that their memory shows.
void Run::endure()
{
    for (const double end = now() + longestFirstLoads; !m_client.hasBegun(); wait(0.2)) {
        if (now() > end)
            throw std::runtime_error("Not every channel came to run its first test.");
    }
    const double length = double(m_plan.length.count());
    // Begins only when every channel has run a test, so judgeGaps() leaves the start-up out.
    m_period = {now(), now() + length};
    const double firstRound = m_plan.isLong() ? 0.3 * length : length;
    // Half of each mishap's share of the round, at most 20 s. With 14 kinds, a first round of 280
    // s gives 10 s, and one of 560 s or more gives 20 s.
    const double rest = std::min(20.0, firstRound / int(Mishaps::kindCount) / 2);
    // Low disk is for long runs only, and the two kinds of killing are allowed until they have
    // struck once.
    const auto isAllowed = [&](Mishaps::Kind kind) {
        return kind == Mishaps::LowDisk                               ? m_plan.isLong()
               : kind == Mishaps::Kill || kind == Mishaps::KillOthers ? m_mishaps.momentsOf(kind).empty()
                                                                      : true;
    };
    double nextLook = now() + secondsBetweenLooks;
    for (wait(rest); now() < m_period.to - rest; wait(rest)) {
        m_mishaps.strike(isAllowed, [this](double seconds) { wait(seconds); });
        if (now() > nextLook) {
            m_outcome.outdatedViewers << m_desktop.findOutdatedViewers();
            nextLook = now() + secondsBetweenLooks;
        }
    }
    // Fills up the period. If the last mishap took longer than what was left, the time is negative
    // and wait() returns at once.
    wait(m_period.to - now());
}

void Run::wait(double seconds)
{
    constexpr double beat = 0.7;
    for (const double end = now() + seconds; now() < end; pause(0.05)) {
        // look() adds the sample whose time is checked here, so the beat carries over from one
        // call to the next: even waits of 0.2 s in a loop lead to a look about every 0.7 s. A long
        // plain pause() on this thread would stop both the looking and the operating.
        if (now() - m_usage.latest() < beat)
            continue;
        look();
        m_desktop.operate();
    }
}

void Run::look()
{
    for (const QString &crash : m_desktop.programs.look()) {
        tell(crash);
        m_outcome.crashes << crash;
    }
    // Comes after programs.look(), which has just brought the ids up to date; the alarms need the
    // notifier's as well.
    m_usage.add(m_desktop.programs);
    m_alarms.watch(m_desktop.programs.idOf(Program::Notifier));
    // carryOut() still waits after it has reset the hardware, and then there are no chambers to
    // look at.
    for (const QString &wrong : m_hardware ? m_hardware->lookAtChambers() : QStringList()) {
        tell(wrong);
        m_outcome.wrongTemperatures << wrong;
    }
}

void Run::awaitAllPrograms()
{
    const auto isMissing = [this](Program program) { return m_desktop.programs.idOf(program) == 0; };
    // wait() keeps look() going, and that is what finds the programs once they are back.
    for (const double end = now() + secondsUntilStarted;
         now() < end && std::ranges::any_of(allPrograms, isMissing);)
        wait(0.5);
    for (const Program program : allPrograms) {
        if (isMissing(program))
            m_outcome.neverCameAbout << QString("another start of %1").arg(Programs::nameOf(program));
    }
    m_outcome.outdatedViewers << m_desktop.findOutdatedViewers();
}

void Run::keepChannelsBusy(const std::stop_token &stop)
{
    std::deque<Client::Stop> stops;
    for (double nextStop = now(); !stop.stop_requested(); pause(0.1)) {
        // While the client can't serve, no stop is asked for and none is judged; those already
        // asked stay in the queue.
        if (!m_client.serve())
            continue;
        // With 64 channels, at most 8 stops are open at a time.
        if (now() > nextStop && std::ssize(stops) < m_plan.channels / 8) {
            if (const auto asked = m_client.suspendSomeChannel()) {
                nextStop = now() + secondsBetweenStops;
                stops.push_back(*asked);
            }
        }
        // The stops are in the order of asking, so if the first one still has time, so have the
        // others. Those whose patience hasn't run out when the thread ends are dropped without a
        // verdict.
        for (; !stops.empty() && now() > stops.front().askedAt + stopPatience; stops.pop_front())
            judge(stops.front());
    }
}

void Run::watchProcessor(const std::stop_token &stop)
{
    // A process's main thread has the id of the process: 812 gives "812/task/812".
    const auto mainThreadOf = [](qint64 id) { return QString("%1/task/%1").arg(id); };
    ProcessorUse screen(mainThreadOf(m_desktop.screenId()));
    std::optional<ProcessorUse> tester;
    // take() puts all the time since the last call right before the present moment. Asking every
    // few milliseconds keeps the periods close to where they belong.
    for (qint64 watchedId = 0; !stop.stop_requested(); pause(0.005)) {
        // A restarted tester has another id and needs a new file. The new object begins with the
        // totals of that moment, so nothing earlier is counted.
        if (const qint64 id = m_desktop.programs.idOf(Program::Tester); std::exchange(watchedId, id) != id)
            tester.emplace(mainThreadOf(id));
        const auto [worked, waited] = tester ? tester->take() : ProcessorUse::Times();
        m_testerWork.push_back(worked);
        m_waits.push_back(waited);
        m_waits.push_back(screen.take().waited);
    }
}

void Run::judge(const Client::Stop &stop)
{
    // A kill within a second of the request excuses it: for a stop asked at 50 s, a kill at 50.4 s
    // does, and one at 51 s doesn't.
    const auto tookItAlong = [&](double kill) { return kill > stop.askedAt && kill < stop.askedAt + 1; };
    ++m_outcome.stopsAsked;
    if (m_hardware->isRunning(stop.channel)
        && std::ranges::none_of(m_mishaps.momentsOf(Mishaps::Kill), tookItAlong)) {
        m_outcome.lostStops << QString("channel %1, asked at %2").arg(stop.channel + 1).arg(stop.askedAt);
        tell("not stopped: " + m_outcome.lostStops.back());
    }
    m_client.release(stop.channel);
}

// A gap counts without the time in which the polling thread, or the screen or simulated board that it waited
// for, had no processor.
void Run::judgeGaps(double end)
{
    std::vector<Period> waits = m_waits;
    for (BoardLedger &ledger : m_ledgers) {
        // The time since the last request isn't in the list yet. Without it, a board that heard
        // nothing more until the end would show no gap for that.
        ledger.gaps.push_back({ledger.lastRequest, end});
        waits.insert(waits.end(), ledger.waits.begin(), ledger.waits.end());
    }
    // The tester, the screen and the boards often wait at the same time. Merging keeps such time
    // from being taken off twice.
    waits = merged(std::move(waits));
    const std::vector<Period> work = merged(m_testerWork);

    struct Gap {
        double own;
        Period period;
        int board;
    };
    std::vector<Gap> gaps;
    for (int board = 0; board < std::ssize(m_ledgers); ++board) {
        for (const Period &each : m_ledgers[board].gaps) {
            // Cut to the judged period; a gap that lies wholly outside gets no positive length and
            // is dropped below.
            const Period gap{std::max(each.from, m_period.from), std::min(each.to, m_period.to)};
            // What counts is the length without the waits, but at least the time that the polling
            // thread itself worked, since others may have waited while it ran. A gap of 200 ms
            // with 150 ms of waits and 80 ms of work counts as 80 ms, not 50.
            if (gap.length() > 0 && !m_mishaps.explains(gap))
                gaps.push_back(
                    {std::max(gap.length() - shareIn(waits, gap), shareIn(work, gap)), gap, board});
        }
    }
    std::ranges::sort(gaps, std::greater(), &Gap::own);
    // Without a gap to measure, the result is infinite and not 0, which would look like perfect
    // polling.
    m_outcome.longestPollGapMs =
        gaps.empty() ? std::numeric_limits<double>::infinity() : 1000 * gaps.front().own;
    std::erase_if(gaps, [](const Gap &gap) { return gap.own < toldGap; });
    // Tells up to 12 groups, the worst first. Boards that fell silent together make one line: if
    // the worst gap begins at 10.00 s, one at 10.03 s goes with it, and one at 10.20 s is left for
    // another line. The worst gap matches itself, so the count is at least 1 and the loop moves
    // on.
    for (int told = 0; told < 12 && !gaps.empty(); ++told) {
        const Gap worst = gaps.front();
        const auto count = std::erase_if(
            gaps, [&](const Gap &gap) { return std::abs(gap.period.from - worst.period.from) < toldGap; });
        tell(QString::asprintf("board %d and %zu more heard nothing for %.0f ms from %.2f, %.0f ms of it for "
                               "want of a processor",
                               worst.board + 1, count - 1, worst.period.length() * 1000, worst.period.from,
                               (worst.period.length() - worst.own) * 1000));
    }
}

void Run::judgeExtent()
{
    for (int kind = 0; kind < Mishaps::kindCount; ++kind) {
        // A short run isn't blamed for the lack of a low disk, which endure() doesn't allow there.
        if (m_mishaps.momentsOf(Mishaps::Kind(kind)).empty() && (m_plan.isLong() || kind != Mishaps::LowDisk))
            m_outcome.neverCameAbout << Mishaps::nameOf(Mishaps::Kind(kind));
    }
    if (m_outcome.stopsAsked == 0)
        m_outcome.neverCameAbout << "a stop";
    if (m_plan.isLong() && m_outcome.alarmsArrived == 0)
        m_outcome.neverCameAbout << "an alarm";
}

} // namespace

Outcome run(const Plan &plan)
{
    tell(QString("%1 channels for %2 s with seed %3")
             .arg(plan.channels)
             .arg(plan.length.count())
             .arg(plan.seed));
    // Must outlive the Run, whose mishaps keep a reference to it.
    Disk disk(platform::nativePath("C:\\"));
    install(plan);
    return Run(plan, disk).carryOut();
}

} // namespace soak
