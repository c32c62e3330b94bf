/*
 * Tests the CAN side of the engine, from the text of single frames up to whole tests that are run
 * by a pack's signals. The first tests call the parsing, signal and rhythm functions directly,
 * with made-up times. The others use the fixture Can, which joins a simulated tester and board to
 * three simulated gateways: switchOn() waits until these are configured, carry() puts frames on a
 * bus, and startOn() runs a procedure on channel 7. Most waits poll through eventually(), since
 * the engine works on meanwhile.
 */
#include "engine/base/state/arrays.h"
#include "engine/devices/can/canlink.h"
#include "engine/devices/can/profiles.h"
#include "engine/library/linkedengine.h"
#include "engine/link/wire/requests.h"
#include "platform/files/files.h"
#include "platform/time/clock.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "simulator/can/gateway.h"
#include "simulator/common/loader.h"
#include "testing/bench/tester.h"
#include "testing/bench/waveform.h"
#include "testing/windows/windows.h"

using namespace engine;
using namespace engine::devices;
using namespace test;
using namespace std::chrono_literals;
using formats::CanData;
using records::ChannelState;
using simulator::CanGateway;
using testing::ElementsAre;

namespace {

// A short frame is "t", three hex digits of identifier, the length, the data and a carriage
// return; an "e" frame has eight digits of identifier. So "t064201A2" is identifier 0x64 with the
// two bytes 01 and A2.
TEST(CanFrames, AreReadOnlyWhenWhole)
{
    EXPECT_EQ(canFrameText({false, 0x64, 2, {0x01, 0xA2}}), "t064201A2\r");
    EXPECT_EQ(canFrameText({true, 0x18FF50E5, 0}), "e18FF50E50\r");

    // Lower case is read too, and of two frames in one text the first is taken.
    const CanMessage first = ParseCANFrame("e18ff50E5201a2\rt1001FF\r").value();
    EXPECT_EQ(std::tuple(first.identifier, first.length, first.data),
              std::tuple(0x18FF50E5u, 2, CanData{1, 0xA2}));
    // Among these are a frame without its end, half a byte, a length of 3 with two bytes, an
    // unknown letter, "/" as the length, and nine bytes where CAN allows eight.
    for (const char *broken : {"", "\r", "t12\r", "t123201A2", "t123201A\r", "t123301A2\rFF\r", "x123101\r",
                               "t123/\r", "t1239010203040506070809\r"})
        EXPECT_FALSE(ParseCANFrame(broken)) << broken;
}

// The flag alone does not decide: 0x7FF is the largest identifier of 11 bits, so 0x800 goes out in
// the long form even when the flag is false.
TEST(CanFrames, GoOutUnderTheirWholeIdentifier)
{
    EXPECT_EQ(canFrameText({false, 0x7FF, 0}), "t7FF0\r");
    EXPECT_EQ(canFrameText({false, 0x800, 0}), "e000008000\r");
    EXPECT_EQ(canFrameText({false, 0x18FF50E5, 0}), "e18FF50E50\r");
}

TEST(CanSignals, AreWrittenWhereTheyAreReadAndWithinTheirRange)
{
    struct Case {
        quint16 byte, bits, bit0;
        bool littleEndian, isSigned;
        double value;
        const char *frame;
    };
    // Values are limited, not wrapped: 200 in a signed byte becomes 0x7F and -200 becomes 0x81,
    // which is -127; -3 in an unsigned byte becomes 0. The 12 bits of 0xABC begin at bit 4 of byte
    // 1, so C lands in its upper half and AB in the next byte.
    for (const Case &c : {Case{0, 8, 0, true, true, 200, "7f55555555555555"},
                          Case{0, 8, 0, true, true, -200, "8155555555555555"},
                          Case{0, 8, 0, true, false, -3, "0055555555555555"},
                          Case{7, 8, 0, true, false, 2.5, "5555555555555502"},
                          Case{1, 12, 4, true, false, 0xABC, "55c5ab5555555555"},
                          Case{2, 16, 0, false, true, -2, "5555fffe55555555"},
                          Case{0, 64, 0, true, false, 1e30, "ffffffffffffffff"}}) {
        CanData data;
        // The pattern 0x55 shows whether bits outside the signal are left alone, such as the lower
        // half of byte 1 in the fifth case.
        data.fill(0x55);
        formats::putCanRawValue({.ByteNum = c.byte,
                                 .Bits = c.bits,
                                 .Bit0 = c.bit0,
                                 .LittleEndian = c.littleEndian,
                                 .Signed = c.isSigned},
                                c.value, data);
        EXPECT_EQ(QByteArrayView(data).toByteArray().toHex(), c.frame) << c.value;
    }
}

// A comma may be a decimal sign or part the arguments of IF. For the raw value 200 the results are
// 0.5 * 200 - 40 = 60, 200 * 0.5 - 40.5 = 59.5 and 200 - 256 = -56; the broken formula gives no
// value.
TEST(CanSignals, MayBeCalculatedWithDecimalCommas)
{
    formats::CanProfile stored =
        formats::parseCanProfile("[Common]\nDataReqs=4\n[Data00]\nBits=8\nSign=Unsigned\nCalculate=0,5*X-40\n"
                                 "[Data01]\nBits=8\nSign=Unsigned\nScale=0,5\nOffset=-40,5\n"
                                 "[Data02]\nBits=8\nSign=Unsigned\nCalculate=IF(X<128,X,X-256)\n"
                                 "[Data03]\nBits=8\nCalculate=X*\n");
    std::vector<std::optional<float>> values;
    for (formats::TCANDataReq &signal : stored.DataReq)
        values.push_back(formats::canValue(signal, {200}));
    EXPECT_THAT(values, ElementsAre(60, 59.5f, -56, std::nullopt));
}

TEST(CanFrames, HaveCeasedOnceTheyBreakTheirRhythm)
{
    struct Case {
        std::vector<quint64> intervals; // in turn
        int frames;
        quint64 ceasedAfter; // 0: never
        bool changes = false;
    };
    // A steady frame has ceased once the silence exceeds the limit plus its usual interval: 10,000
    // + 100 = 10,100 ms, or 10,000 + 9,000 = 19,000 ms. Never judged are five frames, which are
    // too few, intervals that alternate between 100 and 4,000 ms, frames 70 s apart, and data that
    // changes with each frame.
    for (const Case &c : {Case{{100}, 12, 10'100}, Case{{9000}, 12, 19'000}, Case{{100}, 5, 0},
                          Case{{100, 4000}, 40, 0}, Case{{70'000}, 40, 0}, Case{{100}, 40, 0, true}}) {
        FrameTable table;
        quint64 now = 0;
        for (int frame = 0; frame < c.frames; ++frame)
            table.store({.identifier = 7, .data = {quint8(c.changes ? frame : 0)}},
                        now += c.intervals[frame % c.intervals.size()]);
        // The limit itself still counts as alive, and one millisecond more does not. Cases with 0
        // must stay alive even after 1,000,000 ms.
        EXPECT_FALSE(table.hasCeased(7, 10s, now + c.ceasedAfter)) << c.intervals[0];
        EXPECT_EQ(table.hasCeased(7, 10s, now + c.ceasedAfter + 1), c.ceasedAfter > 0) << c.intervals[0];
        EXPECT_EQ(table.hasCeased(7, 10s, now + 1'000'000), c.ceasedAfter > 0) << c.intervals[0];
    }
}

TEST(CanFrames, WithACounterCanCeaseToo)
{
    for (const int numbers : {16, 15}) {
        FrameTable table;
        quint64 now = 0;
        // Byte 1 counts within its lower half, from 0 to 15 or to 14, and byte 2 changes along
        // with it as a checksum would. Unlike the changing data above, such a frame must still be
        // found to have ceased, after 60 s though not yet after 5 s.
        for (int frame = 0; frame < 400; ++frame)
            table.store({.identifier = 7, .data = {80, quint8(0x30 | frame % numbers), quint8(frame * 37)}},
                        now += 100);
        EXPECT_FALSE(table.hasCeased(7, 10s, now + 5000)) << numbers;
        EXPECT_TRUE(table.hasCeased(7, 10s, now + 60'000)) << numbers;
    }
}

// SOC is raw * 0.5 - 40, so 0x64 means 10 and 0xC8 means 60. The formula of Broken cannot be
// calculated, which leaves byte 2 of frame 512 unwritten. Plus and Minus read neighbouring bytes
// of frame 1024 in tenths.
constexpr char profile[] = "[Common]\nComment=A pack of 12 cells\nDataReqs=6\n"
                           "[Data00]\nID=256\nName=SOC\nBits=8\nSign=UNSIGNED\nScale=0.5\nOffset=-40\n"
                           "[Data01]\nID=512\nName=Broken\nBits=8\nByteNum=2\nWriteData=1+*\n"
                           "[Data02]\nID=512\nName=Mode\nBits=8\nWriteData=3+4\n"
                           "[Data03]\nID=512\nName=Limit\nBits=8\nByteNum=1\nWriteData=9\n"
                           "[Data04]\nID=1024\nName=Plus\nBits=8\nScale=0.1\n"
                           "[Data05]\nID=1024\nName=Minus\nBits=8\nByteNum=1\nScale=0.1\n";

// Position 0 has a gateway of type 1, the others one of type 3. Time passes faster than on a real tester.
struct Can : testing::Test {
    explicit Can(int systemType = 0, double speed = 1)
        : tester(linkedApi(), {.systemType = systemType}),
          board(tester.addBoard(Tester::Transport::Udp, speed))
    {
        tester.settings.CAN_Channels = 3;
        tester.settings.CAN_Port = 6768;
        putFile(iniPath, "[CAN_001]\nType=1\nCAN_Baud_Rate_K=250\n[CAN_002]\nIP=192.168.127.241\nCAN_Spec=1\n"
                         "[CAN_003]\nIP=192.168.127.242\n");
        putFile(tester.rootPath + "\\CAN\\Pack.CAN", profile);
        // Shortens the engine's waits so that the tests take moments. A test that must not lose a
        // signal through a slow machine raises silence itself.
        canTiming() = {.startDelay = 0ms, .tick = 20ms, .keepAlive = 100ms, .silence = 1500ms};
        // Gateway 0 speaks UDP and the others TCP. Their consecutive addresses have to agree with
        // those given for positions 2 and 3 in System.ini above.
        for (quint32 index = 0; index < 3; ++index) {
            gateways.push_back(must(simulator::SimulatedCanGateway::start(
                0xC0A87FF0 + index, index == 0 ? CanGateway::Type::Udp : CanGateway::Type::Tcp)));
        }
    }

    void switchOn()
    {
        tester.switchOn();
        // canGateways() is null until the engine has started them, so it is tested before use.
        const auto isConfigured = [](int position) {
            return canGateways() && canGateways()->isConfigured(position);
        };
        ASSERT_TRUE(eventually([&] { return isConfigured(0) && isConfigured(1) && isConfigured(2); }));
    }

    // Replaces what the bus carries, then waits until the engine has the first byte of the last
    // frame. That byte must differ from the one heard before, or the wait ends at once and proves
    // nothing.
    void carry(int position, const std::vector<CanGateway::Frame> &frames)
    {
        gateways[position]->with([&](CanGateway &gateway) { gateway.bus = frames; });
        ASSERT_TRUE(eventually([&] {
            return GetTCANRegData(position, frames.back().identifier)[0] == quint8(frames.back().data[0]);
        }));
    }

    static Step untilFull()
    {
        Step step = rest().end("SOC", ">= ", "50");
        // Marks the name as that of a CAN signal. The end is met at a raw value of 180, since 180
        // * 0.5 - 40 = 50.
        step.Ends[0].aiId = "CAN";
        return step;
    }

    // Writes the procedure and selects channel 7, but starts nothing, so a test can still change
    // files or parameters before it submits. Positions count from 0 here, while messages and
    // windows show them from 1.
    records::TStartTestParams requestOn(int position,
                                        const std::vector<Step> &steps = {untilFull(), endStep()})
    {
        putProcedure(tester.procedureFile("Road.000"), {}, steps);
        records::TStartTestParams params = tester.dialog();
        params.CANpos = qint16(position);
        platform::setField(params.CANprof, u"Pack.CAN");
        tester.positions[7].Stat = ChannelState::Selected;
        return params;
    }

    void startOn(int position, const std::vector<Step> &steps = {untilFull(), endStep()})
    {
        tester.submit(requestOn(position, steps));
        ASSERT_TRUE(tester.reaches(7, ChannelState::Active));
    }

    double amperes()
    {
        return board.with([](simulator::Board &each) { return each.channel(7).amperes(); });
    }

    Tester tester;
    simulator::SimulatedBoard &board;
    const QString iniPath = tester.sysPath + "\\System.ini";
    std::vector<std::unique_ptr<simulator::SimulatedCanGateway>> gateways;
};

TEST_F(Can, GatewaysAreSetUpOnceAndAgainWhenTheyComeBack)
{
    switchOn();
    EXPECT_TRUE(
        eventually([&] { return gateways[0]->with(&CanGateway::commands).contains(""); })); // kept alive
    EXPECT_TRUE(gateways[0]->with(&CanGateway::commands).contains("P15"));
    EXPECT_THAT(
        gateways[1]->with(&CanGateway::commands),
        ElementsAre("99#PPIP", "99$PPIP192168127001", "99$PPC03111", "99$P1141600000000FFFFFFFF00", "99RA"));

    must(gateways[2]->vanish());
    ASSERT_TRUE(eventually([] {
        return std::ranges::any_of(canMessages(), [](const auto &message) {
            return message.entry.text == "CAN Device @ 192.168.127.242 is offline.";
        });
    }));
    // A gateway that is offline takes no message.
    EXPECT_FALSE(SendCANmessage(2, {}));
    gateways[2]->with([](CanGateway &gateway) { gateway.commands.clear(); });
    must(gateways[2]->reappear());
    ASSERT_TRUE(eventually([] { return canGateways()->isConfigured(2); }));
    EXPECT_EQ(gateways[2]->with(&CanGateway::commands).size(), 4); // it still knows our address
    EXPECT_EQ(gateways[1]->with(&CanGateway::restarts), 1);
    // CAN frames hold at most eight bytes, so a length of 9 is refused.
    EXPECT_FALSE(SendCANmessage(0, {.length = 9}));

    carry(0, {{256, "\x64"}});
    // The new byte, 0x65, can arrive only if the gateway has been set up again after losing its
    // state, although no silence gave the loss away.
    gateways[0]->with(&CanGateway::powerCycle); // too short for a ping to miss it
    carry(0, {{256, "\x65"}});
}

TEST_F(Can, StartsOnceABoardAnswersAndItsPortIsFree)
{
    auto squatter = platform::Socket::open(platform::Socket::Kind::Udp);
    // Occupies 6769, one above CAN_Port, so that opening the engine's own socket fails.
    ASSERT_TRUE(squatter->bind({.port = 6769}));
    board.setFaults({.silent = true});
    // The long delay holds the start back until the board counts as silent. With the delay then at
    // 0, it is the silent board alone that still prevents the gateways.
    canTiming().startDelay = 1h;
    tester.switchOn();
    ASSERT_TRUE(eventually([] { return link::GetBoardLinkStates()[0] == 0; }));
    canTiming().startDelay = 0ms;
    processEventsFor(300ms);
    EXPECT_FALSE(canGateways());
    board.setFaults({});
    ASSERT_TRUE(eventually([&] { return tester.countEvents(0, 102) == 1; }));
    EXPECT_FALSE(canGateways());
    squatter = platform::Socket(-1);
    EXPECT_TRUE(eventually([] { return canGateways(); }));
    // The start is tried again until the port is free, but the failure is logged once, not at each
    // attempt.
    EXPECT_EQ(tester.countEvents(0, 102), 1);
}

TEST_F(Can, TypeFourMakesItATesterWithChambers)
{
    putFile(iniPath, "[CAN_001]\nType=4");
    tester.switchOn();
    ASSERT_TRUE(eventually([&] { return !tester.user.seen().isEmpty(); }));
    // The unary plus makes a plain value of each setting before std::pair takes it.
    EXPECT_EQ(std::pair(+tester.settings.Environmental_Chamber, +tester.settings.CAN_Channels),
              std::pair(62, 0));
    EXPECT_TRUE(contentOf(iniPath).contains("Environmental_Chamber=62"));
}

TEST_F(Can, AStartLeavesTheSignalsOfTheTestOnItsPosition)
{
    canTiming().silence = 1h;
    switchOn();
    startOn(1);
    const auto startOther = [&](const char *name, const QByteArray &content) {
        putFile(tester.rootPath + "\\CAN\\Other.CAN", content);
        records::TStartTestParams params = tester.dialog();
        params.CANpos = 1;
        platform::setField(params.CANprof, u"Other.CAN");
        platform::setField(params.TName, QString(name));
        tester.positions[0].Stat = ChannelState::Selected;
        tester.submit(params);
    };
    // The other profile lacks SOC, which the running test on this position goes by, so this start
    // is refused and channel 0 stays selected. The same content under another file name is
    // accepted below.
    startOther("A", QByteArray(profile).replace("SOC", "Level"));
    EXPECT_EQ(tester.positions[0].Stat, ChannelState::Selected);
    EXPECT_TRUE(eventually([&] { return tester.user.seen().join(u' ').contains("needs CAN position 2"); }));
    EXPECT_NE(FindCANDataReq(1, "SOC"), -1);
    startOther("B", profile);
    EXPECT_TRUE(tester.reaches(0, ChannelState::Active));
}

TEST_F(Can, AStartTellsOfEndsWhoseSignalsTheProfileLacks)
{
    switchOn();
    Step wrong = untilFull();
    wrong.end("SOH", "<= ", "80").end("User Def", "", "CAN_HEAT>50");
    // Makes SOH a CAN signal like the SOC of the first end. The user-defined end needs no such
    // mark, since CAN_HEAT carries its prefix.
    wrong.Ends[1].aiId = "CAN";
    startOn(1, {rest(), wrong, endStep()});
    const auto told = [&] { return tester.user.seen().join(u' '); };
    EXPECT_TRUE(eventually([&] {
        return told().contains("Step 2 of Road.000: CAN_HEAT\nStep 2 of Road.000: SOH");
    })) << told().toStdString();
    EXPECT_FALSE(told().contains("SOC"));
}

TEST_F(Can, ASignalEndsAStepAndStandsInTheDataFile)
{
    canTiming().silence = 10s; // no gateway is lost here, even if the machine is busy for long
    switchOn();
    // Frame 256 stands last because carry() waits for the last one. Its SOC of 10 is still below
    // 50, so the step goes on.
    carry(1, {{300, "\x01"}, {512, "\x11\x22\x33"}, {256, "\x64"}});
    startOn(1);
    ASSERT_TRUE(eventually([&] { return gateways[1]->with(&CanGateway::written).size() >= 2; }));
    // Byte 0 is 3 + 4 = 7 and byte 1 is 9. Byte 2 keeps the 0x33 that was heard on the bus,
    // because the formula for it is broken.
    EXPECT_EQ(gateways[1]->with(&CanGateway::written)[0],
              (CanGateway::Frame{512, QByteArray::fromHex("0709330000000000"), true}));
    EXPECT_EQ(tester.countEvents(0, 102), 1); // the broken formula

    // As after a restart of the program
    base::arrays().canPositions[1] = {};
    // With the file empty, the signals found below can come only from what was kept with the test.
    putFile(tester.rootPath + "\\CAN\\Pack.CAN", "");
    LoadCANSetStat();
    EXPECT_EQ(base::arrays().canPositions[1].ProfileName, "Pack.CAN");

    tester.engine->ShowCAN();
    // The name is found despite its spaces and lower case; the raw value 100 gives 10.
    EXPECT_EQ(GetCANDataReqValue(1, FindCANDataReq(1, " soc ")), 10);
    QWidget &window = *openWindow("TvkCANForm");
    type(window, "CANPosSE", "2");
    const QAbstractItemModel &raw = *child<QTableView>(window, "SGrid").model();
    const QAbstractItemModel &details = *child<QTableView>(window, "DetGrid").model();
    EXPECT_TRUE(
        eventually([&] { return raw.index(2, 3).data() == "F" && details.index(0, 7).data() == "10.000"; }));
    lookAt(window);
    click(window, "MsgBtn");
    lookAt(*openWindow("CANMsgForm"));

    carry(1, {{256, "\xC8"}});
    ASSERT_TRUE(tester.reaches(7, ChannelState::Completed));
    formats::TReadDataFile file(tester.dataFile(7));
    float soc = 0;
    // Reads to the last point, whose SOC must be the one that ended the step: 200 * 0.5 - 40 = 60.
    for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;)
        file.GetCANdata(0, soc);
    EXPECT_EQ(soc, 60);
}

TEST_F(Can, ATestKeepsTheProfileWithWhichItWasStarted)
{
    switchOn();
    const records::TStartTestParams params = requestOn(1);
    tester.engine->StartTestDLL(&params);
    // Removed right after the start was requested, so from here on the test has to live on its own
    // copy. The loop checks this both before and after the board has been started.
    must(platform::removeFile(tester.rootPath + "\\CAN\\Pack.CAN"));
    for (const ChannelState state : {ChannelState::Start, ChannelState::Active}) {
        ASSERT_TRUE(tester.reaches(7, state));
        base::arrays().canPositions[1] = {}; // as in the next run of the program
        LoadCANSetStat();
        EXPECT_NE(FindCANDataReq(1, "SOC"), -1) << int(state);
        tester.sendStartMessages();
    }
}

TEST_F(Can, ASuspendedTestTellsThatItKeepsAProfileWhichWasChangedSince)
{
    canTiming().silence = 1h; // or the test would be stopped for safety, since nothing is sent on its bus
    switchOn();
    startOn(1);
    records::TStartTestParams params = tester.dialog();
    platform::setField(params.CANprof, u"Pack.CAN");
    params.StartOption = records::StartKind::SuspendModifyResume;
    params.subChNr = 7;
    // Asks for another position than the one in use. The signals are still looked up on position 1
    // afterwards, where the test goes on.
    params.CANpos = 2;
    const QString path = tester.rootPath + "\\CAN\\Pack.CAN";
    const int levelBefore = FindCANDataReq(1, "SOC");
    // The unchanged profile goes first and must give no message; the changed one must give it. In
    // both rounds SOC keeps its index, so the test has not taken over the new file.
    for (const bool isChanged : {false, true}) {
        tester.engine->ChStopDLL(7, records::wordTrue, 0);
        ASSERT_TRUE(tester.reaches(7, ChannelState::Suspended));
        if (isChanged)
            putFile(path, contentOf(path).replace("SOC", "Level"));
        tester.submit(params);
        ASSERT_TRUE(tester.reaches(7, ChannelState::Active));
        EXPECT_EQ(tester.user.seen().join(u' ').contains("The test keeps the CAN profile"), isChanged);
        EXPECT_EQ(FindCANDataReq(1, "SOC"), levelBefore);
    }
}

TEST_F(Can, AProfileThatCannotBeReadStartsNoTest)
{
    switchOn();
    const records::TStartTestParams params = requestOn(1);
    const QString path = tester.rootPath + "\\CAN\\Pack.CAN";
    must(platform::removeFile(path));
    // A folder of the same name exists but cannot be opened as a file, which separates an
    // unreadable profile from one that is absent.
    must(platform::makeFolders(path)); // in its place
    tester.submit(params);
    EXPECT_EQ(tester.positions[7].Stat, ChannelState::Selected);
    EXPECT_TRUE(eventually([&] { return tester.user.seen().join(u' ').contains("Pack.CAN"); }));
}

TEST_F(Can, AnArchivedTestGoesOnByItsOwnProfile)
{
    // The rest of nine hours keeps the test in its first step. The second step needs SOC, so the
    // procedure depends on a profile that is by now neither on disk nor at the position, nor named
    // in the request.
    const std::vector<Step> steps{rest().end("StepTime", " = ", "9:0:0", "002"),
                                  Step("Chg Func", "Current ", "0.1|CAN_SOC+41"), endStep()};
    switchOn();
    startOn(1, steps);
    tester.engine->ResetChan(7);
    must(platform::removeFile(tester.rootPath + "\\CAN\\Pack.CAN"));
    base::arrays().canPositions[1] = {};

    records::TStartTestParams params = requestOn(1, steps);
    platform::setField(params.TName, u"Cell.008");
    platform::setField(params.CANprof, u"");
    tester.advancedStart = {.AdvStart = records::wordTrue,
                            .AdvChannel = 7,
                            .AppendToArchive = records::wordTrue,
                            .Step = 1,
                            .Range = 4,
                            .StepTypeIndex = 3,
                            .SelectedRecord = 1};
    tester.submit(params);
    EXPECT_TRUE(tester.reaches(7, ChannelState::Active));
}

TEST_F(Can, ASleepingPackIsNotJudgedByTheOneBefore)
{
    switchOn();
    // An SOC of 60 would end the step at once. Once the bus is quiet, the new test must take the
    // value as unknown and not complete on it.
    carry(1, {{256, "\xC8"}});
    gateways[1]->with([](CanGateway &gateway) { gateway.bus.clear(); });
    ASSERT_TRUE(eventually([] { return !canGateways()->IsActive(1); }));
    startOn(1);
    EXPECT_FALSE(GetCANDataReqValue(1, FindCANDataReq(1, "SOC")));
    EXPECT_FALSE(eventually([&] { return tester.positions[7].Stat == ChannelState::Completed; }, 500ms));
}

TEST_F(Can, ASignalThatNoLongerComesStopsTheTestThatGoesByIt)
{
    switchOn();
    // Many frames in a short time let the table learn their rhythm quickly.
    gateways[0]->with([](CanGateway &gateway) { gateway.framesPerSecond = 500; });
    const auto hasCeased = [](quint32 identifier) {
        return canFramesOf(0)->hasCeased(identifier, canTiming().silence, platform::tick64());
    };
    carry(0, {{512, "\x01"}, {256, "\x64"}});
    processEventsFor(100ms);
    // Frame 256 stops while 512 goes on, so the gateway itself stays active and just one signal
    // has ceased.
    carry(0, {{512, "\x03"}});
    ASSERT_TRUE(eventually([&] { return hasCeased(256); }));
    startOn(0);
    CheckCanPositions();
    EXPECT_EQ(tester.countEvents(1, 544), 0); // the unit that sends it may only now wake up

    carry(0, {{256, "\x65"}});
    // Now 512 has ceased, but the end of the step goes by SOC in 256, so the test may continue.
    ASSERT_TRUE(eventually([&] { return hasCeased(512); }));
    CheckCanPositions();
    EXPECT_EQ(tester.countEvents(1, 544), 0);

    // SOC was heard during this test and then stopped, which is the case that must end it, with a
    // single event.
    carry(0, {{512, "\x02"}});
    EXPECT_TRUE(eventually([&] { return tester.positions[7].Stat != ChannelState::Active; }));
    EXPECT_EQ(tester.countEvents(1, 544), 1);
}

// Before that the pack may allow less than the number with which a step begins.
struct CanSetPoints : Can {
    void expectToWait(const Step &step, const QByteArray &heard, double flowing)
    {
        canTiming().silence = 1h;
        switchOn();
        // Frame 768 belongs to no signal of the profile: the bus is alive, but the set point is
        // still unknown.
        carry(0, {{768, "\x01"}});
        startOn(0, {rest().end("StepTime", " = ", "0:0:1", "002"), step, endStep()});
        ASSERT_TRUE(eventually([&] { return tester.status[7].Step == 1 && amperes() == 0; }));
        processEventsFor(300ms);
        // The step must neither let current flow nor end while it waits.
        EXPECT_EQ(std::pair(amperes(), +tester.status[7].Step), std::pair(0.0, 1));
        // Byte 1 of frame 512 gives Limit the value 1, which the waveform test needs besides SOC.
        carry(0, {{512, "\x01\x01"}, {256, heard}});
        EXPECT_TRUE(eventually([&] { return std::abs(amperes() - flowing) < 0.01; })) << amperes();
    }
};

// Without current its end would be met.
TEST_F(CanSetPoints, OfAFunctionAreWaitedFor)
{
    // The raw value 1 gives an SOC of -39.5, and -39.5 + 41 = 1.5 A. The 2 is the number with
    // which the step begins and must not flow beforehand.
    expectToWait(Step("Chg Func", "Current ", "2|CAN_SOC+41").end("Current ", "<= ", "0.1", "003"), "\x01",
                 1.5);
}

TEST_F(CanSetPoints, OfAWaveformAreWaitedFor)
{
    putWaveform("Drive", levels("C|I|2|||0.1||||T|1|4", 2000));
    // 0x52 is 82, and 82 * 0.5 - 40 = 1, so the charge limit cuts the 2 A of the waveform to 1 A.
    expectToWait(Step("ZodeZaro", "", "Drive").limit("CAN", "IChg:SOC|IDis:Limit|IThr:0.1"), "\x52", 1);
}

// A resume gives the board its procedure anew.
TEST_F(CanSetPoints, OfAnotherStepAreWaitedForAndOutliveASuspension)
{
    canTiming().silence = 1h;
    switchOn();
    carry(0, {{768, "\x01"}});
    startOn(0, {rest().end("StepTime", " = ", "0:0:1", "002"),
                Step("Chg Func", "Current ", "0|CAN_SOC+40.5|3"), charge("2"), endStep()});
    const auto isSet = [&](quint16 code) {
        constexpr int firstStep = 1024;
        return eventually([&] {
            // Reads three step records from the board's memory and looks at the last, so the set
            // point is checked before the step is entered.
            return platform::valueAt<std::array<records::dlAlgParam, 3>>(
                       board.memory(7, firstStep, 3 * sizeof(records::dlAlgParam)))[2]
                       .ILim
                   == code;
        });
    };
    const auto flows = [&] { return eventually([&] { return std::abs(amperes() - 1) < 0.01; }); };
    ASSERT_TRUE(isSet(0));
    carry(0, {{256, "\x01"}});
    // 65,535 stands for 5 A, so 1 A is 65,535 / 5 = 13,107.
    ASSERT_TRUE(isSet(13107)); // of 5 A
    ChForceStepDLL(7);
    ASSERT_TRUE(flows()) << amperes();
    ChStopDLL(7, records::wordTrue, 0);
    ASSERT_TRUE(tester.reaches(7, ChannelState::Suspended));
    ResumePosDLL(7, 0);
    ASSERT_TRUE(tester.reaches(7, ChannelState::Active));
    EXPECT_TRUE(flows()) << amperes();
}

struct DriveCycles : Can, testing::WithParamInterface<int> {
    // The parameter is the system type of the tester; the speed of 10 shortens the long steps.
    DriveCycles() : Can(GetParam(), 10) {}

    void expectCurrent(const QByteArray &told, double wanted)
    {
        carry(0, {{1024, told}});
        EXPECT_TRUE(eventually([&] { return std::abs(amperes() - wanted) < 0.01; }))
            << amperes() << " A in place of " << wanted;
    }

    void goOnTo(int step)
    {
        ChForceStepDLL(7);
        ASSERT_TRUE(eventually([&] { return tester.status[7].Step == step; }));
    }

    void goOnToFullPack(int step)
    {
        goOnTo(step);
        // Both flags must be set, which proves that the waveform is playing. The current of 0 is
        // then the work of the limit and not of a step that has yet to begin.
        constexpr int plays = records::waveformRunsFlag | records::waveformHasPlayedFlag;
        ASSERT_TRUE(eventually([&] { return (tester.positions[7].Flags & plays) == plays; }));
        EXPECT_EQ(amperes(), 0);
    }
};

// A pack that is full tells a little less than 0, or 0 where it tells its limit with a minus.
TEST_P(DriveCycles, GoByWhatTheirPackHasToldBeforeTheProgramsRestart)
{
    // Plus reads 0x0A as 1.0 and 0xF9 as -0.7; Minus reads 0xF6 as -1.0 and then 0. The length is
    // given for the second text because its zero byte would otherwise end it.
    const QByteArray allowing("\x0A\xF6"), full("\xF9\x00", 2);
    const auto drive = [](const char *signal) {
        return Step("ZodeZaro", "", "Drive").limit("CAN", QByteArray("IThr:0.5|IChg:") + signal);
    };
    canTiming().silence = 1h;
    putFile(tester.rootPath + "\\v5_R950.bin", simulator::firmwareImage(46000));
    putWaveform("Drive", levels("C|I|2|||10||||T|10|4", 100));
    switchOn();
    carry(0, {{1024, allowing}});
    startOn(0, {rest().end("StepTime", " = ", "0:0:10", "002"), drive("Plus"), drive("Minus"),
                rest().end("StepTime", " = ", "99:0:0", "005"), drive("Plus"), drive("Minus"), endStep()});
    expectCurrent(allowing, 1);
    expectCurrent(full, 0);
    expectCurrent(allowing, 1);
    goOnTo(2);
    // Under Minus the same bytes let the whole 2 A of the waveform flow.
    expectCurrent(allowing, 2);
    expectCurrent(full, 0);
    goOnTo(3);
    // Steps 4 and 5 begin after the restart, with the pack last heard as full. They must start at
    // 0 A and still follow the signal afterwards.
    tester.restart();
    goOnToFullPack(4);
    expectCurrent(allowing, 1);
    expectCurrent(full, 0);
    goOnToFullPack(5);
    expectCurrent(allowing, 2);
}

INSTANTIATE_TEST_SUITE_P(, DriveCycles, testing::Values(0, 5, 7));

TEST_F(Can, ATestWhoseCurrentWaitsForASignalInVainIsStopped)
{
    switchOn();
    carry(0, {{768, "\x01"}});
    // SOC never comes, and the current of 0 would meet the end of the step. The test must stop
    // with a problem and not complete as though the pack were full.
    startOn(0, {Step("Chg Func", "Current ", "2|CAN_SOC").end("Current ", "<= ", "0.1", "002"), endStep()});
    EXPECT_TRUE(eventually([&] {
        CheckCanPositions();
        return tester.positions[7].Stat != ChannelState::Active;
    }));
    EXPECT_EQ(tester.positions[7].Stat, ChannelState::Problem);
    EXPECT_EQ(tester.countEvents(1, 544), 1);
}

TEST_F(Can, ASilentGatewayStopsItsTest)
{
    switchOn();
    carry(0, {{256, "\x64"}});
    startOn(0);
    // Here the whole gateway falls silent, not a single signal; the stop is logged once and noted
    // in the channel's problem bits.
    gateways[0]->setFaults({.silent = true});
    EXPECT_TRUE(eventually([&] { return tester.positions[7].Stat != ChannelState::Active; }));
    EXPECT_EQ(tester.countEvents(1, 544), 1);
    EXPECT_EQ(base::arrays().safety[7].ProblemBM, 0x100000u);
}

} // namespace
