#include "engine/library/linkedengine.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/readings/measurements.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/oneof.h"
#include "records/channel.h"
#include "records/dataheader.h"
#include "records/layouts.h"
#include "records/readings.h"
#include "testing/bench/tester.h"
#include "testing/bench/waveform.h"

#include <map>

// What somebody enters flows through the cell, and comes back in the engine's readings and in the data file,
// on channels that discharge more than they charge, begin below 0 V and have external devices of other sizes.
using namespace test;
using enum records::ChannelState;
using formats::TTimeData;

namespace {

constexpr double chargeBefore = 10;
constexpr int PulseAtLow = 33, PulseAtHigh = 34; // end codes

enum Quantity { StepTime, Current, Voltage, Power, Resistance, Charge, Energy };

struct Entry {
    Step step;
    Quantity quantity;
    double value;                             // at the step's end
    std::pair<Quantity, double> between = {}; // two reports; of a pulse, at its low level
};

struct Hardware {
    int systemType, boardType, minorTic, channelsOnBoard;
    std::array<double, 3> ratios;

    bool isWide() const { return systemType == 1; }
};

double valueOf(Quantity quantity, const TTimeData &point)
{
    const double amperes = std::abs(point.Current), volts = point.Voltage;
    const double values[] = {point.StepTime,        amperes,         volts,
                             amperes * volts,       volts / amperes, std::abs(point.Capacity),
                             std::abs(point.Energy)};
    return values[quantity];
}

Step lasting(Step step)
{
    return step.end("StepTime", " = ", "0:1:0");
}

Entry pulse(const char *type, const char *mode, Quantity quantity, const char *high, const char *low)
{
    Step step(type, mode, high);
    step.end("PulseLow", "=  ", low)
        .end("PulseOn", "=  ", "0.5")
        .end("Period", "=  ", "1")
        .end("Rprt/Stp", "=  ", "2")
        .end("Puls/Rpt", "=  ", "10");
    return {step, quantity, atof(high), {quantity, atof(low)}};
}

Entry waveform(const char *level, Quantity quantity, double value)
{
    static int count = 0;
    const QString name = QString("Wave %1").arg(++count);
    putWaveform(name, levels(level));
    return {Step("ZodeZaro", "", name.toLatin1()), quantity, value};
}

// Every board takes these.
std::vector<Entry> plainEntries()
{
    return {
        {lasting(charge("3")), Current, 3},
        {lasting(discharge("15")), Current, 15},
        {charge("3").end("Voltage ", ">= ", "3.75").report("StepTime", "0:1:0"),
         Voltage,
         3.75,
         {StepTime, 60}},
        {discharge("15").end("Voltage ", "<= ", "3.1").report("Voltage ", "0.01"),
         Voltage,
         3.1,
         {Voltage, 0.01}},
    };
}

std::vector<Entry> countedEntries()
{
    return {
        {charge("3").end("Amp Hour", ">= ", "0.25").report("Amp Hour", "0.1"), Charge, 0.25, {Charge, 0.1}},
        {discharge("15").end("Amp Hour", ">= ", "1").report("Amp Hour", "0.4"), Charge, 1, {Charge, 0.4}},
        {charge("3").end("Watt Hr ", ">= ", "1.5").report("Watt Hr ", "0.4"), Energy, 1.5, {Energy, 0.4}},
        {discharge("15").end("Watt Hr ", ">= ", "2").report("Watt Hr ", "0.8"), Energy, 2, {Energy, 0.8}},
    };
}

std::vector<Entry> otherEntries()
{
    return {
        {lasting(Step(" Charge ", "Voltage ", "3.7")), Voltage, 3.7},
        {lasting(Step(" Charge ", " Power  ", "12")), Power, 12},
        {lasting(Step("Dischrge", " Power  ", "40")), Power, 40},
        {lasting(Step("Dischrge", " Resis  ", "0.2")), Resistance, 0.2},
        {lasting(charge("9").limit(" Power  ", "12")), Power, 12},
        {lasting(discharge("24").limit(" Power  ", "40")), Power, 40},
        {lasting(discharge("24").limit("Voltage ", "3.2")), Voltage, 3.2},
        {lasting(Step(" Charge ", "Voltage ", "5").limit("Current ", "2")), Current, 2},
        {lasting(Step("Dischrge", "Voltage ", "0").limit("Current ", "12")), Current, 12},
        {charge("9").limit("Voltage ", "3.9").end("Current ", "<= ", "4"), Current, 4},
        {discharge("24").limit("Voltage ", "3.2").end("Current ", "<= ", "8"), Current, 8},
        {charge("9").limit("Voltage ", "3.9").end(" Power  ", "<= ", "14"), Power, 14},
        {discharge("24").limit("Voltage ", "3.2").end(" Resist ", ">= ", "0.5"), Resistance, 0.5},
        {Step("Ext Chg ", "Current ", "2").end("Amp Hour", ">= ", "0.5"), Charge, 0.5},
        {Step("Ext Dis ", "Current ", "5").end("Watt Hr ", ">= ", "1"), Energy, 1},
        {Step("Ext Chg ", "Current ", "9").limit("Voltage ", "4.5").end("Current ", "<= ", "20"), Current,
         20},
        // Until the tester has sent what the formula gives.
        {Step("Chg Func", "Current ", "1|2").end("Current ", ">= ", "1.995"), Current, 2},
        {Step("Dis Func", "Current ", "1|4").end("Current ", ">= ", "3.99"), Current, 4},
        {Step("Dis Func", " Power  ", "1|9").end(" Power  ", ">= ", "8.98"), Power, 9},
        pulse("Pls Chg ", "Current ", Current, "8", "2"),
        pulse("Pls Dis ", "Current ", Current, "20", "5"),
        pulse("Pls Dis ", " Power  ", Power, "40", "20"),
        pulse("Pls Dis ", " Resis  ", Resistance, "0.25", "0.5"),
        waveform("D|I|15|||60||||T|60|4", Current, 15),
        waveform("D|P|40|||60||||T|60|4", Power, 40),
        waveform("D|R|0.25|||60||||T|60|4", Resistance, 0.25),
        waveform("D|I|24|V|3.2|60||||T|60|4", Voltage, 3.2),
        waveform("D|I|0.02|||60||||T|60|A", Current, 0.02),
    };
}

std::vector<Entry> entriesOfRange1()
{
    return {
        {charge("0.005", '1').end("Amp Hour", ">= ", "0.0001"), Charge, 0.0001},
        {discharge("0.02", '1').end("Watt Hr ", ">= ", "0.001"), Energy, 0.001},
    };
}

std::vector<Entry> entriesOfMiddleRanges()
{
    return {
        {charge("0.08", '2').end("Amp Hour", ">= ", "0.001"), Charge, 0.001},
        {discharge("2", '3').end("Amp Hour", ">= ", "0.05"), Charge, 0.05},
        {charge("0.8", '3').end("Watt Hr ", ">= ", "0.05"), Energy, 0.05},
        {charge("9", 'A').limit("Voltage ", "3.9").end("Current ", "<= ", "4"), Current, 4},
    };
}

std::vector<Entry> entriesFor(const Hardware &hardware)
{
    std::vector<Entry> entries = plainEntries();
    const auto add = [&](bool isPossible, const auto &more) {
        if (isPossible)
            std::ranges::copy(more(), std::back_inserter(entries));
    };
    add(!hardware.isWide(), countedEntries); // those boards leave such ends to the PC, which isn't as exact
    add(hardware.systemType == 0, otherEntries);
    add(hardware.ratios[0] != 1, entriesOfRange1);
    add(hardware.ratios[1] != 1, entriesOfMiddleRanges);
    return entries;
}

// A pulse must follow a plain step at its upper level.
void append(std::vector<Entry> &entries, const Entry &entry)
{
    if (entry.step.Ends[0].SType == "PulseLow") {
        Step before(entry.step.SType == "Pls Chg " ? " Charge " : "Dischrge");
        before.Mode = entry.step.Mode;
        before.Value = entry.step.Value;
        entries.push_back({lasting(before), entry.quantity, entry.value});
    }
    entries.push_back(entry);
}

std::vector<Step> stepsOf(const std::vector<Entry> &entries)
{
    std::vector<Step> steps;
    for (const Entry &entry : entries) {
        Step &step = steps.emplace_back(entry.step);
        for (auto &end : step.Ends)
            end.Step = end.SType.isEmpty() ? "" : QString::asprintf("%03d", int(steps.size()) + 1);
    }
    steps.push_back(endStep());
    return steps;
}

std::map<int, records::VBchInfoType> statusesIn(const QByteArray &file)
{
    constexpr int extensionChunk = 0x40; // of RF1
    constexpr qsizetype size = sizeof(records::dtType);
    std::map<int, records::VBchInfoType> statuses;
    const qsizetype first = platform::valueAt<records::HeaderType>(file).dataPtr - 1;
    for (qsizetype at = first; at + size <= file.size(); at += size) {
        const auto point = platform::valueAt<records::dtType>(file, at).chInfo;
        if (!(point.RF1 & extensionChunk))
            records::UnpackStatusRecord(statuses[+point.Rec_Number], point);
    }
    return statuses;
}

void expectReadAlike(int channel, const records::VBchInfoType &status, const TTimeData &point)
{
    const records::ChannelMeasurements measured = engine::link::measureChannel(channel, status);
    EXPECT_NEAR(measured.TestTime, point.TestTime, 1e-2);
    EXPECT_NEAR(measured.Voltage, point.Voltage, 1e-4);
    EXPECT_NEAR(measured.Current, std::abs(point.Current), 1e-3);
    EXPECT_NEAR(std::abs(measured.Capacity), std::abs(point.Capacity), 1e-4);
    EXPECT_NEAR(std::abs(engine::link::ChannelAmpHours(channel, status)), std::abs(point.Capacity), 1e-4);
    EXPECT_NEAR(std::abs(measured.Energy), std::abs(point.Energy), 1e-3);
}

// The data file also tells what the board was sent.
void expectStored(const QString &file, const std::vector<Entry> &entries)
{
    formats::TReadDataFile reader(file);
    for (std::size_t index = 0; index < entries.size(); ++index) {
        const Step &step = entries[index].step;
        formats::StepParamStr stored;
        ASSERT_EQ(reader.GetFWTestStepStr(int(index) + 1, stored), formats::Delivered);
        const auto expectNumber = [&](const QString &entered, const QString &found) {
            const double value = entered.toDouble();
            EXPECT_NEAR(engine::link::StrToFloatDot(found), value, std::max(value * 5e-3, 1e-4))
                << step.SType.toStdString() << step.Mode.toStdString() << step.Ends[0].SType.toStdString();
        };
        if (step.SType != "ZodeZaro" && !step.Value.contains('|'))
            expectNumber(step.Value, stored.Value);
        if (!step.Ends[0].SType.isEmpty() && step.Ends[0].SType != "StepTime")
            expectNumber(step.Ends[0].Value, stored.Ends[0].Value);
    }
}

bool endsStep(const TTimeData &point)
{
    return point.EndCode > 128 && point.EndCode < Stopped;
}

void expectEntered(const Entry &entry, const TTimeData &point, const TTimeData &before)
{
    const bool isPulse = entry.step.Ends[0].SType == "PulseLow";
    const auto &[reported, distance] = entry.between;
    const double now = valueOf(reported, point);
    if (point.EndCode == PulseAtHigh || (endsStep(point) && !isPulse)) {
        EXPECT_NEAR(valueOf(entry.quantity, point), entry.value, entry.value * 5e-3);
    } else if (point.EndCode == PulseAtLow) {
        EXPECT_NEAR(now, distance, distance * 5e-3);
    } else if (point.EndCode != StepBegun && !isPulse && distance != 0) {
        EXPECT_NEAR(std::abs(now - valueOf(reported, before)), distance, distance * 3e-2);
    }
}

class Scales : public testing::TestWithParam<Hardware>
{
protected:
    void build(const Hardware &hardware)
    {
        records::TVBBrdTypeStruct &board = tester.boards[0];
        board.brdType = quint8(hardware.boardType);
        board.minorTic = quint16(hardware.minorTic);
        board.activeChan = quint8(hardware.channelsOnBoard - 1);
        for (records::TVBChParm &channel : tester.chParms) {
            for (records::CdParm *side : {&channel.chg, &channel.dis}) {
                side->Ratio1 = hardware.ratios[0];
                side->Ratio2 = hardware.ratios[1];
                side->Ratio3 = hardware.ratios[2];
                side->Plim = 1000;
            }
            channel.chg.Imax = channel.chg.Ilim = 10;
            channel.dis.Imax = channel.dis.Ilim = 25;
            channel.dis.Vsafe = channel.minV = -1;
            channel.chg.Vsafe = channel.maxV = 6;
        }
        for (records::TVBExtParam &external : tester.extParams) {
            external.mode = 3;
            external.ECCmax = 40;
            external.ELCmax = 60;
        }
        simulator::SimulatedBoard &simulated = tester.addBoard(Bench::Transport::Udp, 500);
        simulated.with([](simulator::Board &each) {
            each.readSteadily();
            for (int position = 0; position < each.channelCount(); ++position)
                each.channel(position).cell = {.capacity = 20, .charge = chargeBefore, .resistance = 0.03};
        });
        simulated.waitForTester();
        tester.switchOn();
    }

