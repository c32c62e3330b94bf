/*
 * Drives the UDP link against a simulated controller: how it judges answers, what it does with
 * late, repeated and foreign ones, and how it transfers files and replaces programs. A test
 * prepares answers or faults in the controller, calls the link, and then compares the reply with
 * the requests heard or the files stored. The link works on the fixture's settings, so a test can
 * change them after the link has been set up.
 */
#include "fralib/link/udpform.h"
#include "fralib/tests/rig.h"
#include "platform/files/files.h"

namespace {

using namespace fralib;
using namespace test;
using namespace std::chrono_literals;

struct FraLink : FraRig {
    FraLink()
    {
        putFile("C:\\Trevik\\cexp01", experiment);
        putFile("C:\\Trevik\\trevikcmd", "commands");
        must(link.InitUDP());
    }
    simulator::FraFileService::File stored(const char *name)
    {
        return with([&](FraController &fra) { return fra.fileService.files[name]; });
    }

    const QByteArray experiment = QByteArray(512, 'a') + QByteArray(512, 'b');
    TSystemSettings settings{.TrevikPath = "C:\\Trevik", .FRA = {{"192.168.127.241"}}};
    TUDPForm link{settings};
};

TEST_F(FraLink, JudgesAnswersByTheirCodeAndTheirAmountOfData)
{
    // The text has 20 characters and zeros fill the rest. A "2" at offset 20 therefore lengthens
    // the text itself, and the answer is refused although its size is right.
    const auto greeting = [](int size) {
        return QByteArray("Reply from TrevikCMD").leftJustified(size, '\0');
    };
    struct Case {
        Reply (TUDPForm::*ask)(int);
        FraController::Message answer;
        Reply expected;
    };
    // The type and subtype are judged apart from the data: 2009/7 is another answer, while 2009/1
    // with two bytes has the wrong amount. Resume takes even 3000 bytes.
    for (const Case &c : {
             Case{&TUDPForm::CheckActivity, {103, 1, greeting(100)}, Reply::Done},
             Case{&TUDPForm::CheckActivity, {103, 1, greeting(99)}, Reply::WrongAmount},
             Case{&TUDPForm::CheckActivity, {103, 1, greeting(100).replace(20, 1, "2")}, Reply::WrongAmount},
             Case{&TUDPForm::StartTest, {2009, 1, "no"}, Reply::WrongAmount},
             Case{&TUDPForm::StartTest, {2009, 7}, Reply::OtherAnswer},
             Case{&TUDPForm::Suspend, {2009, 3}, Reply::WrongAmount},
             Case{&TUDPForm::Resume, {2009, 5, QByteArray(3000, 'x')}, Reply::Done},
         }) {
        willAnswer(c.answer);
        EXPECT_EQ((link.*c.ask)(0), c.expected) << c.answer.type << '/' << c.answer.subType;
    }

    willAnswer({2003, 11, "wave"});
    willAnswer({2003, 13, "else"});
    EXPECT_EQ(link.FRAInquire(0), FraInquiry::WaveformReady);
    EXPECT_EQ(link.FRAInquire(0), FraInquiry::Unexpected);
    // The unexpected answer in between must leave the data of the waveform in place.
    EXPECT_TRUE(link.GetRawData().startsWith("wave"));
}

TEST_F(FraLink, TakesNoAnswerFromAnotherAddress)
{
    controller->setFaults({.silent = true});
    auto stranger = must(platform::UdpSocket::open({fraAddress + 1, 0}));
    // Sends a well-formed point again and again, so that its source address is all that can rule
    // it out. Declared after the socket, the thread is stopped and joined before the socket
    // closes.
    const std::jthread chatter([&](const std::stop_token &stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(10ms))
            std::ignore = stranger.sendTo({0xC0A87F01, 5001}, MessageToBytes({2003, 3}, "point"));
    });
    EXPECT_EQ(link.FRAInquire(0), FraInquiry::NoAnswer);
}

TEST_F(FraLink, KeepsALatePointForTheNextInquiry)
{
    link.LoadTest(0, {.InitFreq = 100, .FinalFreq = 1, .StepsPerDecade = 1});
    link.StartTest(0);
    controller->setFaults({.lateReplies = 1, .delay = 1500ms});
    EXPECT_EQ(link.FRAInquire(0), FraInquiry::NoAnswer);
    with([](FraController &fra) { fra.pointsAllowed = 1; });

    // CheckActivity may meet the late point while it waits for its own answer. It must still
    // succeed and keep the point for FRAInquire, which then gives the first frequency, 100 Hz.
    ASSERT_TRUE(eventually([&] {
        EXPECT_EQ(link.CheckActivity(0), Reply::Done);
        return link.FRAInquire(0) == FraInquiry::DataPoint;
    }));
    EXPECT_EQ(platform::valueAt<float>(link.GetRawData(), 28), 100);
}

