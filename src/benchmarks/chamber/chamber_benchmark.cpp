/*
 * Runs the chamber controller against 255 chambers, simulated in this same process, and measures
 * its pace, its load and its memory. Plant starts the simulated chambers and notes when each was
 * last read, while askForReadings plays the tester that keeps requesting readings. After 15 s of
 * running in, the test takes its starting values, lets 30 s pass and compares. Since simulation
 * and controller share a process, their threads are told apart by a list made before the
 * controller starts.
 */
#include "benchmarks/figures.h"
#include "chamber/tests/bench/bench.h"
#include "simulator/chamber/modbuschamber.h"

#include <filesystem>
#include <fstream>
#include <malloc.h>
#include <set>

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using simulator::ModbusChamber;

constexpr int chamberCount = 255;
constexpr quint16 port = 502;

quint32 addressOf(int chamber)
{
    // Chamber 199 becomes host 200 of this network, chamber 200 host 1 of the next and chamber 255
    // host 56 there. Adding 1 keeps clear of host 0.
    constexpr quint32 network = 0xC0A87E00; // 192.168.126.0, and the next for those above 200
    constexpr int each = 200;
    return network + quint32(chamber / each) * 256 + quint32(chamber % each) + 1;
}

// Of four chambers one is dead: it takes the connection and says nothing, or isn't there at all.
bool isDead(int chamber)
{
    return chamber % 4 == 0;
}
// The multiples of 8 are absent; the other multiples of 4 are there but silent. Of 255 chambers
// that makes 31 absent and 32 silent, so 192 answer.
bool isThere(int chamber)
{
    return chamber % 8 != 0;
}

class Plant
{
public:
    Plant()
    {
        for (int number = 1; number <= chamberCount; ++number) {
            if (!isThere(number))
                continue;
            m_chambers.push_back(test::must(simulator::SimulatedChamber<ModbusChamber>::start(
                addressOf(number), simulator::Peer::Ports{.tcp = {port}}, 65)));
            m_chambers.back()->with([&](auto &peer) {
                peer.faults.silent = isDead(number);
                // Wraps the handler that the unit already has and calls it at the end, so that the
                // unit still answers as before. The reference to the watch stays good because a
                // std::map doesn't move its entries when others are added.
                peer.unit.onRead = [&watch = m_watches[number], show = peer.unit.onRead](quint16 address) {
                    const auto now = Clock::now();
                    // The exchange gives the time of the reading before and stores this one, so
                    // the difference is the gap that has just ended.
                    watch.longest = std::max(watch.longest, now - std::exchange(watch.last, now));
                    show(address);
                };
            });
        }
    }

    void beginMeasuring()
    {
        // Also empties what the units have collected, so that it doesn't count in the memory taken
        // as the starting value.
        forgetRequests();
        for (auto &[number, watch] : m_watches)
            watch = {.last = Clock::now()};
    }
    double longestWithoutReading()
    {
        forgetRequests(); // also lets us read what their threads wrote
        Clock::duration longest{};
        // A gap that is still open has not reached `longest` yet, so the time since the last
        // reading counts too. Without it, a chamber that is no longer read at all would go
        // unnoticed. For a silent chamber the open gap is left out, and absent ones have no watch.
        for (const auto &[number, watch] : m_watches)
            longest = std::max({longest, watch.longest, isDead(number) ? 0s : Clock::now() - watch.last});
        return std::chrono::duration<double>(longest).count();
    }

private:
    struct Watch {
        Clock::time_point last = Clock::now();
        Clock::duration longest{};
    };

    void forgetRequests()
    {
        for (const auto &chamber : m_chambers) {
            chamber->with([](auto &peer) {
                peer.unit.heard = {};
                peer.unit.units = {};
            });
        }
    }

    // Declared before the chambers and so destroyed after them, since their handlers refer to
    // these entries.
    std::map<int, Watch> m_watches;
    std::vector<std::unique_ptr<simulator::SimulatedChamber<ModbusChamber>>> m_chambers;
};

QByteArray settings()
{
    QString text = QString("[General_Settings]\nMaxChambers=%1\n").arg(chamberCount);
    for (int number = 1; number <= chamberCount; ++number) {
        text += QString("[%1]\nIP_Address=%2\n")
                    .arg(formats::chamberSection(number), platform::addressText(addressOf(number)));
    }
    return text.toLatin1();
}

// Linux lists each thread of a process as a directory here, so the paths serve as names of the
// threads.
std::set<std::string> threads()
{
    std::set<std::string> names;
    for (const auto &task : std::filesystem::directory_iterator("/proc/self/task"))
        names.insert(task.path());
    return names;
}

// The processor time of all threads but `others`.
double secondsOfProcessor(const std::set<std::string> &others)
{
    double seconds = 0;
    for (const std::string &task : threads()) {
        double nanoseconds = 0;
        // The first number in schedstat is the time that the thread has spent on a processor, in
        // nanoseconds. A thread that has ended since the listing has no file to open and adds
        // nothing.
        if (!others.contains(task) && std::ifstream(task + "/schedstat") >> nanoseconds)
            seconds += nanoseconds / 1e9;
    }
    return seconds;
}

// With what each of the many threads keeps of freed blocks, which grows for a while.
double megabytesInUse()
{
    return double(mallinfo2().uordblks) / 1e6;
}

// As a tester with a test on each chamber.
void askForReadings(test::ChamberBench &bench, std::chrono::seconds time)
{
    using namespace records::EVFlag;
    for (const auto end = Clock::now() + time; Clock::now() < end;) {
        for (int number = 1; number <= chamberCount; ++number) {
            // Takes back the last reading and asks for a new one, twice a second for each chamber,
            // whether or not it has answered.
            bench.share.flags(number) &= ~ReadingValid;
            bench.share.flags(number) |= ReadRequest;
        }
        // Taken in each round and dropped, since nothing here looks at it.
        bench.controller->host().journal.take();
        test::processEventsFor(500ms);
    }
}

TEST(ChamberController, KeepsUpWith255ChambersOfWhichAQuarterIsDead)
{
    Plant plant;
    // Listed after the simulated chambers have started and before the controller has, so that
    // neither their threads nor this one count in the load.
    const auto others = threads();
    test::ChamberBench bench({.type = 65, .settings = settings(), .haste = 1});
    askForReadings(bench, 15s);

    plant.beginMeasuring();
    // The result is dropped: it belongs to the 15 s of running in.
    bench.controller->takeLongestDelay();
    const double memory = megabytesInUse(), processor = secondsOfProcessor(others);
    const auto start = Clock::now();
    askForReadings(bench, 30s);
    const double seconds = std::chrono::duration<double>(Clock::now() - start).count();
    // Processor time over real time: 3 s in 30 s are 10 % of a core. Threads that the controller
    // starts later count as well, since they aren't among `others`.
    const double load = 100 * (secondsOfProcessor(others) - processor) / seconds;
    const double delay =
        std::chrono::duration<double, std::milli>(bench.controller->takeLongestDelay()).count();
    // Called before the memory is read again, because it also empties what the simulated chambers
    // have collected in the meantime.
    const double longest = plant.longestWithoutReading();

    bench::report("255 chambers, a quarter dead: longest without a reading", longest, 10, "s");
    bench::report("255 chambers, a quarter dead: the latest cycle", delay, 100, "ms");
    bench::report("255 chambers, a quarter dead: load of a core", load, 10, "%");
    bench::report("255 chambers, a quarter dead: memory gained in 30 s", megabytesInUse() - memory, 0.5,
                  "MB");
}

} // namespace