    void audit(int channel, const std::vector<Entry> &entries)
    {
        const QString file =
            GetParam().isWide() ? Bench::sysPath + QString::asprintf("\\Active\\B000\\Cell.%04d", channel + 1)
                                : Tester::dataFile(channel);
        expectStored(file, entries);
        auto statuses = statusesIn(contentOf(file));
        quint8 lastFlow = 0;
        double passed = 0;
        std::size_t index = 0;
        TTimeData before;
        for (const TTimeData &point : Tester::pointsIn(file)) {
            SCOPED_TRACE(testing::Message()
                         << "channel " << channel << ", record " << point.RecNum << ", step " << point.StepNum
                         << ", end code " << int(point.EndCode));
            records::VBchInfoType &status = statuses.at(int(point.RecNum));
            lastFlow = records::movesCharge(records::modeOf(status)) ? point.Mode : lastFlow;
            status.LastFlow = lastFlow;
            expectReadAlike(channel, status, point);
            if (index < entries.size())
                expectEntered(entries[index], point, before);
            before = point;
            if (endsStep(point)) {
                ++index;
                passed += point.MainMode == u'D' ? -std::abs(point.Capacity) : point.Capacity;
            }
        }
        EXPECT_EQ(index, entries.size());
        const double cellCharge = tester.simulatedBoards[0]->with(
            [&](simulator::Board &board) { return board.channel(channel).cell.charge; });
        EXPECT_NEAR(cellCharge - chargeBefore, passed, 1e-2);
    }

