#include "engine/devices/smb4/firmware/download.h"
#include "engine/devices/smb4/firmware/loader.h"
#include "engine/devices/smb4/link/linkstate.h"
#include "platform/bytes.h"
#include "platform/files/paths.h"
#include "testing/bench/smb4tester.h"
#include "testing/windows/windows.h"

#include <QProcess>

using namespace engine::devices::smb4;
using namespace test;
using simulator::Smb4Server;

namespace {

QByteArray intelHexOf(const QByteArray &bytes, const char *address)
{
    const QString binary = platform::nativePath(putFile("C:\\image.bin", bytes));
    EXPECT_EQ(QProcess::execute("objcopy", {"-I", "binary", "-O", "ihex", "--change-addresses", address,
                                            binary, binary + ".hex"}),
              0);
    return contentOf(binary + ".hex");
}

const QByteArray tag = QByteArray::fromHex("0060215A 0100 0200 0000000000000000"); // of version 1.2

QByteArray imageOf(const QByteArray &program)
{
    const QByteArray text = intelHexOf(program, "0x1D000000");
    return text.first(text.indexOf(":00000001FF")) + intelHexOf(tag, "0x1D1FFFF0");
}

const QByteArray program = QByteArray("\1\4\x10 firmware").repeated(300);

struct Smb4Firmware : testing::Test, Smb4Tester {
    void startInBootLoader(const QByteArray &image, bool isWornOut = false)
    {
        putFile(rootPath + "\\SMB4_V2_SERVER.BIN", image);
        servers[0]->with([&](Smb4Server &server) {
            server.bootLoader.isRunning = true;
            server.bootLoader.isWornOut = isWornOut;
        });
        switchOn();
    }

    int erasures()
    {
        return servers[0]->with([](Smb4Server &server) { return server.bootLoader.erasures; });
    }
};

TEST(Smb4Frames, EscapeWhatWouldEndThem)
{
    EXPECT_EQ(BuildFrame(BootCommand::Information).toHex(), "011001000004");
    EXPECT_EQ(BuildFrame(BootCommand::Program, QByteArray::fromHex("020000041D00DD")).toHex(),
              "010302000010041d00dd000004");
    EXPECT_EQ(unpackFrame(QByteArray::fromHex("01 06 1004 1010 07 04")).toHex(), "06041007");
}

TEST(Smb4Image, IsTakenOnlyWhenItIsWhole)
{
    const QByteArray text = imageOf("123456789");
    const FirmwareImage image = must(ReadImage(text));
    EXPECT_EQ(image.BinSize, 9u);
    EXPECT_EQ(image.BinCRC, 0x31C3);
    EXPECT_EQ(TagTimeToDateTime(image.tag), platform::encodeDateTime({2025, 1, 1}, {12, 0}));
    for (const QByteArray &damaged :
         {QByteArray(), QByteArray(":00000001FF"), text.chopped(13), QByteArray(text).replace("3132", "3133"),
          intelHexOf("elsewhere", "0x1000")})
        EXPECT_FALSE(ReadImage(damaged)) << damaged.data();
}

TEST_F(Smb4Firmware, ABoardInItsBootLoaderIsProgrammedDespiteLostReplies)
{
    QTimer losses;
    losses.callOnTimeout([&] {
        if (erasures() == 1) {
            servers[0]->setFaults({.lostReplies = 2});
            losses.stop();
        }
    });
    losses.start(5);
    startInBootLoader(imageOf(program));

    EXPECT_TRUE(
        servers[0]->with([](Smb4Server &server) { return server.bootLoader.flash.startsWith(program); }));
    for (const auto &[code, count] : {std::pair(1402, 1), {1403, 1}, {1401, 1}, {1419, 12}, {1404, 1}})
        EXPECT_EQ(countEvents(1, code), count) << code;
    ASSERT_TRUE(openWindow("BootloaderForm"));
    lookAt(*openWindow("BootloaderForm"));
    scan(0);
}

TEST_F(Smb4Firmware, ADamagedImageErasesNothing)
{
    startInBootLoader(imageOf(program).chopped(100));
    EXPECT_EQ(erasures(), 0);
    EXPECT_EQ(countEvents(1, 1404), 1);
    EXPECT_EQ(countEvents(1, 1419), 0) << "An empty flash has no firmware for the modules.";
    EXPECT_TRUE(isTold("is no whole image"));
}

TEST_F(Smb4Firmware, TheModulesAreStartedAlsoWithoutAnImage)
{
    servers[0]->with([](Smb4Server &server) {
        QByteArray &flash = server.bootLoader.flash;
        flash.replace(flash.size() - tag.size(), tag.size(), tag);
    });
    startInBootLoader({});
    EXPECT_EQ(countEvents(1, 1404), 1);
    EXPECT_EQ(countEvents(1, 1419), 12);
    EXPECT_EQ(erasures(), 0);
}

// All other boards wait for their firmware behind it.
TEST_F(Smb4Firmware, AServerWhoseModulesStandStillIsStartedAllTheSame)
{
    struct Case {
        std::optional<quint8> state; // none while it is silent
        int lastProgress, start;     // seconds
    };
    constexpr quint8 initValue = 0, working = 20, verifying = 30;
    for (const auto &[state, lastProgress, start] :
         {Case{initValue, 0, 120}, {working, 0, 120}, {working, 300, 420}, {std::nullopt, 0, 30}}) {
        ServerBoard board({});
        FirmwareDownload download(board, 0, {[](auto &) {}, [](auto &) {}, [](auto &) {}, [](auto &) {}});
        const auto answer = [&](BootCommand command, const QByteArray &payload, qint64 ms) {
            download.tick(ms);
            download.HandleReply(char(command) + payload, ms);
        };
        answer(BootCommand::Information, QByteArray("\4\0", 2) + "SMB4 SERVER", 0);
        answer(BootCommand::LoadedTag, tag, 100);
        int second = 4;
        for (; download.state() != FirmwareDownload::StartApplication && second < 1000; ++second) {
            ClientUpdateStatus status{.common_state = state.value_or(0), .pos_state = {verifying}};
            status.bytes_verified = quint16(std::min(second, lastProgress));
            if (state)
                answer(BootCommand::ClientStatus, platform::bytesOf(status).toByteArray(), second * 1000);
            else
                download.tick(second * 1000);
        }
        EXPECT_NEAR(second, start, 6);
    }
}

TEST(Smb4Servers, LetTheOthersPassWhenTheyFallBackIntoTheirBootLoaders)
{
    Smb4Tester tester(3);
    tester.switchOn();
    for (int board = 0; board < 3; ++board) {
        tester.servers[board]->with([](Smb4Server &server) { server.bootLoader.isRunning = true; });
        serverBoard(board)->SMB4BoardState = BoardState::InBootLoader;
    }
    ASSERT_TRUE(eventually([] { return BoardDownloading() == 1; }));
    serverBoard(0)->SMB4BoardState = BoardState::InBootLoader;
    EXPECT_TRUE(eventually([] { return BoardDownloading() != 1; }));
    EXPECT_EQ(BoardDownloading(), 2);
}

TEST_F(Smb4Firmware, ABoardThatStillDiffersIsLeftAlone)
{
    onceOpen("CheckFWForm", [this](QWidget &window) {
        EXPECT_TRUE(
            isTold("SB Module 1 (board 0) still differs from its firmware image after three programmings"));
        window.close();
    });
    startInBootLoader(imageOf(program), true);
    processEventsFor(std::chrono::milliseconds(300));
    EXPECT_EQ(erasures(), 3);
    EXPECT_EQ(BoardDownloading(), -1);
}

} // namespace
