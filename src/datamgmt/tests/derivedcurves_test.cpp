#include "datamgmt/timechart/catalogue/timecurves.h"
#include "datamgmt/timechart/timechart.h"
#include "formats/datafile/headerdata.h"
#include "formats/tests/indexed/indexedfile.h"
#include "formats/tests/legacy/legacyfile.h"
#include "formats/tests/ng/ngfile.h"

using namespace datamgmt;
using namespace test::legacy;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::NanSensitiveDoubleEq;
using testing::Pointwise;
using testing::SizeIs;

namespace {

constexpr double bit = 0.001; // a recorded voltage is rounded

// A chart of one file, without its window.
class DerivedCurves : public testing::Test
{
protected:
    DerivedCurves() { settings().X.Data = quint8(kind.XDataNames.indexOf("Time/s")), settings().XScale = 1; }

    TChartSettings &settings() { return content.settings; }
    TDataFileRec &file() { return content.files.front(); }
    void open(const FileBuilder &builder) { open(builder.bytes); }
    void open(const QByteArray &bytes)
    {
        formats::TReadDataFile reader(test::putFile(dataFilePath, bytes));
        formats::THeaderData header;
        reader.GetHeaderData(header);
        content.files = {{.id = 1, .DataFileName = dataFilePath}};
        AutoColors colors;
        kind.makeCurves(file(), reader, header, nullptr, settings(), colors);
        for (TCurveSettings &curve : file().curves)
            curve.Plotted = false;
    }
    TCurveSettings &plot(TimeCurve type, const QString &quantity)
    {
        settings().Y[LeftAxis].Data = quint8(kind.YDataNames.indexOf(quantity));
        TCurveSettings &curve = file().curves[size_t(type)];
        curve.Plotted = true;
        curve.Yaxis = LeftAxis;
        return curve;
    }
    PlotPtr loadPlot(const ShownRanges &shown = {})
    {
        return kind.makeReader()->load(content, shown, {}).plot;
    }
    std::vector<Series> load() { return loadPlot()->series; }

