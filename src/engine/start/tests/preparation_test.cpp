#include "engine/start/preparation/startingstatus.h"

#include "engine/base/stores/runningsteps.h"
#include "engine/library/linkedengine.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/readings/measurements.h"
#include "engine/start/files/setpoints.h"
#include "engine/start/preparation/channelcompile.h"
#include "engine/start/preparation/startchecks.h"
#include "engine/start/preparation/voltagedivider.h"
#include "engine/start/request/pendingstart.h"
#include "engine/start/tests/compiler/compilerfixture.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/dataheader.h"
#include "records/layouts.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/readings.h"
#include "testing/bench/bench.h"

namespace engine::start {
namespace {

using namespace records;
using platform::bytesOf;
using testing::ElementsAre;

const QString activeFile = Bench::sysPath + "\\Active\\Cell.002";

// A section's header and board record, for the place behind `before`.
QByteArray section(const QByteArray &before, HeaderType header = {})
{
    header.brdPtr = FilePointer(before.size() + sizeof header + 1);
    header.dataPtr = header.brdPtr + FilePointer(sizeof(BrdTypeStruct));
    header.datalen = sizeof(dtType);
    return before + bytesOf(header).toByteArray()
           + bytesOf(BrdTypeStruct{.activeChan = 3, .minorTic = 1250}).toByteArray();
}

// With an extension chunk behind it, which must not be taken for a status.
QByteArray point(const chInfoType &status, double time = 0)
{
    return bytesOf(std::array{dtType{time, status}, dtType{0, {.RF1 = 0x40, .cycle = -1}}}).toByteArray();
}

class Preparation : public testing::Test
{
protected:
    Preparation() : bench(linkedApi()) { bench.initialize(); }

    chInfoType start(int SMRFlag, int StSubFlag, const std::vector<Step> &steps = {})
    {
        position.SMRFlag = u8(SMRFlag);
        position.StSubFlag = u8(StSubFlag);
        return must(prepareStartingStatus(1, rowsOf(steps)));
    }

    ProcedureFile procedure(const QString &name, const std::vector<Step> &steps)
    {
        const QString path = Bench::rootPath + "\\Procedur\\" + name + ".000";
        putProcedure(path, "", steps);
        return must(readProcedureFile(path));
    }

