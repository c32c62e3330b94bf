#include "engine/base/neighbours/devices.h"
#include "engine/base/neighbours/dialogs.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/state/arrays.h"
#include "engine/base/stores/procstore.h"
#include "engine/link/polling/markers.h"
#include "engine/link/tests/linkbench.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/positionflags.h"
#include "records/procedures/stepparam.h"

using namespace engine;
using namespace test;
using platform::valueAt;
using records::chInfoType;
using testing::ElementsAre;

namespace {

constexpr quint8 status = 0xC0; // in RF1

// A board of the first generation, which gives one reply to each poll, on either transport.
struct Decoding : testing::TestWithParam<Bench::Transport> {
    struct ScriptedBoard : simulator::Device {
        using Device::Device;
        Frames poll() override { return {reply(kind, data)}; }
        Frames carryOut(QByteArrayView) override { return {reply(Acknowledged)}; }

        quint8 kind = Status;
        QByteArray data;
    };

    void open(int systemType = 0)
    {
        bench.settings.SystemType = qint16(systemType);
        bench.boards[0].activeChan = 0;
        const bool byUdp = GetParam() == Bench::Transport::Udp;
        if (byUdp)
            putFile(Bench::sysPath + "\\IPBrd.cfg", "[Enabled]\r\nBrd_00=1\r\n");
        board.emplace(std::make_unique<ScriptedBoard>(0),
                      must(simulator::openBoardWire(0, byUdp ? "" : "boards0")));
        bench.open();
        base::arrays().boardComms[0].PingTimeOut = 20'000;
        bench.giveDataFile(0);
    }

    void hear(quint8 kind, QByteArrayView data)
    {
        board->with([&](ScriptedBoard &inside) {
            inside.kind = kind;
            inside.data = data.toByteArray();
        });
        PollTester(0, 0, 7);
    }

    const records::VBchInfoType &hear(const chInfoType &block)
    {
        hear(1, platform::bytesOf(block));
        return bench.status[block.Chan];
    }

    chInfoType lastStored() { return valueAt<chInfoType>(bench.storedRecords(0).last()); }

    static records::Taux_data filledWith(quint8 byte)
    {
        return valueAt<records::Taux_data>(QByteArray(96, char(byte)));
    }

