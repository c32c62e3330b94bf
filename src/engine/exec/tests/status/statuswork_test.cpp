#include "engine/exec/supervision/statuswork.h"

#include "engine/api/link.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/arrays.h"
#include "engine/base/stores/procstore.h"
#include "engine/base/timing/clocks.h"
#include "engine/exec/supervision/executeall.h"
#include "engine/exec/supervision/executechan.h"
#include "engine/exec/supervision/status/currentcorrection.h"
#include "engine/library/linkedengine.h"
#include "engine/link/commands/commands.h"
#include "engine/link/polling/multilevelpulse.h"
#include "engine/start/pulses/channelprofile.h"
#include "engine/start/waveform/counters.h"
#include "engine/start/waveform/waveformdata.h"
#include "platform/bytes.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "testing/bench/bench.h"

namespace engine::exec {
namespace {

using namespace test;
using link::MultiLevelPulse;
using platform::valueAt;
namespace StepKind = start::StepKind;

const QString dataFile = Bench::sysPath + "\\Active\\Cell.001";
constexpr int headerSize = 416;

class StatusWork : public testing::Test
{
protected:
    explicit StatusWork(int systemType = 0) : bench(linkedApi(), {.systemType = systemType}) {}
    ~StatusWork() override { CloseLAN(); }

    void switchOn()
    {
        board = &bench.addBoard();
        InitLAN(Bench::adapter, Bench::sysPath.toLatin1());
        bench.initialize();
        InitProcDataArray();
        bench.positions[0].Stat = records::ChannelState::Active;
        platform::setField(bench.positions[0].DataFileName, u"Cell.001");
        putFile(dataFile, QByteArray(headerSize, 0));
    }

    static void run(void (*phase)(Pass &), bool isDataPoint = false)
    {
        Pass pass(0, true, isDataPoint);
        phase(pass);
    }

    Bench bench;
    records::VBchInfoType &status = bench.status[0];
    simulator::SimulatedBoard *board = nullptr;
};

// A hyper-switching board runs a test's discharge as a charge in range 4.
TEST_F(StatusWork, TellsADischargeInATestAlone)
{
    switchOn();
    bench.boards[0].SpecialRange = 4;
    for (const auto &[state, mode] :
         {std::pair(records::ChannelState::Active, 2), {records::ChannelState::Available, 1}}) {
        bench.positions[0].Stat = state;
        status.RF1 = 1;
        ExecuteChan(0, false);
        EXPECT_EQ(+status.RF1, mode);
    }
}

TEST_F(StatusWork, SumsAWaveformsChargeAndDischargeApart)
{
    switchOn();
    bench.positions[0].Flags = records::waveformRunsFlag;
    bench.positions[0].Stat = records::ChannelState::Starting; // as for a moment after each resume
    const auto report = [&](quint8 mode, qint64 ticks, bool hasZeroPoint = true) {
        const start::ChargeAndEnergy counters{ticks, {quint64(10 * ticks), quint16(ticks < 0 ? 0xFFFF : 0)}};
        status.RF1 = mode;
        start::setCounters(status, hasZeroPoint ? withZeroPoint(counters) : counters);
        ExecuteChan(0, false);
    };
    report(4, 0);
    report(4, 0, false); // a data point from before the start
    report(1, 30);
    report(2, -20);
    report(1, -15);
    report(30, -10);
    EXPECT_EQ(std::tuple(+status.hc_amp_ticks, +status.hc_watt_ticks, +status.EXT_HC_WATT_TICKS),
              std::tuple(40, 400, 0));
    EXPECT_EQ(std::tuple(+status.Lhc_amp_ticks, +status.Lhc_watt_ticks, +status.EXT_LAST_HC_WATT),
              std::tuple(50, 500, 0));
}

// The program ended while its first levels were being loaded.
TEST_F(StatusWork, SuspendsAWaveformThatNeverBegan)
{
    switchOn();
    bench.positions[0].Flags = records::waveformRunsFlag;
    status = {.RF1 = 4, .Step = 127};
    for (int count = 0; count < 5; ++count)
        ExecuteChan(0, false);
    ExecuteAll();
    EXPECT_EQ(bench.countEvents(1, 154), 1);
    EXPECT_TRUE(start::runsWaveform(0));
}

TEST_F(StatusWork, KeepsTheImpedanceInTheDataFile)
{
    switchOn();
    status.RF1 = 27;
    status.current = 13107; // 1 A
    // The voltage drops by 0.1 V at once and then keeps falling.
    for (int sample = 0; sample < 20; ++sample)
        status.aux_data.AsWords[20 - sample] =
            quint16(50000 - (sample ? 1311 + 7 * sample : 0) + (sample == 2) * 900);
    run(updateImpedance);
    float &ACimp = base::arrays().channelInfo[0].ACimp;
    EXPECT_NEAR(ACimp, 0.1, 1e-4);
    EXPECT_EQ(valueAt<float>(contentOf(dataFile), 213), ACimp);

    ACimp = 0;
    status.RF1 = 4;
    run(updateImpedance);
    EXPECT_NEAR(ACimp, 0.1, 1e-4);
}

TEST_F(StatusWork, TellsOfAnOldWaveformStepOnce)
{
    switchOn();
    procData(0).ActiveStep.StepType = StepKind::BoardWaveform;
    run(finishStatus);
    run(finishStatus);
    base::ShowSafeMessage("last");
    ASSERT_TRUE(eventually([&] { return !bench.user.seen().filter("last").isEmpty(); }));
    EXPECT_EQ(bench.user.seen().filter("Old Waveform????").size(), 1);
}

class MultiLevelPulses : public StatusWork
{
protected:
    // A charge of 2 s, then 2.5 ms at 1 A and 1 ms at 2 A, on a board with a tick of 1 ms.
    MultiLevelPulses()
    {
        bench.boards[0] = {.brdType = 3, .activeChan = 0, .minorTic = 1000};
        switchOn();
        putFile(Bench::rootPath + "\\EMLP\\Burst.EMLP", "1\t2.5\t1\r\n2\t1\t1\r\n");
        base::ProcRows &rows = base::procRows(0);
        rows.legacy.resize(4);
        rows.text.resize(4);
        platform::setField(rows.legacy[1].SType, u" Charge ");
        platform::setField(rows.legacy[2].SType, u"EMLP Chg");
        rows.legacy[2].Range = '1';
        rows.text[2].Value = "Burst";
        rows.legacy[3].Option2 = 'Y'; // the step behind the pulse goes on with its sums
        bench.chParms[0].chg.Ratio1 = 1;
        must(start::LoadEmlpProfile(0));

        THandleProcData &data = procData(0);
        data.Step = 0;
        data.ActiveStep.StepType = StepKind::Charge;
        data.TestStepStr.Ends[0].Value = "0:0:2";
        status = {.RF1 = 1, .test_time = 2000, .amp_ticks = 500, .Rec_Number = 10};
        run(armFrontPorch);
    }

