/*
 * Measures what remote control costs the tester: the time for a bulk status, the time to fetch a
 * large file, and the longest gap in the polling of a board while clients keep the tester busy.
 * The status request goes straight to its handler. The other programs run through runOutside,
 * which puts the client on a second thread while the tester's events are processed on this one.
 */
#include "benchmarks/figures.h"
#include "benchmarks/pollgap.h"
#include "engine/remote/requests/dispatch.h"
#include "platform/files/paths.h"
#include "records/position.h"
#include "testing/bench/remotetester.h"

#include <QEventLoop>
#include <QFile>

using namespace std::chrono_literals;
using namespace test;

namespace {

// The client on a thread of its own, as another program would be, beside the tester's event loop.
void runOutside(const std::function<void(RemoteClient &)> &program)
{
    // Declared before the thread, so that the thread is joined before the loop goes away. The end
    // is posted and not called directly, because a quit that comes before exec has no effect.
    QEventLoop loop;
    const std::jthread outside([&] {
        RemoteClient client;
        program(client);
        platform::postToUi([&] { loop.quit(); });
    });
    loop.exec();
}

TEST(Remote, AnswersTheBulkStatus)
{
    constexpr int requests = 1000;
    RemoteTester tester({.channels = 48});
    tester.openRemoteControl();
    const auto request = records::remote::message(records::remote::Request::BulkStatus, 0, 48);
    const double seconds = bench::secondsOf([&] {
        for (int count = 0; count < requests; ++count)
            bench::keep(engine::remote::HandleRemoteRequest(request, {}));
    });
    bench::report("remote: bulk status of 48 channels", seconds / requests * 1e6, 100, "µs");
}

TEST(Remote, HandsOutALargeFile)
{
    constexpr qsizetype size = 40'000'000;
    RemoteTester tester;
    tester.addBoard();
    tester.switchOn();
    putFile(tester.sysPath + "\\Archive\\Large.001", QByteArray(size, 'x'));
    qsizetype received = 0;
    const auto fetch = [&](RemoteClient &client) {
        Packet request = Packet(1, 7).put(8, "\x02\x01\x09").put(12, "Large.001");
        // The first round sends the request with the file's name and leaves the follow-up in its
        // place, which later rounds send again. An answer holds 4 bytes before its data, and fewer
        // than 500 bytes of data end the loop. As 40,000,000 is a multiple of 500, 80,000 full
        // answers are followed by an empty one.
        for (int count = 500; count == 500; received += count)
            count = client.ask(std::exchange(request, Packet(1, 7).put(8, "\x02\x04"))).length() - 4;
    };
    // Run once, since the received bytes add up across runs.
    const double seconds = bench::secondsOf([&] { runOutside(fetch); }, 1);
    EXPECT_EQ(received, size);
    bench::report("remote: fetching a file of 40 MB", seconds, 15, "s");
}

TEST(Remote, KeepsTheBoardsPolled)
{
    RemoteTester tester({.channels = 16});
    tester.settings.MaxPingRate = 100;
    tester.settings.SMB3_Boards = 1;
    tester.addBoard();
    // The gap is read on this second board, while the set points go to channels 0 to 3.
    simulator::SimulatedBoard &bystander = tester.addBoard();
    tester.addSmartBatteryBoard();
    const QString archive = platform::nativePath(tester.sysPath + "\\Archive");
    for (int number = 0; number < 60'000; ++number)
        ASSERT_TRUE(QFile(archive + QString("/Cell %1.001").arg(number)).open(QFile::WriteOnly));
    tester.switchOn();
    tester.positions[7].SMBbrd = 1;
    for (quint16 channel = 0; channel < 4; ++channel) {
        ASSERT_EQ(RemoteClient().ask(tester.startDirect(channel, 1)).result(), 0);
        // Current has to flow in the four channels before a gap is measured.
        ASSERT_TRUE(tester.flows(channel, 1));
    }
    const auto gapWhile = [&](const char *name, const std::function<void(RemoteClient &)> &program) {
        bench::report(name, bench::longestPollGapMs(bystander, [&] { runOutside(program); }), 50, "ms");
    };
    gapWhile("remote: poll gap with 4 channels at 10 set points a second", [](RemoteClient &client) {
        auto next = std::chrono::steady_clock::now();
        for (int round = 0; round < 50; ++round) {
            // The set point rises by 0.01 each round, from 1.00 to 1.49, and the direction changes
            // every five rounds, so no order repeats the one before it.
            for (quint16 channel = 0; channel < 4; ++channel)
                client.ask(
                    RemoteTester::setOutput(channel, 1 + float(round) / 100, round % 10 < 5 ? 'C' : 'D'));
            // Sleeping until a fixed moment keeps ten rounds a second, however long the answers
            // took.
            std::this_thread::sleep_until(next += 100ms);
        }
    });
    gapWhile("remote: poll gap while a scan list is saved", [](RemoteClient &client) {
        EXPECT_EQ(client.ask(Packet(7, 23, 7, 1)).length(), 1);
        // Keeps the measurement open after the answer, so that work the tester does later still
        // counts.
        std::this_thread::sleep_for(500ms);
    });
    gapWhile("remote: poll gap while 60,000 files are listed", [](RemoteClient &client) {
        // The count is read as 16 bits, which hold at most 65,535, so the number of files has to
        // stay below that.
        EXPECT_EQ(client.ask(Packet(1, 5).put(8, "\x02")).at<quint16>(10), 60'000);
    });
}

} // namespace