    Bench bench;
    VBPositionData &position = bench.positions[1];
};

TEST_F(Preparation, APlainStartUsesUpItsCycleAndGoesOnFromTheTestBeforeItInARegime)
{
    position.initCycle = 5;
    EXPECT_EQ(bytesOf(start(0, 0)).toByteArray(), hex("01 0000 05").leftJustified(256, 0));
    EXPECT_EQ(+start(0, 0).cycle, 0);

    position.RegimePos = 3;
    platform::setField(position.DataFileName, u"Cell 1.5_002.002");
    putFile(Bench::sysPath + "\\Archive\\Cell 1.5_001.002",
            section({}) + point({.cycle = 9, .Step = 4, .test_time = 800, .Rec_Number = 70}));
    const chInfoType block = start(0, 0);
    EXPECT_EQ(std::tuple(+block.cycle, +block.Step, +block.test_time, +block.Rec_Number),
              std::tuple(9, 0, 800u, 70));
}

TEST_F(Preparation, ACallCarriesTheCountersAndItsReturnTheCallersLoops)
{
    QByteArray file = section({}) + point({.Step = 1, .loopcount = {3, 2}});
    position.HdrPtr = FilePointer(file.size() + 1);
    putFile(activeFile, section(file, {.CallDataPt = position.HdrPtr - 256}) + point({.Step = 7}));
    bench.status[1] = {.cycle = 4,
                       .Step = 7,
                       .step_time = 30,
                       .amp_ticks = (i64(1) << 62) + 9,
                       .hc_time = 6,
                       .loopcount = {8},
                       .lastType = 1,
                       .EXT_WATT_TICKS = 4097};
    Step goesOn = charge("1");
    goesOn.Option1 = goesOn.Option2 = 'Y';

    const chInfoType called = start(1, 129, {Step("  Do 1  "), Step("AdvCycle"), goesOn});
    EXPECT_EQ(
        std::tuple(+called.cycle, +called.Step, +called.step_time, +called.hc_time, +called.loopcount[0]),
        std::tuple(4, 0, 30u, 6u, 0));
    EXPECT_EQ(+called.lastType, 1) << "or its next charge would begin another half-cycle";
    EXPECT_EQ(+called.amp_ticks, +bench.status[1].amp_ticks);
    // Or its end conditions would count what the caller's last step did.
    const chInfoType fresh = start(1, 129, {Step("  Do 1  "), charge("1")});
    EXPECT_EQ(std::tuple(+fresh.step_time, +fresh.amp_ticks, +fresh.EXT_WATT_TICKS, +fresh.hc_time),
              std::tuple(0u, 0, 0, 6u));
    EXPECT_EQ(+start(1, 2, {goesOn, goesOn, charge("1")}).amp_ticks, 0);

    position.Flags = 7; // from a waveform
    const chInfoType back = start(1, 2, {goesOn, goesOn, rest()});
    EXPECT_EQ(std::tuple(+back.cycle, +back.Step, +back.step_time, +back.hc_time, +back.loopcount[0]),
              std::tuple(4, 2, 0u, 0u, 3));
    EXPECT_EQ(std::pair(+back.amp_ticks, +back.EXT_WATT_TICKS), std::pair(i64(10), 1));
    EXPECT_EQ(std::pair(+position.Flags, +position.StSubFlag), std::pair(1, 0));
}

TEST_F(Preparation, AJumpKeepsOnlyCycleTestTimeAndRecordNumber)
{
    const chInfoType last{.Chan = 1,
                          .cycle = 4,
                          .Step = 2,
                          .test_time = 500,
                          .step_time = 9,
                          .amp_ticks = 9,
                          .Lhc_time = 9,
                          .Prev_Watt = 9,
                          .Rec_Number = 77,
                          .Flags1 = 9,
                          .EXT_WATT_TICKS = 9};
    putFile(activeFile, section({}) + point(last));
    EXPECT_EQ(bytesOf(start(1, 0)).toByteArray(), bytesOf(last).toByteArray());

    pendingStart(1).advanced = {.AdvStart = -1, .Step = 6, .Loops = {0, 2}, .JumpStart = -1};
    const chInfoType expected{.Chan = 1,
                              .cycle = 4,
                              .Step = 5,
                              .test_time = 500,
                              .loopcount = {2},
                              .lastType = 4,
                              .Rec_Number = 77};
    EXPECT_EQ(bytesOf(start(1, 0)).toByteArray(), bytesOf(expected).toByteArray());
}

TEST_F(Preparation, AnAdvancedStartCountsInTheBoardsUnits)
{
    bench.chParms[1] = tenAmpereChannel().channel;
    TAdvancedStartData &advanced = pendingStart(1).advanced;
    advanced = {
        .TestTime = 60, .StepTime = 2, .Step = 3, .Cycle = 7, .Capacity = 1, .Energy = 5, .StepTypeIndex = 1};
    for (const auto &[boardType, range, amperes] :
         {std::tuple{1, 0, 1}, {1, 1, 1}, {1, 3, 1}, {7, 4, 1}, {0, 4, 10}}) {
        bench.boards[0].brdType = u8(boardType);
        advanced.Range = u8(range);
        const chInfoType block = start(3, 0);
        EXPECT_EQ(std::tuple(+block.test_time, +block.step_time, +block.Step, +block.cycle),
                  std::tuple(6000u, 200u, 2, 7));
        EXPECT_EQ(+block.amp_ticks, 23592600000 / amperes);
        EXPECT_NEAR(double(block.watt_ticks), 1546188226200000.0 / amperes, 1);
        VBchInfoType shown{};
        UnpackStatusRecord(shown, block);
        EXPECT_NEAR(link::ChannelAmpHours(1, shown), 1, 1e-4) << "on a board of type " << boardType;
    }

    constexpr int externalCharge = 8;
    bench.boards[0].brdType = 1;
    bench.extParams[1].ECCmax = 20;
    advanced.StepTypeIndex = externalCharge;
    EXPECT_EQ(+start(3, 0).amp_ticks, 23592600000 / 20);
}

TEST_F(Preparation, AnAdvancedStartGoesOnBelowZeroWhereAStepCountsDown)
{
    bench.chParms[1] = tenAmpereChannel().channel;
    pendingStart(1).advanced = {.Step = 3, .Capacity = -1, .Energy = -5, .Range = 4, .StepTypeIndex = 1};
    for (const int systemType : {0, 1, 3, 7}) {
        bench.settings.SystemType = i16(systemType);
        VBchInfoType shown{};
        UnpackStatusRecord(shown, start(3, 0));
        shown.RF1 = StepKind::Charge;
        const ChannelMeasurements values = link::measureChannel(1, shown);
        EXPECT_NEAR(values.Capacity, -1, 1e-3) << systemType;
        EXPECT_NEAR(values.Energy, -5, 1e-3) << systemType;
    }
}

TEST_F(Preparation, AnAdvancedStartDropsTheSetPointsOfTheLastTest)
{
    base::runningStep(1).procedure.setPoints[0].step = 2;
    position.SubLvl = 1; // where an archived test goes on
    for (const auto &[SMRFlag, kept] : {std::pair(1, 2), {3, 0}}) {
        position.SMRFlag = u8(SMRFlag);
        EXPECT_EQ(keptSetPoints(1, SubroutineMove::Entry, 0).setPoints[0].step, kept) << SMRFlag;
    }
}

TEST_F(Preparation, AnAppendedTestGoesOnFromItsLastRecordAndItsTimeOnTheShelf)
{
    putFile(activeFile,
            section({}) + point({.RF2 = 0xC1, .test_time = 18000, .Rec_Number = 77}, platform::now() - 1));
    pendingStart(1).advanced = {.AppendToArchive = -1, .TestTime = 60, .Step = 1};
    EXPECT_EQ(+start(3, 0).test_time, 9000u); // its last board had ticks of 5 ms, this one has 10
    EXPECT_EQ(quint8(contentOf(activeFile).at(416 + 64 + 10)), 0xA0);

    pendingStart(1).advanced.AddShelfTime = -1;
    const chInfoType block = start(3, 0);
    EXPECT_NEAR(double(block.test_time), 9000 + 86400 * 100, 20000);
    EXPECT_EQ(+block.Rec_Number, 77);
}

TEST_F(Preparation, AnAppendedRestGoesOnInTheScaleOfTheChargeBeforeIt)
{
    bench.chParms[1] = tenAmpereChannel().channel;
    bench.chParms[1].dis.Imax = 20;
    putFile(activeFile, section({}) + point({.RF1 = 1}) + point({.RF1 = 30}));
    for (const auto &[appends, step, amperes] : {std::tuple(wordTrue, 4, 10),
                                                 {wordTrue, 1, 10},
                                                 {wordTrue, 2, 20},
                                                 {wordTrue, 21, 10},
                                                 {i16(0), 4, 20}}) {
        pendingStart(1).advanced = {
            .AppendToArchive = appends, .Step = 1, .Capacity = 1, .Range = 4, .StepTypeIndex = u8(step)};
        EXPECT_EQ(+start(3, 0).amp_ticks, 23592600000 / amperes) << appends << step;
        EXPECT_EQ(bench.status[1].LastFlow, appends ? 1 : 0);
    }
}

TEST_F(Preparation, AVoltageDividerScalesTheChannelUntilItIsRestored)
{
    bench.chParms[1] = tenAmpereChannel().channel;
    const QByteArray before = bytesOf(bench.chParms[1]).toByteArray();
    bench.positionExts[1].VDivHiR = 3;
    bench.positionExts[1].VDivLoR = 1;
    must(ApplyVoltageDivider(1));
    const TVBChParm scaled = bench.chParms[1];
    EXPECT_EQ(std::tuple(+scaled.maxV, +scaled.chg.Vsafe, +scaled.dis.Plim, +scaled.chg.Imax),
              std::tuple(20.f, 20.f, 200.f, 10.f));
    EXPECT_EQ(platform::valueAt<float>(contentOf(Bench::sysPath + "\\VoltDivSpec.dat"), 44), 5);

    for (int time = 0; time < 2; ++time) {
        must(RestoreVoltageDivider(1));
        EXPECT_EQ(bytesOf(bench.chParms[1]).toByteArray(), before);
    }
}

TEST_F(Preparation, ShortPulsesMayTakeThreeQuartersOfABoard)
{
    bench.boards[0].activeChan = 3;
    procedure("Sub", {Step("Pls Dis ").end("PulseLow", "=  ", "1").end("PulseOn", "=  ", "0.00125")});
    const ProcedureFile main = procedure("Main", {Step("SubRout ", "", "Main"), Step("SubRout ", "", "Sub")});
    bench.positions[0].Stat = bench.positions[2].Stat = ChannelState::Active;
    bench.positions[3].Stat = ChannelState::Completed;
    EXPECT_TRUE(CheckOneMsPulseShare(1, main));
    bench.positions[3].Stat = ChannelState::Suspended;
    EXPECT_THAT(eventsOf(compileForChannel(1, main)), ElementsAre(326));
    EXPECT_TRUE(CheckOneMsPulseShare(1, procedure("Plain", {rest()})));
}

TEST_F(Preparation, LooksIntoTheFilesThatAProcedureCalls)
{
    bench.boards[0].brdType = 1;
    putFile(Bench::rootPath + "\\Waveforms\\Drive.QWF", "c\tI\t0.1\t\t\t1\t\t\t\tT\t1\t2\r\n");
    const auto compiled =
        compileForChannel(1, procedure("Wave", {rest(), Step("ZodeZaro", "", "Drive")})).value();
    EXPECT_EQ(std::pair(+compiled.steps[1].SType, +compiled.endArea[compiled.steps[1].EndPtr + 15]),
              std::pair(1, 0x22));

    const ProcedureFile main = procedure("Main", {rest(), Step("SubRout ", "", "Sub")});
    procedure("Sub", {rest(), rest(), Step("EMLP Dis", "", "Missing").end("Voltage ", "<= ", "1")});
    EXPECT_THAT(eventsOf(compileForChannel(1, main)), ElementsAre(1205));
}

TEST_F(Preparation, AHyperSwitchingBoardKeepsNoLowestVoltageInAWaveform)
{
    bench.boards[0].brdType = 1;
    bench.boards[0].SpecialRange = SpecialRange::HyperSwitching;
    const auto limitedBy = [&](const char *signals) {
        return compileForChannel(
            1, procedure("Wave", {rest(), Step("ZodeZaro", "", "Drive").limit("CAN", signals)}));
    };
    EXPECT_TRUE(limitedBy("|IChg:|IDis:IMAX|VDis:|IThr:0.5"));
    EXPECT_THAT(eventsOf(limitedBy("|IChg:|IDis:IMAX|VDis:VMIN|IThr:0.5")), ElementsAre(166));
}

TEST_F(Preparation, CombinedChannelsMustAgreeAndAllTestsShareTheDataRate)
{
    bench.settings.SystemType = 5;
    bench.combinedChannels[0].NumBlocked = 2;
    bench.status[2].voltage = 26214; // 2 V
    EXPECT_TRUE(CombinedVoltagesAgree(0));
    bench.status[2].voltage += 131;
    EXPECT_FALSE(CombinedVoltagesAgree(0));

    bench.settings.T5MinRepTime = 10;
    putFile(activeFile, section({}, {.MaxStepsPerSec = 20, .MaxDataRate = 30}) + point({}));
    EXPECT_TRUE(CheckSystemType5DataRate(0, 40, 10));
    EXPECT_FALSE(CheckSystemType5DataRate(0, 40, 11));
    position.Stat = ChannelState::Completed;
    EXPECT_TRUE(CheckSystemType5DataRate(0, 40, 11));
}

// The board holds one. The steps themselves hold only the beginnings of these two names.
TEST_F(Preparation, TwoPulseProfilesOfAProcedureAreToldApartByTheirWholeNames)
{
    bench.boards[0].brdType = 3;
    bench.boards[0].activeChan = 0;
    bench.chParms[0].dis.Ratio1 = bench.chParms[0].dis.IoutSlope1 = 1;
    bench.chParms[0].dis.IoutOffset1 = 100;
    const auto neighbour = [](const char *time, const char *next) {
        return discharge("0", '1').end("StepTime", " = ", time, next).report("StepTime", "0.1");
    };
    const auto pulse = [](const char *name) {
        putFile(Bench::rootPath + "\\EMLP\\" + name + ".EMLP", "1\t1\t1\r\n");
        return Step("EMLP Dis", "", name, '1').end("Voltage ", "<= ", "1", "004");
    };
    const auto played = [&](const char *one, const char *other) {
        return eventsOf(compileForChannel(
            0, procedure("Pulses", {neighbour("0:0:5", "002"), pulse(one), neighbour("2", "005"),
                                    neighbour("2", "005"), pulse(other), endStep()})));
    };
    EXPECT_THAT(played("Профиль импульса 1", "Профиль импульса 1"), ElementsAre());
    EXPECT_THAT(played("Профиль импульса 1", "Профиль импульса 2"), ElementsAre(1240));
}

} // namespace
} // namespace engine::start