    // The board has taken `samples` voltages, 40001 and upwards, and reports the step behind the pulse.
    std::vector<records::chInfoType> pulse(int samples, bool porchIsRecorded)
    {
        QByteArray words = platform::bytesOf(quint16(14 + 2 * samples)).toByteArray();
        for (int sample = 1; sample < samples; ++sample)
            words.append(platform::bytesOf(quint16(40000 + sample)));
        board->with([&](simulator::Board &b) { b.channel(0).area(0xB000).replace(14, words.size(), words); });
        link::multiLevelPulseOf(0).Status = MultiLevelPulse::Over;
        run(finishStatus, porchIsRecorded);
        status.Step = 2;
        run(finishStatus);

        FlushCloseDataFile(0, 2);
        const QByteArray file = contentOf(dataFile);
        std::vector<records::chInfoType> points;
        for (qsizetype offset = headerSize; offset < file.size(); offset += 264)
            points.push_back(valueAt<records::chInfoType>(file, offset + 8));
        return points;
    }

    QByteArray totalsOnBoard() const
    {
        return board->with([](simulator::Board &b) { return b.channel(0).area(0xB000).mid(0xFEFF, 52); });
    }
};

TEST_F(MultiLevelPulses, PauseThePollingAndAreRecordedAfterwards)
{
    const MultiLevelPulse &state = link::multiLevelPulseOf(0);
    const quint64 before = base::GetTickCount64ms();
    run(finishStatus);
    EXPECT_EQ(state.Status, MultiLevelPulse::Waiting);
    EXPECT_GE(state.StopPingTime, before + 1000);
    EXPECT_EQ(state.ResumePingTime - state.StopPingTime, 1000u + 3 + 200);

    std::vector<std::tuple<int, int, int, int, int>> seen;
    for (const records::chInfoType &point : pulse(35, true))
        seen.emplace_back(+point.Rec_Number, +point.RF2, point.test_time * 10 + point.hc_time, +point.current,
                          +point.voltage);
    EXPECT_EQ(seen, (decltype(seen){{11, 0, 20001, 13107, 40001},
                                    {12, 1, 20011, 13107, 40011},
                                    {13, 1, 20021, 13107, 40021},
                                    {14, 1, 20025, 13107, 40025},
                                    {15, 1, 20026, 26214, 40026},
                                    {16, 129, 20034, 26214, 40033}}));

    const qint64 charge = std::llround((25 * 13107 + 9 * 26214) / 10.0);
    const QByteArray totals = totalsOnBoard();
    EXPECT_EQ(std::tuple(valueAt<quint32>(totals), valueAt<qint64>(totals, 4), valueAt<qint64>(totals, 20)),
              std::tuple(6, 3, charge));
    EXPECT_EQ(std::tuple(+status.Rec_Number, +status.test_time, +status.amp_ticks),
              std::tuple(16, 2003, 500 + charge));
    run(finishStatus);
    EXPECT_EQ(state.Status, MultiLevelPulse::None);
}

// Of the 2 s before the pulse, 0.5 s are left.
TEST_F(MultiLevelPulses, PauseThePollingInTimeWhenTheProgramIsStartedJustBefore)
{
    status.step_time = 1500;
    run(finishStatus);
    EXPECT_LE(link::multiLevelPulseOf(0).StopPingTime, base::GetTickCount64ms());
}

TEST_F(MultiLevelPulses, AreNotAwaitedOnceTheirChannelWasSentElsewhere)
{
    run(finishStatus);
    procData(0).Step = 5;
    run(armFrontPorch);
    ChStopDLL(0, records::wordTrue, 0);
    EXPECT_TRUE(link::hasBeenStopped(0));
}

TEST_F(MultiLevelPulses, MayEndEarly)
{
    const auto points = pulse(15, true);
    ASSERT_EQ(points.size(), 3u);
    EXPECT_EQ(points.back().RF2, 133);
}

TEST_F(MultiLevelPulses, AreOnlyCountedBehindAnUnrecordedPorch)
{
    EXPECT_TRUE(pulse(35, false).empty());
    EXPECT_EQ(valueAt<qint64>(totalsOnBoard(), 4), 3);
}

class SystemType5 : public StatusWork
{
protected:
    SystemType5() : StatusWork(5) { switchOn(); }

