#include "nettools/boardloader/discovery.h"
#include "nettools/boardloader/downloadform.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "platform/network/udpsocket.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "simulator/r950/bootloaders.h"
#include "testing/windows/windows.h"

#include <QPlainTextEdit>
#include <QProcess>

namespace boardloader {
namespace {

using namespace std::chrono_literals;
using records::R950LoaderCommand;
using simulator::R950Processor;
using simulator::SimulatedR950Processor;
using test::eventually;
using test::must;
using testing::ContainsRegex;
using testing::HasSubstr;

constexpr quint32 network = 0xC0A87F00;
constexpr quint16 port = 16389;
constexpr Pace quick{.query = 100ms,
                     .identify = 300ms,
                     .begin = 300ms,
                     .block = 300ms,
                     .rest = 10ms,
                     .bricksAhead = 600ms,
                     .firstDiscovery = 1ms,
                     .statusCycle = 10ms,
                     .backgroundCycle = 100ms,
                     .beforeHiding = 200ms,
                     .countdown = 50ms,
                     .configurationCheck = 0ms};
const QString systemIni = "C:\\Trevik\\System\\Lab1\\System.ini";

TTrevikSystem install(const QByteArray &hardware, int systemType = 7)
{
    test::putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
    test::putFile(systemIni, "[System_Settings]\nSystemType=" + QByteArray::number(systemType)
                                 + "\n[Hardware_Configuration]\n" + hardware);
    return LoadSystem();
}

QByteArray imageFor(int product, int size = 1000)
{
    QByteArray image;
    for (int at = 0; at < size; ++at)
        image += char(at % 251 + product);
    return image;
}

QByteArray asReceived(const QByteArray &image)
{
    return image.leftJustified((image.size() + 23) / 24 * 24, 0);
}

auto bootLoaderAt(quint32 octet, int product)
{
    auto board = must(SimulatedR950Processor::start(network | octet, port));
    board->with([&](R950Processor &processor) {
        processor.isInLoader = true;
        processor.product = quint8(product);
    });
    return board;
}

std::string logOf(const QWidget &window)
{
    return test::child<QPlainTextEdit>(window, "Memo").toPlainText().toStdString();
}

class Upload : public testing::Test
{
protected:
    Result<void> upload(const QByteArray &image)
    {
        test::putFile(order.BinFile, image);
        return UploadBoard(order, quick, progress);
    }
    int heard(R950LoaderCommand command)
    {
        return board->with([&](R950Processor &processor) { return processor.heard[command]; });
    }

