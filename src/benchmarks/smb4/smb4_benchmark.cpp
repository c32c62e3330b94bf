/*
 * Measures how SMB4 traffic and the polling of the boards get on with each other in one event
 * loop. One test loads the servers with scans and takes throughput, losses, heap growth and the
 * longest poll gap over the same run; the other makes every server vanish and takes the poll gap
 * alone. Both switch the tester on first and then give every position a draft, because the wait in
 * setUpEveryPosition ends only once each position has a value.
 */
#include "benchmarks/figures.h"
#include "benchmarks/pollgap.h"
#include "engine/devices/smb4/link/linkstate.h"
#include "testing/bench/smb4tester.h"

#include <malloc.h>

using namespace engine::devices::smb4;
using namespace std::chrono_literals;
using namespace test;
using simulator::Smb4Server;

namespace {

void setUpEveryPosition()
{
    PositionDraft draft = Smb4Tester::draftWith({});
    // Each register is asked for in a draft of its own, and that draft's first field is added to
    // the shared one.
    for (int reg = 0; reg < records::smbMaxFields; ++reg)
        draft.fields.push_back(Smb4Tester::draftWith({reg}).fields.front());
    const int positions = boardCount() * positionsPerBoard;
    for (int row = 0; row < positions; ++row)
        must(applyPosition(placeOfRow(row), draft));
    // Applying a draft doesn't yet mean that values come in. Waiting for one value at every
    // position keeps the start-up out of the measurements.
    for (int row = 0; row < positions; ++row) {
        const Place place = placeOfRow(row);
        ASSERT_TRUE(
            eventually([&] { return GetSMB4WordVal(place.board, place.position, 0x16, 0x3F).has_value(); }));
    }
}

// Scans that were sent and not handled, once the servers have paused. They go on with `period`.
qint64 backlogThen(Smb4Tester &tester, std::chrono::microseconds period)
{
    qint64 sent = 0;
    // All servers pause before any counter is read. The 300 ms then let scans under way be
    // handled, so that what remains of the difference is lost and not merely late.
    for (const auto &server : tester.servers)
        server->with([](Smb4Server &board) { board.scanPeriod = 0us; });
    processEventsFor(300ms);
    // Read before the loop below sets the servers going again, or new scans would count as handled
    // but not as sent.
    const qint64 handled = linkState().transport->receiver().handledScans();
    for (const auto &server : tester.servers) {
        sent += server->with([&](Smb4Server &board) {
            board.scanPeriod = period;
            return board.scansSent();
        });
    }
    return sent - handled;
}

TEST(Smb4, TakesTwentyThousandScansASecond)
{
    Smb4Tester tester(4);
    tester.settings.MaxPingRate = 100; // a poll on every tick
    tester.switchOn();
    setUpEveryPosition();
    // The counters run on from the start, so whatever was lost during the setup is subtracted from
    // the final count.
    const qint64 lostBefore = backlogThen(tester, 2300us);
    const qint64 handledBefore = linkState().transport->receiver().handledScans();
    processEventsFor(1s);
    // Taken after one second under load, so memory claimed when the load sets in doesn't count as
    // growth.
    const auto memoryBefore = double(mallinfo2().uordblks);
    const double gap = bench::longestPollGapMs(*tester.simulatedBoards[0], [] { processEventsFor(9s); });
    const double grown = double(mallinfo2().uordblks) - memoryBefore;
    const qint64 lost = backlogThen(tester, 0us) - lostBefore;
    const auto handled = double(linkState().transport->receiver().handledScans() - handledBefore);

    // The load lasts 1 s + 9 s, which is 10e6 us. With 200,000 scans handled that gives 50 us for
    // each, the goal, or 20,000 a second.
    bench::report("SMB4, time between scans of 64 fields", 10e6 / handled, 50, "us");
    bench::report("SMB4, scans lost", double(lost), 0, "");
    bench::report("SMB4, memory gained under load", grown / 1024, 256, "kB");
    bench::report("SMB4, longest gap between polls under load", gap, 50, "ms");
}

TEST(Smb4, DeadServersHoldUpNoPoll)
{
    Smb4Tester tester(4);
    tester.settings.MaxPingRate = 100; // a poll on every tick
    tester.switchOn();
    setUpEveryPosition();
    // The servers vanish only after every position has delivered, so the engine loses connections
    // that were in use.
    for (const auto &server : tester.servers)
        must(server->vanish());
    bench::report("SMB4, longest gap between polls with every server dead",
                  bench::longestPollGapMs(*tester.simulatedBoards[0], [] { processEventsFor(8s); }), 50,
                  "ms");
}

} // namespace