    void loadChargeStep(quint16 current)
    {
        THandleProcData &data = procData(0);
        data.Step = 2;
        data.Range = 4;
        data.ActiveStep.StepType = StepKind::Charge;
        data.dlAlg = {.SType = 0x101, .ILim = current, .VLim = 60000, .PLim = 0xFFFFFFFF};
        data.T5CurrentAdjust = {.LastSetTime = now, .StartTime = now};
        SetAdjustTargetCurrent(0);
    }

    // The current limit afterwards.
    int after(int ticks, quint16 current, quint16 voltage = 30000)
    {
        status.test_time = now += ticks;
        status.current = current;
        status.voltage = voltage;
        run(finishStatus);
        return currentLimit();
    }

    // As the board holds it.
    int currentLimit() const { return valueAt<quint16>(board->memory(0, 1024 + 2 * 16, 16), 2); }

    static void leaveStep(Pass &pass) { undoCorrection(pass); }

    qint64 now = 0;
    const QString settings = Bench::sysPath + "\\T5CurrentAdjust.ini";
};

TEST_F(SystemType5, CorrectsTheCurrentOfAStep)
{
    must(LoadCurrentAdjustSettings());
    bench.chParms[0].chg.Ioffset3 = 10;
    loadChargeStep(1000);
    EXPECT_EQ(after(100, 990), 0);

    putFile(settings, "[General]\r\nInUse=1\r\n");
    must(LoadCurrentAdjustSettings());
    EXPECT_TRUE(contentOf(settings).contains("Kp=0.0500000007450581"));
    loadChargeStep(1000);
    EXPECT_EQ(after(4, 0), 0); // too early to count
    EXPECT_EQ(after(25, 980), 0);
    EXPECT_EQ(after(25, 1000), 1015);
    EXPECT_EQ(after(50, 990), 1029);
    EXPECT_EQ(after(50, 0, 59990), 1029); // held down by the voltage limit
    EXPECT_EQ(after(50, 1008), 1029);     // not worth sending
    bench.chParms[0].chg.Vslope = 0.9f;   // the board's own limit reads as 54000
    EXPECT_EQ(after(50, 0, 53995), 1029);
    run(leaveStep);
    EXPECT_EQ(currentLimit(), 1000);

    loadChargeStep(1000);
    ASSERT_EQ(after(50, 990), 1015);
    noteChannelReloaded(0);
    run(leaveStep);
    EXPECT_EQ(currentLimit(), 1015) << "The place holds a step of another procedure.";

    loadChargeStep(65500);
    EXPECT_EQ(after(50, 60000), 65534) << "The largest code would be no limit.";
}

TEST_F(SystemType5, AimsAtTheMeanOfCombinedChannels)
{
    bench.combinedChannels[0].NumBlocked = 1;
    bench.chParms[0].chg.Ioffset3 = 3;
    bench.chParms[1].chg.Ioffset3 = 4;
    bench.chParms[1].chg.Islope3 = 1.5;
    loadChargeStep(1000);
    EXPECT_EQ(procData(0).T5CurrentAdjust.ILim, 1257);
}

TEST_F(SystemType5, StopsAWaveformLevelThatOverruns)
{
    bench.positions[0].Flags = records::waveformRunsFlag;
    bench.positions[0].WFReturnStep = 4;
    start::waveFormData(0).ring[17].duration = 10;
    for (const int ticks : {100, 110, 111}) {
        EXPECT_EQ(base::arrays().safety[0].ProblemBM, 0u);
        status.Step = 17;
        status.step_time = ticks;
        run(trackWaveformStep);
        EXPECT_EQ(status.Step, 4);
    }
    EXPECT_EQ(base::arrays().safety[0].ProblemBM, 0x2000u);
    EXPECT_EQ(bench.countEvents(6, 10), 1);
}

} // namespace
} // namespace engine::exec