    LinkBench bench{{.auxBoards = 1}};
    std::optional<simulator::Hosted<ScriptedBoard>> board;
};

INSTANTIATE_TEST_SUITE_P(Over, Decoding, testing::Values(Bench::Transport::Udp, Bench::Transport::Ethernet),
                         [](const auto &each) { return each.index == 0 ? "Udp" : "Ethernet"; });

TEST_P(Decoding, TakesAuxWordsFromTheBoardOnlyWhereItMeasuresThem)
{
    open();
    base::arrays().auxAssignments[0].NrInput = {2};
    base::PutCompiledStep(0, 3, {});
    base::PutCompiledEndCond(0, 3, 0, {.Oper = 5});
    struct Case {
        quint8 mode, step;
        char16_t device;
        std::array<int, 3> stored; // words 1, 2 and 43: 1 from the auxiliary boards, 2 from the channel's
    };
    for (const Case &c : {Case{1, 3, 0, {1, 1, 1}},
                          {1, 3, u'2', {1, 1, 2}},
                          {19, 0, 0, {1, 1, 1}},
                          {20, 3, 0, {1, 2, 2}},
                          {28, 0, 0, {2, 2, 2}}}) {
        bench.status[0].aux_data = filledWith(1);
        platform::setField(bench.boards[0].SpecialDevice, QString(QChar(c.device)));
        hear({.RF1 = c.mode, .Step = c.step, .step_time = 9, .aux_data = filledWith(2)});
        const chInfoType point = lastStored();
        EXPECT_EQ((std::array<int, 3>{point.aux_data.AsBytes[2], point.aux_data.AsBytes[4],
                                      point.aux_data.AsBytes[86]}),
                  c.stored)
            << +c.mode;
        EXPECT_EQ(+point.step_time, c.mode == 28 ? 0u : 9u);
        EXPECT_EQ(base::arrays().channelInfo[0].digitalInputs.has_value(), c.device == u'2') << +c.mode;
        EXPECT_EQ(bench.status[0].aux_data.AsBytes[0], 1);
        EXPECT_EQ(base::arrays().auxBlocks[0].AsAux_data.AsBytes[0], 2);
    }
    EXPECT_EQ(base::arrays().channelInfo[0].DigIN, 2);

    // The inputs of a group are entered after the board's own.
    bench.settings.Special_GUI = 4;
    EXPECT_EQ(hear({.Chan = 1, .RF1 = status}).aux_data.AsBytes[87], 1);
    EXPECT_EQ(hear({.Chan = 2, .RF1 = status}).aux_data.AsBytes[87], 0);
    base::arrays().auxAssignments[1].NrInput = {44}; // the last of them is measured there
    bench.status[1].aux_data = filledWith(7);
    EXPECT_EQ(hear({.Chan = 1, .RF1 = status}).aux_data.AsBytes[87], 7);
    EXPECT_EQ(base::arrays().channelInfo[1].digitalInputs, 1);
}

TEST_P(Decoding, EntersTheMonitoredInputBeforeTheChamber)
{
    open();
    bench.chambers[3] = {.ActTemp = -12.5, .ActHum = 400};
    bench.positions[0].EVchamber = 3;
    bench.positionExts[0].GlobalAuxVal = 25.25;
    for (const auto &[input, temperature] : {std::pair(0, -1250), {128, 2525}, {129, -1250}}) {
        bench.chParms[0].chg.GlobalAuxMonChan = qint16(input);
        const auto &shown = hear({.RF1 = status, .EV_Hum = 7});
        EXPECT_EQ(std::pair(+shown.EV_Temp, +shown.EV_Hum), std::pair(temperature, 0));
    }
}

TEST_P(Decoding, CorrectsTheCountersForAParallelResistor)
{
    open();
    bench.settings.UseParallelR = records::wordTrue;
    bench.positions[0].Stat = records::ChannelState::Active;
    bench.positionExts[0] = {.ParallelR = 10, .ParallelR_amp_ticks = 30, .ParallelR_watt_ticks = 300};
    base::procRows(0).legacy.resize(5);
    base::procRows(0).legacy[4].Option3 = 'Y';
    struct Case {
        quint8 mode, step;
        qint64 charge, energy;
    };
    for (const Case &c :
         {Case{1, 2, 70, 100}, {2, 2, 130, 400}, {1, 3, 130, 400}, {8, 2, 100, 100}, {2, 1, 100, 100}}) {
        const auto &shown =
            hear({.RF1 = quint8(status | c.mode), .Step = c.step, .amp_ticks = 100, .watt_ticks = 100});
        EXPECT_EQ(std::pair(qint64(shown.amp_ticks), qint64(shown.watt_ticks)), std::pair(c.charge, c.energy))
            << +c.mode << ' ' << +c.step;
    }
}

TEST_P(Decoding, CorrectsTheEnergyOfALongChargeForAParallelResistor)
{
    open();
    bench.settings.UseParallelR = records::wordTrue;
    bench.positions[0].Stat = records::ChannelState::Active;
    bench.positionExts[0] = {.ParallelR = 10, .ParallelR_watt_ticks = 300};
    constexpr quint64 half = quint64(1) << 63, all = ~quint64(0);
    const struct {
        quint8 mode;
        quint64 low;
        quint16 high;
        quint64 correctedLow;
        quint16 correctedHigh;
    } cases[] = {{1, half + 500, 0, half + 200, 0}, {1, 99, 1, all - 200, 0}, {2, all - 200, 0, 99, 1}};
    for (const int systemType : {0, 3}) {
        bench.settings.SystemType = qint16(systemType);
        for (const auto &c : cases) {
            const auto &shown = hear({.RF1 = quint8(status | c.mode),
                                      .Step = 2,
                                      .amp_ticks = qint64(1) << 50,
                                      .watt_ticks = c.low,
                                      .EXT_WATT_TICKS = c.high});
            EXPECT_EQ(std::pair(quint64(shown.watt_ticks), +shown.EXT_WATT_TICKS),
                      std::pair(c.correctedLow, +c.correctedHigh))
                << systemType << ' ' << +c.mode << ' ' << c.high;
        }
    }
}

TEST_P(Decoding, BeginsEachStepWithoutWhatAParallelResistorTookBeforeIt)
{
    open();
    bench.settings.UseParallelR = records::wordTrue;
    bench.positions[0].Stat = records::ChannelState::Active;
    bench.positionExts[0] = {.ParallelR = 10, .ParallelR_amp_ticks = 30};
    base::procRows(0).legacy.resize(9);
    base::procRows(0).legacy[4].Option2 = 'Y'; // goes on with the sums
    for (const auto &[step, taken] : {std::pair(2, 30), {3, 30}, {4, 0}}) {
        const auto &shown = hear(
            {.RF1 = status | 2, .Step = quint8(step), .test_time = 500, .step_time = 5, .amp_ticks = 100});
        EXPECT_EQ(qint64(shown.amp_ticks), 100 + taken) << step;
    }
}

TEST_P(Decoding, ShowsASafetyStopAsAProblemOnSystemType3)
{
    open(3);
    EXPECT_EQ(hear({.RF1 = status | 30, .RF2 = 192}).RF1, 30);
    base::arrays().safety[0].ProblemBM = 1;
    hear({.RF1 = 30, .RF2 = 192, .Rec_Number = 7});
    EXPECT_EQ(std::pair(+lastStored().RF1, +lastStored().RF2), std::pair(29, 253));
    base::arrays().safety[0].ProblemBM = 0; // as in the program's next run
    EXPECT_EQ(hear({.RF1 = status | 30, .RF2 = 192, .Rec_Number = 7}).RF1, 29);
    EXPECT_EQ(hear({.RF1 = status | 30, .RF2 = 192, .Rec_Number = 8}).RF1, 30) << "another stop";
}

TEST_P(Decoding, FiltersTheCurrentOnSystemType5AndRecordsEveryPoint)
{
    open(5);
    const auto current = [&](quint8 RF1, quint8 step, quint64 time, quint16 value) {
        return +hear({.RF1 = RF1,
                      .Step = step,
                      .current = value,
                      .status = 2,
                      .test_time = time,
                      .Rec_Number = value})
                    .current;
    };
    EXPECT_EQ(current(1, 1, 100, 1000), 1000);
    EXPECT_EQ(current(status | 1, 1, 110, 1600), 1600); // still settling
    EXPECT_EQ(current(status | 1, 1, 111, 3200), 1700);
    EXPECT_EQ(current(status | 1, 1, 111, 9999), 1700);
    EXPECT_EQ(current(1, 1, 111, 5000), 1700);
    EXPECT_EQ(current(1, 2, 200, 16), 16);
    EXPECT_EQ(current(status | 1, 2, 300, 32), 17); // nothing is left of the step before
    EXPECT_EQ(current(status | 30, 2, 310, 0), 0);
    EXPECT_EQ(current(status | 1, 2, 330, 800), 800); // nor of a stop
    EXPECT_THAT(bench.recordNumbers(0), ElementsAre(1000, 5000, 16));
}

TEST_P(Decoding, AChannelWhoseTimeStandsStillTellsOfMainsAndAlarmsOnSystemType5)
{
    open(5);
    const auto shown = [&](int RF1, int inputs) {
        const records::VBchInfoType &now =
            hear({.RF1 = quint8(status | RF1), .cycle = inputs << 24, .status = 2, .test_time = 100});
        return std::pair(+now.RF1, now.cycle >> 24);
    };
    EXPECT_EQ(shown(30, 3), std::pair(30, 3));
    EXPECT_EQ(shown(30 | 0x20, 1), std::pair(30 | 0x20, 1));
    EXPECT_EQ(shown(30, 3), std::pair(30, 3));
}

TEST_P(Decoding, ReportsTheFaultsAndDetailsOfAHighPowerChannel)
{
    open(5);
    chInfoType point{.RF1 = 29, .RF2 = 249};
    point.aux_data.AsBytes[11] = 3;
    hear(point);
    const std::vector<Bench::Event> events = bench.events(); // a busy machine adds some
    const auto fault = std::ranges::find(events, 141, &Bench::Event::code);
    ASSERT_NE(fault, events.end());
    EXPECT_EQ(std::tuple(fault->type, fault->p1), std::tuple(1, 0x300));

    static QString shown;
    neighbours::dialogs().showDownloadStatus = [](int channel, const QStringList &values) {
        shown = QString::number(channel) + ": " + values.join(u' ');
    };
    hear(9, QByteArray::fromHex("cdab 0700 0400 0102030405060aff"));
    EXPECT_EQ(shown, "4: 0xABCD 0x07 0x04 0x01 0x02 0x03 0x04 0x05 0x06 0x0A 0xFF");
}

TEST_P(Decoding, AppendsTheSectionsInTheirOrder)
{
    bench.settings.CAN_Channels = bench.settings.Smart_Battery_Boards = 1;
    open();
    bench.positions[0].CANpos = bench.positions[0].SMBbrd = 1;
    base::arrays().canPositions[0].IDlist = {0x101, 0x202};
    base::arrays().smbSetup[0].Pos[0].num_of_fields = 1;
    base::arrays().smbRawData[0].Pos[0] = {0xAA, 0xBB, 0xCC};
    base::arrays().extendedAuxReadings[0] = {0x1234};
    using CanData = neighbours::Devices::CanData;
    neighbours::devices().GetTCANRegData = [](int, quint32 identifier) {
        return CanData{quint8(identifier)};
    };
    neighbours::devices().GetCANShareData = [](int) { return CanData{9}; };

    const std::pair<int, const char *> cases[] = {
        {0, "01010000 0100000000000000 02020000 0200000000000000"},
        {62, "01010000 0900000000000000 00000000 0000000000000000"}};
    for (const auto &[chamberMode, frames] : cases) {
        bench.settings.Environmental_Chamber = qint16(chamberMode);
        hear({.RF1 = 1});
        EXPECT_EQ(bench.storedRecords(0).last().mid(8, 42),
                  QByteArray::fromHex(QByteArray("01001800") + frames + "02000200 aabb 04000200 3412 0000"));
    }
}

TEST_P(Decoding, APointKeepsWhatOnlyTheOneThatItReplacesHasTold)
{
    open();
    neighbours::exec().variableFlags = [](int) { return quint32(0x80); };
    neighbours::exec().ExecuteChan = [](int, bool) {
        return neighbours::StepPass{.replacesLastPoint = true};
    };
    bench.positionExts[0].VarF[0] = 1;
    bench.positions[0].Flags = records::variablesChangedFlag;
    hear({.RF1 = 1, .Rec_Number = 1});
    const QByteArray first = bench.storedRecords(0).last();
    bench.positionExts[0].VarF[0] = 2; // which nobody has marked
    hear({.RF1 = 1, .Rec_Number = 2});
    EXPECT_EQ(bench.storedRecords(0).last().mid(12), first.mid(12));
}

TEST_P(Decoding, ServesOneWaveformAStatusMarkersFirstAndInTurn)
{
    open();
    bench.boards[0].activeChan = 3;
    bench.positions[0].Flags = records::waveformRunsFlag;
    for (const int channel : {0, 1, 2})
        bench.positions[channel].Stat = records::ChannelState::Active;
    static std::vector<int> served;
    served.clear();
    neighbours::exec().HandleWaveformMarker = [](int channel, quint8, quint8) {
        return served.emplace_back(100 + channel) > 0;
    };
    neighbours::exec().RefillWaveformBuffer = [](int channel, quint8, quint8) {
        return served.emplace_back(channel) != 1;
    };

    chInfoType block{.RF1 = status | 1};
    for (int count = 0; count < 4; ++count) {
        block.aux_data.AsBytes[16 + 2] = count == 3 ? 126 : 0;
        hear(block);
        link::serveWaveform();
    }
    EXPECT_THAT(served, ElementsAre(1, 2, 2, 0, 102));
}

} // namespace