    const TimeChartKind kind;
    ChartContent content{.settings = kind.newSettings()};
};

QByteArray auxInput(const char *unit, float slope = 1)
{
    QByteArray input(77, 0);
    putText(input, 14, unit);
    putText(input, 29, packed(slope, 0.0f));
    return input;
}

// "1 2 - 3", where a line is broken.
std::string numbersOf(const Values &values)
{
    QStringList texts;
    for (const double value : values)
        texts << (std::isnan(value) ? "-" : QString::number(std::round(value * 100) / 100));
    return texts.join(u' ').toStdString();
}

// Each electrode starts from its own potential, and an input in mV counts as such.
TEST_F(DerivedCurves, FollowTheCellAndItsElectrodes)
{
    FileBuilder cell({.auxInputs = auxInput(" mV")});
    for (int i = 0; i < 5; ++i)
        cell.add({.number = i + 1,
                  .seconds = i * 10.0,
                  .volts = 3 + i * 0.1,
                  .amps = 2,
                  .ampHours = i * 0.2,
                  .aux = {quint16(100 + i * 50)}});
    open(cell);
    struct Case {
        TimeCurve type;
        const char *quantity;
        std::vector<double> firstX, Y; // of cell, anode and cathode
    };
    for (const Case &c :
         {Case{TimeCurve::DC, "Diff. Capacity/[mAh/V]", {10, 0.15, 3.25}, {2000, 4000, 1333.3}},
          Case{TimeCurve::DV, "Diff. Voltage/[V/mAh]", {10, 10, 10}, {5e-4, 2.5e-4, 7.5e-4}}}) {
        SCOPED_TRACE(c.quantity);
        TCurveSettings &curve = plot(c.type, c.quantity);
        for (TCurvePart &part : curve.parts)
            part.Plotted = true;
        const std::vector<Series> lines = load();
        ASSERT_THAT(lines, SizeIs(3));
        for (size_t part = 0; part < lines.size(); ++part) {
            EXPECT_EQ(lines[part].part, int(part));
            EXPECT_NEAR(lines[part].x->front(), c.firstX[part], bit);
            ASSERT_THAT(*lines[part].y, SizeIs(4));
            for (const double Y : *lines[part].y)
                EXPECT_NEAR(Y, c.Y[part], c.Y[part] * 0.02);
        }
        curve.Plotted = false;
    }

    plot(TimeCurve::Vref, "Voltage/V");
    const std::vector<Series> potential = load();
    ASSERT_THAT(potential, SizeIs(1));
    EXPECT_NEAR(potential[0].y->front(), 3.1, bit);
}

// The voltage leaps by 50 mV with the current, and then falls by 1 V an Ah. The second discharge goes on
// counting.
TEST_F(DerivedCurves, LeaveOutTheLeapAsTheCurrentBegins)
{
    FileBuilder cell;
    int number = 0;
    const auto add = [&](int step, int endCode, double volts, double ampHours) {
        ++number;
        cell.add({.number = number,
                  .mode = step == 2 ? 4 : 2,
                  .step = step,
                  .endCode = endCode,
                  .seconds = number * 60.0,
                  .volts = volts,
                  .ampHours = ampHours});
    };
    for (int cycle = 0; cycle < 2; ++cycle) {
        add(2, 0, 4, 0);
        add(2, 129, 4, 0);
        for (const auto &[step, volts, from] : {std::tuple(3, 3.95, 0.0), {4, 3.8, 0.1}}) {
            for (int i = 0; i <= 10; ++i)
                add(step, i == 0 ? 0 : i == 10 ? 129 : 1, volts - 0.01 * i, from + 0.01 * i);
        }
    }
    open(cell);
    plot(TimeCurve::DV, "Diff. Voltage/[V/Ah]");
    const Series slope = load().at(0);
    ASSERT_THAT(*slope.y, SizeIs(40));
    for (const double Y : *slope.y)
        EXPECT_NEAR(Y, -1, 0.02);
}

// A test may go on after its inputs were set up anew, or on another channel.
TEST_F(DerivedCurves, ShowAnInputInOneUnitThoughARestartGaveItAnother)
{
    FileBuilder cell({.auxInputs = auxInput(" mV")});
    cell.add({.number = 1, .seconds = 1, .aux = {1500}});
    cell.section({.auxInputs = auxInput("  V", 0.001f)}).add({.number = 2, .seconds = 2, .aux = {1500}});
    cell.section({.auxInputs = auxInput("  C")}).add({.number = 3, .seconds = 3, .aux = {20}});
    cell.section({.auxInputs = auxInput(" mV")}).add({.number = 4, .seconds = 4, .aux = {1600}});
    open(cell);
    settings().Y[LeftAxis].Data = quint8(kind.YDataNames.indexOf("Voltage/V"));
    TCurveSettings &curve = file().curves[fixedCurves];
    ASSERT_EQ(curve.CurveType, int(TimeCurve::AV));
    curve.Plotted = true;
    curve.Yaxis = LeftAxis;
    const std::vector<Series> lines = load();
    ASSERT_THAT(lines, SizeIs(1));
    EXPECT_EQ(numbersOf(Values(lines[0].y->begin(), lines[0].y->end())), "1.5 1.5 - 1.6");
}

class Pulses : public DerivedCurves
{
protected:
    // 2 A for the first level and none for the second.
    static FileBuilder twoLevels()
    {
        FileBuilder cell({.steps = {{"Pls Dis "}, {"  End   "}}});
        cell.add({.number = 1, .mode = 20, .seconds = 1, .volts = 4, .amps = 1});
        for (int i = 0; i < 2; ++i) {
            cell.add({.number = 2 * i + 2,
                      .mode = 20,
                      .endCode = 34,
                      .seconds = i + 2.0,
                      .volts = 3.6,
                      .amps = 2});
            cell.add({.number = 2 * i + 3, .mode = 20, .endCode = 33, .seconds = i + 2.5, .volts = 3.7});
        }
        return cell;
    }
};

TEST_F(Pulses, HaveALineForEachOfTwoLevels)
{
    open(twoLevels());
    file().MultiLevelData.Option = 0;
    plot(TimeCurve::V, "Voltage/V");
    struct Case {
        int PulseHiLoPlot;
        const char *second, *first;
    };
    for (const Case &c :
         {Case{0, "4 3.7 3.7", "3.6 3.6"}, Case{1, "4 - -", "3.6 3.6"}, Case{2, "4 3.7 3.7", "- -"}}) {
        file().PulseHiLoPlot = quint8(c.PulseHiLoPlot);
        const std::vector<Series> lines = load();
        ASSERT_THAT(lines, SizeIs(2));
        EXPECT_EQ(numbersOf(*lines[0].y), c.second);
        EXPECT_EQ(numbersOf(*lines[1].y), c.first);
        EXPECT_FALSE(lines[1].inLegend);
        const ChartTable table = kind.tableOf(content, loadPlot(), file(), {0, 10});
        ASSERT_EQ(table.rowCount, 5);
        EXPECT_NEAR(table.cell(1, 2).toDouble(), 3.6, bit); // whether it is drawn or not
        EXPECT_NEAR(table.cell(2, 2).toDouble(), 3.7, bit);
    }
}

TEST_F(Pulses, GiveAResistanceWithoutASign)
{
    open(twoLevels());
    settings().NegDis = true;
    settings().PlotSpecific = settings().PlotSpecificMass = true;
    file().Spec_Cap = 10;
    plot(TimeCurve::PR, "Resistance/mOhm");
    const std::vector<Series> lines = load();
    ASSERT_THAT(lines, SizeIs(1));
    EXPECT_THAT(Values(*lines[0].y), Pointwise(DoubleNear(1), {50., 50.}));
}

// Three steps of a pulse, twice, with two records each.
TEST_F(Pulses, HaveALineForEachLevelThatIsAStep)
{
    FileBuilder cell({.steps = {{"Pls Dis "}, {"Pls Dis "}, {"  Rest  "}, {"  End   "}}, .withXml = true});
    for (int i = 0; i < 12; ++i) {
        const int step = i / 2 % 3 + 1;
        cell.add({.number = i + 1,
                  .mode = step == 3 ? 4 : 20,
                  .step = step,
                  .endCode = i % 2 ? 129 : 0,
                  .seconds = i + 1.0,
                  .volts = 4 - step * 0.1 - i % 2 * 0.01});
    }
    open(cell);
    plot(TimeCurve::V, "Voltage/V");
    struct Case {
        int Option;
        const char *ManStr;
        bool LastDPonly;
        std::vector<std::string> lines;
    };
    for (const Case &c :
         {Case{0, "", false, {"3.9 3.89 3.8 3.79 3.7 3.69 3.9 3.89 3.8 3.79 3.7 3.69"}},
          Case{1,
               "",
               false,
               {"3.9 - 3.89 - - 3.79 3.7 3.69 3.9 - 3.89 - - 3.79 3.7 3.69", "- 3.9 3.89 - 3.9 3.89",
                "- 3.8 3.79 - 3.8 3.79"}},
          Case{1,
               "",
               true,
               {"3.89 3.89 - 3.79 3.7 3.69 3.89 3.89 - 3.79 3.7 3.69", "- 3.89 - 3.89", "- 3.79 - 3.79"}},
          Case{2,
               "2-3",
               true,
               {"3.9 3.89 3.79 3.79 - 3.69 3.9 3.89 3.79 3.79 - 3.69", "- 3.79 - 3.79", "- 3.69 - 3.69"}}}) {
        file().MultiLevelData = {.Option = quint8(c.Option), .ManStr = c.ManStr, .LastDPonly = c.LastDPonly};
        std::vector<std::string> lines;
        for (const Series &line : load())
            lines.push_back(numbersOf(*line.y));
        EXPECT_EQ(lines, c.lines) << c.Option << c.LastDPonly;
    }
}

// A current holds from one record to the next, but not through those that are missing.
TEST_F(Pulses, HaveAGapWhereRecordsCantBeRead)
{
    FileBuilder cell({.steps = {{"Pls Dis "}, {"Pls Dis "}, {"  End   "}}, .withXml = true});
    const auto add = [&](int number, int step, int cycle) {
        cell.add({.number = number,
                  .mode = 20,
                  .step = step,
                  .cycle = cycle,
                  .seconds = number * 3600.0,
                  .amps = double(cycle)});
    };
    add(1, 1, 1);
    add(2, 2, 1);
    cell.append(QByteArray(20 * 264, 'x'));
    add(23, 2, 5);
    add(24, 1, 6);
    open(cell);
    file().MultiLevelData.Option = 0;
    settings().XScale = 3600;
    plot(TimeCurve::I, "Current/A");
    for (const auto &[quantity, places] :
         {std::pair("Time/h", "1 1 1 2 - 23 23 24 24"), {"P-Cycle", "1 1 1 - 5 5 6"}}) {
        settings().X.Data = quint8(kind.XDataNames.indexOf(quantity));
        const Series line = load().at(0);
        Values shown(*line.x);
        for (size_t i = 0; i < shown.size(); ++i)
            shown[i] = std::isnan(line.y->at(i)) ? line.y->at(i) : shown[i];
        EXPECT_EQ(numbersOf(shown), places) << quantity;
    }
}

TEST_F(DerivedCurves, TellHowFarEachCycleGoesDownToAVoltage)
{
    FileBuilder cell;
    int number = 0;
    double rested = 3.1;                             // at which the cell rests before each charge
    for (const double last : {3.0, 3.6, 2.8, 4.0}) { // the second cycle ends too early
        const int cycle = number / 6 + 1;
        cell.add({.number = ++number, .mode = 4, .step = 2, .cycle = cycle, .volts = rested});
        cell.add({.number = ++number, .mode = 1, .cycle = cycle, .volts = 3.2, .ampHours = 2});
        for (int i = 0; i < 4; ++i)
            cell.add({.number = ++number,
                      .mode = 2,
                      .step = 3,
                      .cycle = cycle,
                      .volts = 4 + (last - 4) * i / 3,
                      .ampHours = i * 0.5});
        rested = last;
    }
    open(cell);
    settings().X.Data = quint8(kind.XDataNames.indexOf("P-Cycle"));
    settings().Y[LeftAxis].VLevelAct = true;
    settings().Y[LeftAxis].VLevel = 3.4;
    plot(TimeCurve::CC, "Capacity/mAh");
    const std::vector<Series> lines = load();
    ASSERT_THAT(lines, SizeIs(1));
    EXPECT_THAT(Values(*lines[0].x), ElementsAre(1, 3));
    EXPECT_THAT(Values(*lines[0].y), Pointwise(DoubleNear(2), {900., 750.}));
}

// With a relay in between, it fires two steps later.
TEST_F(DerivedCurves, ShowThePulseThatFiresABattery)
{
    for (const bool isDelayed : {false, true}) {
        test::Image relay(816);
        relay.text(0, "  Rest  ").text(736, isDelayed ? "[RelayDelay]" : "            ");
        test::IndexedBytes battery;
        battery.section(
            54, test::binaryRow("") + test::binaryRow("I/O Out ") + relay + test::binaryRow("  Rest  "), 3);
        battery.field<quint16>(413, 5).text(415, test::packed<float>({28, 3.5, 0.02F}));
        for (int i = 0; i < 4; ++i)
            battery.raw(test::IndexedPoint{
                .number = i + 1, .endCode = quint8(i == 0 ? 165 : 0), .step = qint16(i + 1)}
                            .bytes()
                            .put<double>(18, i / 6.0));
        open(battery);
        plot(TimeCurve::FPI, "Current/mA");
        const std::vector<Series> lines = load();
        ASSERT_THAT(lines, SizeIs(1));
        const double X = isDelayed ? 10 : 0;
        EXPECT_THAT(Values(*lines[0].x), Pointwise(DoubleNear(1e-6), {X, X, X + 0.02, X + 0.02}));
        EXPECT_THAT(Values(*lines[0].y), ElementsAre(0, 3500, 3500, 0));
    }
}

TEST_F(DerivedCurves, ShowTheFastSamplesOfTheRecordsInSight)
{
    test::Image point =
        test::NgPoint{.number = 2, .mode = 2, .current = 5000, .state = test::discharging}.bytes();
    for (int sample = 0; sample < 20; ++sample)
        point.put<quint16>(110 + 2 * sample, 40000).put<quint16>(150 + 2 * sample, 5000);
    open(test::NgFile().points(1, 1).raw(point).points(3, 5));
    settings().NegDis = true;
    plot(TimeCurve::I, "Current/A");
    const ShownRanges near{.X = {19.5, 20.5}, .Y = {}, .isZoomed = true};
    const std::vector<Series> lines = loadPlot(near)->series;
    ASSERT_THAT(lines, SizeIs(2));
    ASSERT_THAT(*lines[1].x, SizeIs(21));
    EXPECT_NEAR(lines[1].x->front(), 19.99905, 1e-6);
    EXPECT_EQ(lines[1].x->back(), 20);
    EXPECT_LT(lines[1].y->back(), 0);
    EXPECT_NEAR(lines[1].y->front(), lines[1].y->back(), 0.01);
    settings().AllowScopeTrace = false;
    EXPECT_THAT(loadPlot(near)->series, SizeIs(1));
}

TEST_F(DerivedCurves, StandInATableUnderTheirHeadings)
{
    FileBuilder cell({.auxInputs = auxInput(" mV")});
    for (int i = 0; i < 4; ++i)
        cell.add({.number = i + 1,
                  .mode = i == 2 ? 28 : 1,
                  .seconds = i * 10.0,
                  .volts = 3 + i * 0.1,
                  .amps = 2,
                  .ampHours = i * 0.2,
                  .aux = {100}});
    open(cell);
    settings().Y[RightAxis].Data = quint8(kind.YDataNames.indexOf("Diff. Voltage/[V/mAh]"));
    for (const TimeCurve type : {TimeCurve::DV, TimeCurve::V}) {
        TCurveSettings &curve = plot(type, "Voltage/V");
        curve.Yaxis = type == TimeCurve::DV ? RightAxis : LeftAxis;
        if (type == TimeCurve::DV)
            curve.parts[0].Plotted = curve.parts[1].Plotted = false;
    }
    const ChartTable table = kind.tableOf(content, loadPlot(), file(), {5, 25});
    EXPECT_THAT(table.names, ElementsAre("Rec", "Time", "Voltage", "Ca. Voltage", "Ca. Diff. Vol."));
    EXPECT_THAT(table.units, ElementsAre("", "[s]", "[V]", "[V]", "[V/mAh]"));
    ASSERT_EQ(table.rowCount, 2);
    EXPECT_EQ(table.cell(0, 0), "2");
    EXPECT_EQ(table.cell(0, 1), "10.0000");
    EXPECT_NEAR(table.cell(0, 2).toDouble(), 3.1, bit);
    EXPECT_NEAR(table.cell(0, 3).toDouble(), 3.2, bit);
    EXPECT_NEAR(table.cell(0, 4).toDouble(), 5e-4, 1e-5);
}

} // namespace