    Tester tester{engine::linkedApi(),
                  {.systemType = GetParam().systemType, .channels = GetParam().channelsOnBoard}};
};

TEST_P(Scales, ReturnWhatWasEntered)
{
    build(GetParam());
    const std::vector<Entry> entries = entriesFor(GetParam());
    const std::size_t channels = std::min(GetParam().channelsOnBoard, 8);
    std::vector<std::vector<Entry>> tests(channels, {{lasting(rest()), StepTime, 60}});
    for (std::size_t index = 0; index < entries.size(); ++index)
        append(tests[index % channels], entries[index]);
    for (std::size_t channel = 0; channel < channels; ++channel) {
        // High-power boards take one start after the other. On a busy machine a board in fast motion may miss
        // so much of one that it is given up, which its operator is told.
        ASSERT_TRUE(eventually(
            [&] {
                if (tester.stateOf(int(channel)) == Available)
                    tester.start(stepsOf(tests[channel]), {int(channel)});
                return !platform::isOneOf(tester.stateOf(int(channel)), Available, Start, Starting);
            },
            std::chrono::seconds(60)));
    }
    for (std::size_t channel = 0; channel < channels; ++channel) {
        ASSERT_TRUE(tester.reaches(int(channel), Completed)) << tester.user.seen().join(u'\n').toStdString();
        audit(int(channel), tests[channel]);
    }
}

INSTANTIATE_TEST_SUITE_P(, Scales,
                         testing::Values(Hardware{0, 1, 625, 8, {1000, 100, 10}},
                                         Hardware{0, 7, 2500, 4, {50, 1, 1}},
                                         Hardware{1, 0, 1953, 256, {1, 1, 1}},
                                         Hardware{5, 0, 1250, 8, {1, 1, 1}}),
                         [](const auto &each) {
                             return "Type" + std::to_string(each.param.systemType) + "Board"
                                    + std::to_string(each.param.boardType);
                         });

} // namespace
