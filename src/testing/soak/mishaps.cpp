/*
 * Causes one mishap at a time and keeps a record of when it began and when its consequences should
 * be over. strike() draws a kind from a shuffled deck, cause() carries it out and undoes it where
 * that is needed, and board faults go on to disturbBoard(). The records then answer whether a
 * disturbance in some period is explained and since when the tester has survived every kind. They
 * are shared between threads under a mutex, while the deck and the random numbers are used without
 * one.
 */
#include "testing/soak/mishaps.h"

#include "testing/soak/laboratory/workload.h"
#include "testing/support.h"

namespace soak {
namespace {

// In the order of Kind, whose value is the index.
constexpr std::array<const char *, Mishaps::kindCount> names{
    "a board falls silent", "a board restarts",       "requests are lost",
    "replies come late",    "replies are doubled",    "replies are short",
    "replies are foreign",  "the disk is full",       "the clock jumps",
    "the power fails",      "the tester is killed",   "the programs beside the tester are killed",
    "a chamber is lost",    "the disk is nearly full"};

// How long the tester may be busy with the consequences
constexpr double afterReplies = 1, afterRestart = 20, afterPowerFailure = 15, afterKill = 10,
                 afterLowDisk = 40;

// The tester looks every ten seconds, and believes the third look.
constexpr double secondsUntilLowDiskStops = 45;

} // namespace

const char *Mishaps::nameOf(Kind kind)
{
    return names.at(kind);
}

Mishaps::Mishaps(const Plan &plan, Hardware &hardware, Desktop &desktop, Disk &disk, const Client &client)
    : m_plan(plan),
      m_hardware(hardware),
      m_desktop(desktop),
      m_disk(disk),
      m_client(client),
      m_random(plan.seed)
{}

// A full deck holds each kind once, so none comes again before the others have had their turn. A
// kind that isn't allowed now is dropped until the next deck.
void Mishaps::strike(const std::function<bool(Kind)> &isAllowed, const std::function<void(double)> &wait)
{
    if (m_deck.empty()) {
        for (int kind = 0; kind < kindCount; ++kind)
            m_deck.push_back(Kind(kind));
        std::shuffle(m_deck.begin(), m_deck.end(), m_random);
    }
    const Kind kind = m_deck.back();
    m_deck.pop_back();
    if (!isAllowed(kind))
        return;

    tell(nameOf(kind));
    std::unique_lock lock(m_mutex);
    // The end stays open for now, so that explains() already covers a mishap that is still going
    // on.
    m_records.push_back({kind, {now(), std::numeric_limits<double>::max()}});
    // cause() waits for seconds, and readers would be held up for as long if the lock were kept.
    lock.unlock();
    const double aftermath = cause(kind, wait);
    lock.lock();
    // The last record is still this one, provided that only one thread calls strike().
    m_records.back().period.to = now() + aftermath;
}

// Returns the seconds of its aftermath.
double Mishaps::cause(Kind kind, const std::function<void(double)> &wait)
{
    constexpr int day = 86'400;
    const auto setSupplyFails = [this](bool fails) {
        m_hardware.boards.front()->with([&](simulator::Board &board) { board.supplyFails = fails; });
    };
    switch (kind) {
    case FullDisk:
        m_disk.fillUpTo(0);
        wait(3);
        m_disk.makeRoom();
        return afterReplies;
    case LowDisk:
        m_disk.fillUpTo(4'000'000);
        wait(secondsUntilLowDiskStops);
        // Looked up before room is made, because the tester may let channels go on afterwards. The
        // time handed over is about when the disk became low, so a channel asked to run later
        // isn't held against the tester.
        m_runsOnLowDisk << stillRunning(now() - secondsUntilLowDiskStops);
        m_disk.makeRoom();
        return afterLowDisk;
    case ClockJump:
        // Up to two days back or forward.
        m_desktop.shiftClock(m_random.bounded(-2 * day, 2 * day));
        return 0;
    case PowerFailure:
        setSupplyFails(true);
        wait(2);
        setSupplyFails(false);
        // Half a second for each channel on top of the 15: 16 boards give 15 + 64 = 79 s, as long
        // as the client leaves 128 channels to the tester after a power failure.
        return afterPowerFailure + 0.5 * BoardLedger::positions * double(m_hardware.boards.size());
    case Kill:
        m_desktop.programs.kill(Program::Tester);
        wait(1);
        m_desktop.startTester();
        return afterKill;
    case KillOthers:
        // The wait follows each program, the spared tester too, so the kills are spread out.
        for (const Program program : allPrograms) {
            if (program != Program::Tester)
                m_desktop.programs.kill(program);
            wait(0.2);
        }
        return 0;
    case LostChamber: {
        auto &chamber = *m_hardware.chambers[m_random.bounded(chambers)];
        test::must(chamber.vanish());
        wait(2);
        test::must(chamber.reappear());
        return 0;
    }
    default:
        return disturbBoard(kind, wait);
    }
}

// Without those at an analyzer, whose boards wait however the analyzer stands, and those whose start or
// resume the tester may have served only after it had stopped all others.
QStringList Mishaps::stillRunning(double since) const
{
    QStringList channels;
    for (int channel = 0; channel < m_plan.channels; ++channel) {
        if (workOf(channel, m_plan) != Work::Impedance && m_client.askedToRunAt(channel) < since
            && m_hardware.isRunning(channel))
            channels << QString("channel %1 at %2 s").arg(channel + 1).arg(now());
    }
    return channels;
}

// A restart happens in a moment and only its aftermath counts. The other faults are switched on,
// left for a while and switched off again.
double Mishaps::disturbBoard(Kind kind, const std::function<void(double)> &wait)
{
    const int number = m_random.bounded(int(m_hardware.boards.size()));
    simulator::SimulatedBoard &board = *m_hardware.boards[number];
    tell(QString("  on board %1").arg(number + 1));
    if (kind == BoardRestart) {
        board.with([](simulator::Board &each) { each.reset(); });
        return afterRestart;
    }
    // 1 to 7 for the kind that was drawn and 0 for the others, so one fault acts alone.
    const auto some = [&](Kind wanted) { return kind == wanted ? m_random.bounded(1, 8) : 0; };
    board.setFaults({.silent = kind == SilentBoard,
                     .lostRequests = some(LostRequests),
                     .lateReplies = some(LateReplies),
                     .bursts = some(DoubledReplies),
                     .shortReplies = some(ShortReplies),
                     .foreignReplies = some(ForeignReplies)});
    // A silent board stays so for 1 to 5 whole seconds.
    wait(kind == SilentBoard ? m_random.bounded(1, 6) : 1.5);
    board.setFaults({});
    return afterReplies;
}

bool Mishaps::explains(Period period) const
{
    const std::scoped_lock lock(m_mutex);
    // The boards are polled whatever stands beside the tester.
    return std::ranges::any_of(m_records, [&](const Record &record) {
        // One shared moment is enough, and the aftermath counts as part of the mishap's period.
        return record.kind != KillOthers && record.kind != LostChamber && record.period.touches(period);
    });
}

std::vector<double> Mishaps::momentsOf(Kind kind) const
{
    const std::scoped_lock lock(m_mutex);
    std::vector<double> moments;
    for (const Record &record : m_records) {
        if (record.kind == kind)
            moments.push_back(record.period.from);
    }
    return moments;
}

// The time by which each kind has happened and ended at least once since the tester was last
// killed. It is infinite while a kind is missing, and the largest finite number while the only
// mishap of some kind is still open.
double Mishaps::allSurvivedSince() const
{
    constexpr double never = std::numeric_limits<double>::infinity();
    std::array<double, kindCount> firstEnds;
    firstEnds.fill(never);
    const std::scoped_lock lock(m_mutex);
    for (const auto &[kind, period] : m_records) {
        if (kind == Kill) { // which spares the programs beside the tester
            const double othersKilled = firstEnds[KillOthers];
            // The killed tester's survivals don't count for the new one, so the other kinds have
            // to happen again. The kill itself is entered below, with the end of its aftermath.
            firstEnds.fill(never);
            firstEnds[KillOthers] = othersKilled;
        }
        // The earliest end of each kind counts; the latest of these is the answer. If the last
        // kind first ended at 500 s and the others before, the result is 500.
        firstEnds[kind] = std::min(firstEnds[kind], period.to);
    }
    return std::ranges::max(firstEnds);
}

} // namespace soak
