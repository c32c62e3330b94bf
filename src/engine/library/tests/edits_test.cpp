#include "engine/library/tests/journey.h"
#include "platform/files/files.h"
#include "records/position.h"
#include "testing/bench/waveform.h"

#include <thread>

using namespace test;
using namespace std::chrono_literals;
using enum records::ChannelState;

// What a test runs is edited, copied or deleted while it runs or waits.
namespace {

constexpr int channel = 0;

class Edits : public testing::Test, protected Tester
{
protected:
    void switchOnWith(double speed)
    {
        addBoard(Transport::Udp, speed).waitForTester();
        switchOn();
    }

    static QByteArray putRoad(const char *amperes)
    {
        putProcedure(procedureFile("Road.000"), "", {timed(charge(amperes), "0:0:20", "002"), endStep()});
        return contentOf(procedureFile("Road.000"));
    }

    // The channel rests; the jump is to run its procedure with 4 A.
    void askForJump()
    {
        start(
            {rest().end("StepTime", " = ", "99:0:0", "002"), timed(charge("1"), "0:0:20", "003"), endStep()},
            {channel});
        ASSERT_TRUE(reaches(channel, Active));
        own = contentOf(procedureFile("Road.000"));
        putFile(sysPath + "\\Active\\TestPro\\JumpStart.9999", QByteArray(own).replace(">1<", ">4<"));
        advancedStart = {
            .AdvStart = records::wordTrue, .AdvChannel = channel, .Step = 2, .JumpStart = records::wordTrue};
        const records::TStartTestParams params = dialog();
        engine->StartTestDLL(&params);
    }

    std::string told() const { return user.seen().join(u" | ").toStdString(); }