    std::unique_ptr<SimulatedR950Processor> board = bootLoaderAt(41, 2);
    UploadOrder order{{network | 41, port}, 2, "C:\\brick.bin", 60000};
    UploadProgress progress;
};

TEST_F(Upload, LeavesTheBoardAloneWithoutAnImage)
{
    EXPECT_EQ(UploadBoard(order, quick, progress).error(), "file [C:\\brick.bin] not found!");
    EXPECT_EQ(upload("").error(), "file [C:\\brick.bin] is empty!");
    EXPECT_EQ(heard(R950LoaderCommand::Identify) + heard(R950LoaderCommand::Begin), 0);
}

TEST_F(Upload, GivesUpOnABlockThatOnlyStrangersAnswer)
{
    board->with([](R950Processor &processor) { processor.deafAfterBlocks = 6; });
    const std::jthread stranger([](const std::stop_token &stop) {
        auto socket = must(platform::UdpSocket::open({network | 42, port}));
        for (; !stop.stop_requested(); std::this_thread::sleep_for(5ms))
            must(socket.sendTo({network | 1, 60000}, "an acknowledgement"));
    });
    EXPECT_EQ(upload(imageFor(2, 2400)).error(), "No Resp. packet [7 of 100]");
    EXPECT_EQ(progress.Tries, 9);
    EXPECT_TRUE(eventually([&] { return heard(R950LoaderCommand::End) == 1; }));
}

TEST_F(Upload, DoesNotTakeALateReplyForThatOfALostBlock)
{
    const QByteArray image = imageFor(2, 24 * 200);
    const std::jthread faults([&](const std::stop_token &stop) {
        const auto once = [&](const std::function<bool()> &condition, const simulator::Faults &next) {
            while (!condition() && !stop.stop_requested())
                std::this_thread::sleep_for(200us);
            board->setFaults(next);
        };
        once([&] { return progress.Block > 0; }, {.lateReplies = 1, .delay = 450ms});
        once([&] { return heard(R950LoaderCommand::Block) > progress.Block; }, {.lostRequests = 1});
    });
    must(upload(image));
    EXPECT_EQ(board->with(&R950Processor::image), image);
}

TEST(ProgressBar, HasTenPlaces)
{
    for (const auto &[percent, bar] : std::map<float, QString>{{0, "----------"},
                                                               {5, "----------"},
                                                               {7, "▏---------"},
                                                               {25, "██--------"},
                                                               {100, "██████████"}})
        EXPECT_EQ(ProgressBarText(percent), bar);
}

TEST(Discovery, TellsWhoAnswersAtEachAddressOfASingleSystem)
{
    const TTrevikSystem system =
        install("Channel_Controller_Boards=1\nMax_Channels=3\nR950_BuckBoost_Style=1\n"
                "R950_BuckBoost_Address=192.168.127.79\n");
    EXPECT_EQ(must(platform::IniFile::load(systemIni))
                  .readInt(u"Hardware_Configuration", u"R950_Processor_Board_Port", 0),
              port);
    const std::array boards{bootLoaderAt(40, 1), bootLoaderAt(41, 33), bootLoaderAt(42, 3),
                            bootLoaderAt(79, 4), bootLoaderAt(80, 3)};
    boards[4]->with([](R950Processor &aux) { aux.tellsProductWhenMeasuring = true; });
    must(simulator::setReachable(network | 43, false));

    Log log;
    HardwareConfigReader reader(system, 0ms);
    reader.ReadHardwareConfig(log);
    const auto found = DiscoverBoards(system, reader.config(), {.query = 2s}, log, [] {});
    QStringList lines = log.lines();
    lines.replaceInStrings(QRegularExpression("\\d+ ms"), "0 ms");
    EXPECT_THAT(
        lines.mid(3),
        testing::ElementsAre(
            "[System.ini] -- Controller Brd(s): [1], Brick(s): [3], Aux Brd(s): [1], Buck-Boost-Chan: [3]",
            "", "-- Discover Board(s)", "[Ctlr]\tping: 192.168.127.40, resp: 0 ms -- pdt-id: 1",
            "[Brk1]\tping: 192.168.127.41, resp: 0 ms -- pdt-id: 33",
            "[Brk2]\tping: 192.168.127.42, resp: 0 ms -- pdt-id: 3: Error <bad id>, wants 2, 4, 16 or 33",
            "[Brk3]\tping: 192.168.127.43, resp: None",
            "[Buck-Boost-Chan0]\tping: 192.168.127.79, resp: 0 ms -- pdt-id: 4",
            "[Buck-Boost-Chan1]\tping: 192.168.127.80, resp: 0 ms -- pdt-id: 3: Error <bad id>, wants 2, 4, "
            "16 or 33",
            "[Aux1]\tping: 192.168.127.80, resp: 0 ms -- pdt-id: 3"));
    ASSERT_EQ(found.size(), 4u);
    EXPECT_EQ(found[1].BinFile, "C:\\Trevik\\R560_BRICK.bin");
    EXPECT_EQ(found[3].localPort, 60003);
}

TEST(Downloader, ProgramsTwelveUnreliableBoardsInOrderAndThenWatchesForMore)
{
    const TTrevikSystem system = install("Channel_Controller_Boards=2\nMax_Channels=8\nR950_Aux_Boards=2\n");
    for (int product = 1; product <= 5; ++product)
        test::putFile(ProductImage(system, product), imageFor(product, 5000));
    const simulator::BootLoaders boards = must(simulator::startBootLoaders());
    TDownloadForm window(
        system, [] { return true; }, quick);
    window.show();

    ASSERT_TRUE(eventually([&] { return boards[1]->with(&R950Processor::image).size() > 0; }));
    boards[1]->setFaults({.lostRequests = 2});
    boards[2]->with([](R950Processor &board) { board.faults.lostReplies = !board.image.isEmpty(); });
    boards[3]->setFaults({.lateReplies = 5, .delay = 50ms});
    test::lookAt(window);
    ASSERT_TRUE(eventually([&] { return window.isHidden(); })) << logOf(window);

    using Time = std::chrono::steady_clock::time_point;
    std::map<int, std::vector<Time>> begun;
    for (const auto &board : boards) {
        board->with([&](R950Processor &each) {
            EXPECT_EQ(each.image, asReceived(imageFor(each.product, 5000))) << (each.address() & 0xFF);
            begun[each.product].push_back(each.begun);
        });
    }
    EXPECT_GT(std::ranges::min(begun[1]) - std::max(std::ranges::max(begun[2]), begun[4][0]), 300ms);
    EXPECT_GT(std::min(begun[3][0], begun[5][0]) - std::ranges::max(begun[2]), 300ms);

    boards[4]->with([](R950Processor &board) { board.powerCycle(); });
    EXPECT_TRUE(eventually([&] { return !boards[4]->with(&R950Processor::isInLoader); }));
}

TEST(Downloader, RunsEightAtATimeAndKeepsFailuresInViewUntilTheTesterRuns)
{
    const TTrevikSystem system = install("Channel_Controller_Boards=0\nMax_Channels=9\nR950_Aux_Boards=0\n");
    test::putFile(ProductImage(system, 2), imageFor(2));
    simulator::BootLoaders boards;
    for (quint32 octet = 41; octet <= 49; ++octet) {
        boards.push_back(bootLoaderAt(octet, 2));
        boards.back()->with([](R950Processor &board) { board.deafAfterBlocks = 1; });
    }
    bool testerRuns = false;
    TDownloadForm window(
        system, [&] { return testerRuns; }, quick);
    window.show();
    ASSERT_TRUE(eventually([&] { return QString::fromStdString(logOf(window)).count("Failed!") == 9; }));
    EXPECT_GT(boards[8]->with(&R950Processor::begun) - boards[0]->with(&R950Processor::begun), 600ms);
    EXPECT_THAT(logOf(window), HasSubstr("Uploading \"R950_BRICK.bin     \" @ 192.168.127.49...  Failed! "
                                         "[R: No Resp. packet [2 of 42]]"));
    test::processEventsFor(15 * quick.countdown);
    EXPECT_TRUE(window.isVisible());
    testerRuns = true;
    EXPECT_TRUE(eventually([&] { return window.isHidden(); }));
}

TEST(Downloader, CountsDownWithNothingToDoUnlessItIsCancelled)
{
    TDownloadForm idle(
        install("", 0), [] { return false; }, quick);
    idle.show();
    ASSERT_TRUE(eventually([&] { return idle.result() == QDialog::Accepted; }));
    EXPECT_THAT(logOf(idle), ContainsRegex("No board.s. to download.*Closing in .0."));

    Pace slow = quick;
    slow.countdown = 300ms;
    TDownloadForm bad(
        install("Channel_Controller_Boards=1\nMax_Channels=0\n"), [] { return false; }, slow);
    bad.show();
    auto &button = test::child<QPushButton>(bad, "BitBtn1");
    ASSERT_TRUE(eventually([&] { return button.text().startsWith("Cancel ["); }));
    test::lookAt(bad, "Countdown");
    test::click(bad, "BitBtn1");
    test::processEventsFor(2 * slow.countdown);
    EXPECT_EQ(button.text(), "Close");
    EXPECT_THAT(logOf(bad), HasSubstr("[1] -- R950_Processor_Boards = Max_Channels +1"));
}

TEST(Program, HoldsItsLockAndEndsASecondStart)
{
    QProcess first, second;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("TREVIK_HOME", platform::homeFolder());
    for (QProcess *process : {&first, &second}) {
        process->setProcessEnvironment(environment);
        process->start(platform::nativePath(platform::programPath("BoardLoader")), {"program"});
        ASSERT_TRUE(eventually([] { return platform::InstanceLock::isHeld(records::boardLoaderLock); }));
    }
    ASSERT_TRUE(second.waitForFinished());
    EXPECT_EQ(second.exitCode(), 0);
    EXPECT_EQ(first.state(), QProcess::Running);
    first.kill();
    first.waitForFinished();
}

} // namespace
} // namespace boardloader