TEST_F(FraLink, HandsOutEachPointOfEachUnitOnce)
{
    // The link already exists here; it finds the second unit because it reads the same settings
    // object.
    settings.FRA.push_back({"192.168.127.242"});
    const auto second = must(simulator::SimulatedFraController::start(fraAddress + 1));
    const FraController::Message point{2003, 3, "point"}, status{2003, 1};
    second->with([&](FraController &fra) { fra.nextAnswers = {point}; });
    for (const auto &answer : {point, status, point})
        willAnswer(answer);

    EXPECT_EQ(link.FRAInquire(0), FraInquiry::DataPoint);
    EXPECT_EQ(link.FRAInquire(1), FraInquiry::DataPoint);
    EXPECT_EQ(link.FRAInquire(0), FraInquiry::Status);
    // The third answer repeats the first byte for byte, so it is no new point, even with a status
    // in between. The same bytes from unit 1 did count, as each unit is compared with itself.
    EXPECT_NE(link.FRAInquire(0), FraInquiry::DataPoint);
}

TEST_F(FraLink, TransfersFiles)
{
    const QString empty = putFile("C:\\empty", "");
    EXPECT_EQ(link.DownloadFile(0, "C:\\missing", "x", false), Reply::NoHostFile);
    EXPECT_EQ(link.DownloadFile(0, empty, "//x", false), Reply::Done);
    // A TFTP write request: opcode 2, name and mode, each text ended by a zero. One of the two
    // leading slashes is gone. The length is given because the literal contains zeros.
    EXPECT_EQ(dataOfRequest(3), QByteArray("\0\2/x\0octet\0", 11));
    EXPECT_EQ(link.FileRename(0, "//x", "y"), Reply::Done);
    EXPECT_EQ(dataOfRequest(), QByteArray("/x").leftJustified(200, '\0') + QByteArray("y\0", 2));
    EXPECT_EQ(link.FileDelete(0, "/y"), Reply::Done);
    EXPECT_EQ(link.FileDelete(0, "/y"), Reply::WrongAmount);

    controller->setFaults({.bursts = 100});
    EXPECT_EQ(link.DownloadFile(0, "C:\\Trevik\\cexp01", "x", false), Reply::Done);
    EXPECT_EQ(stored("x").content, experiment);
    controller->setFaults({});

    // Acknowledges block 7 at the start of a transfer, where no such block has been sent.
    willAnswer({100, 5, QByteArray("\0\4\0\7", 4)});
    EXPECT_EQ(link.DownloadFile(0, "C:\\Trevik\\cexp01", "x", false), Reply::BadAcknowledgement);
    link.SwitchToRO(0);
    EXPECT_EQ(link.DownloadFile(0, empty, "x", false), Reply::WrongAmount);
}

TEST_F(FraLink, ReplacesOnlyProgramsThatDifferInAnyTimeZone)
{
    // Puts local time five hours from UTC. Were a file's time read once as local and once as UTC,
    // equal programs would seem to differ and the next round would transfer them again.
    qputenv("TZ", "EST5");
    tzset();
    const QString transfer = "100/4 100/6 100/8 100/2 100/16 ";
    EXPECT_TRUE(link.ResetFRACMD(0, ResetLevel::CheckPrograms));
    EXPECT_EQ(heard(), "100/2 " + transfer + "2012/0 100/2 " + transfer + "65535/65535 2012/0 104/0");
    EXPECT_EQ(stored("cexp01").content, experiment);
    EXPECT_TRUE(stored("trevikcmd").isExecutable);

    // The rounds build on the one above, after which both programs match: a check then needs one
    // look at each. ReplacePrograms transfers without looking, and an unknown level sends nothing
    // yet succeeds.
    const std::pair<ResetLevel, QString> cases[] = {
        {ResetLevel::CheckPrograms, "100/2 100/2 104/0"},
        {ResetLevel::CheckAndRestart, "100/2 100/2 2012/0 65535/65535 104/0"},
        {ResetLevel::ReplacePrograms, transfer + "2012/0 " + transfer + "65535/65535 65535/65535 104/0"},
        {ResetLevel(7), ""},
    };
    for (const auto &[level, requests] : cases) {
        EXPECT_TRUE(link.ResetFRACMD(0, level));
        EXPECT_EQ(heard(), requests);
    }
}

TEST_F(FraLink, LeavesTheOldProgramWhenTheCopyIsDamagedOrTheMasterMissing)
{
    with([](FraController &fra) {
        fra.fileService.files["cexp01"].content = "old";
        fra.fileService.lostBlocks = 1;
    });
    // The copy loses a block on its way, so the old program may give way only once the copy has
    // proved whole.
    EXPECT_FALSE(link.ResetFRACMD(0, ResetLevel::CheckPrograms));
    must(platform::removeFile("C:\\Trevik\\cexp01"));
    EXPECT_FALSE(link.ResetFRACMD(0, ResetLevel::CheckPrograms));
    EXPECT_EQ(stored("cexp01").content, "old");

    heard();
    // Now the missing master doesn't matter, because no program is looked at.
    settings.NoDownload = true;
    EXPECT_TRUE(link.ResetFRACMD(0, ResetLevel::CheckPrograms));
    EXPECT_EQ(heard(), "104/0");
}

} // namespace