    QByteArray own;
};

TEST_F(Edits, AllChannelsOfAStartRunTheProcedureAsItWasThen)
{
    switchOnWith(200);
    putRoad("1");
    for (int each = 0; each < 8; ++each)
        positions[each].Stat = Selected;
    const records::TStartTestParams params = dialog();
    engine->StartTestDLL(&params);
    ASSERT_TRUE(eventually([&] { return positions[channel].Stat != Start; }));
    putRoad("4");
    for (int each = 0; each < 8; ++each) {
        ASSERT_TRUE(reaches(each, Completed));
        EXPECT_EQ(history(pointsOf(each)), "C1") << each;
    }
}

TEST_F(Edits, WhatIsSavedDuringAJumpIsKept)
{
    switchOnWith(200);
    askForJump();
    const QByteArray edited = putRoad("2");
    sendStartMessages();
    ASSERT_TRUE(reaches(channel, Completed));
    EXPECT_EQ(contentOf(procedureFile("Road.000")), edited);
    EXPECT_EQ(history(pointsOf(channel)), "C4");
    EXPECT_TRUE(contentOf(sysPath + "\\Active\\TestPro\\Cell.501").contains(">4<"));
}

TEST_F(Edits, AJumpLeadsIntoTheSubroutineWithWhichTheTestWasStarted)
{
    switchOnWith(200);
    const auto putInner = [](const char *amperes) {
        putProcedure(procedureFile("Inner.000"), "", {timed(charge(amperes), "0:0:20", "002"), endStep()});
    };
    putInner("1");
    start({rest().end("StepTime", " = ", "99:0:0", "002"), call("Inner", "003"), endStep()}, {channel});
    ASSERT_TRUE(reaches(channel, Active));
    putInner("4");
    putFile(sysPath + "\\Active\\TestPro\\JumpStart.9999", contentOf(procedureFile("Road.000")));
    advancedStart = {
        .AdvStart = records::wordTrue, .AdvChannel = channel, .Step = 2, .JumpStart = records::wordTrue};
    submit(dialog());
    ASSERT_TRUE(reaches(channel, Completed)) << told();
    EXPECT_EQ(history(pointsOf(channel)), "C1");
}

TEST_F(Edits, ARegimeTakesNoProcedureOfAJump)
{
    switchOnWith(200);
    askForJump();
    putProcedure(procedureFile("First.000"), "", {timed(rest(), "0:0:20", "002"), endStep()});
    putFile(procedureFile("RegimeFiles\\Life.QRF"), "First.000\r\nRoad.000\r\n");
    records::TStartTestParams params = dialog();
    platform::setField(params.PName, u"First.000");
    platform::setField(params.RegimeName, u"Life.QRF");
    platform::setField(params.TName, u"Other");
    positions[1].Stat = Selected;
    engine->StartTestDLL(&params);
    EXPECT_EQ(contentOf(sysPath + "\\Active\\RegimeFiles\\Other.0002.002"), own) << told();
}

TEST_F(Edits, ARegimeGoesBackToItsFirstLineAsItWasStarted)
{
    switchOnWith(200);
    Step again = endStep();
    again.Listing = "[REGIME GOTO 1]";
    putRoad("1");
    putProcedure(procedureFile("Second.000"), "", {timed(discharge("1"), "0:0:20", "002"), again});
    putFile(procedureFile("RegimeFiles\\Life.QRF"), "Road.000\r\nSecond.000\r\n");
    records::TStartTestParams params = dialog();
    platform::setField(params.RegimeName, u"Life.QRF");
    positions[channel].Stat = Selected;
    submit(params);
    putRoad("4");
    const auto archived = [] { return platform::findFiles(sysPath + "\\Archive", "Cell*"); };
    ASSERT_TRUE(eventually([&] { return archived().size() >= 3; })) << told();
    for (const QString &name : archived())
        EXPECT_FALSE(history(pointsIn(sysPath + "\\Archive\\" + name)).contains("4")) << name.toStdString();
}

TEST_F(Edits, ARegimePlaysTheWaveformsOfItsStart)
{
    switchOnWith(10);
    const auto putDrive = [](const QByteArray &amperes) {
        putWaveform("Drive", levels("C|I|" + amperes + "|||0.5||||T|1|4", 2));
    };
    putDrive("1");
    putProcedure(procedureFile("Road.000"), "", {rest().end("StepTime", " = ", "0:0:2", "002"), endStep()});
    putProcedure(procedureFile("Second.000"), "", {Step("ZodeZaro", "", "Drive"), endStep()});
    putFile(procedureFile("RegimeFiles\\Life.QRF"), "Road.000\r\nSecond.000\r\n");
    records::TStartTestParams params = dialog();
    platform::setField(params.RegimeName, u"Life.QRF");
    positions[channel].Stat = Selected;
    submit(params);
    putDrive("2");
    ASSERT_TRUE(eventually([&] {
        return positions[channel].Stat == Completed && positions[channel].RegimePos == 0;
    })) << told();
    double most = 0;
    for (const formats::TTimeData &point : pointsIn(sysPath + "\\Active\\Cell_001.001"))
        most = std::max(most, double(point.Current));
    EXPECT_NEAR(most, 1, 0.01);
}

TEST_F(Edits, ACopyOfTheDataFileTakesNoPointsFromIt)
{
    switchOnWith(200);
    const Step wait = rest().end("StepTime", " = ", "99:0:0", "002");
    start({wait, timed(charge("1"), "0:0:20", "003"), endStep()}, {channel});
    ASSERT_TRUE(reaches(channel, Active));
    const QString copy = sysPath + "\\Active\\A copy.001";
    must(platform::copyFile(dataFile(channel), copy));
    restart();
    ASSERT_TRUE(reaches(channel, Active));
    engine->ChForceStepDLL(channel);
    ASSERT_TRUE(reaches(channel, Completed));
    EXPECT_EQ(history(pointsOf(channel)), "C1") << "in the copy: " << history(pointsIn(copy)).toStdString();
}

TEST_F(Edits, AWaveformThatIsSavedWhileAStartChecksItIsKept)
{
    switchOnWith(10);
    const QString path = putWaveform("Drive", levels("C|I|1|||0.1||||T|1|4", 400'000));
    const QByteArray edited = levels("C|I|2|||0.1||||T|1|4", 400);
    std::jthread person([&] {
        std::this_thread::sleep_for(150ms);
        putWaveform("Drive", edited);
    });
    start({Step("ZodeZaro", "", "Drive"), endStep()}, {channel});
    person.join();
    EXPECT_TRUE(contentOf(path).endsWith(edited)) << contentOf(path).size() << told();
}

} // namespace
