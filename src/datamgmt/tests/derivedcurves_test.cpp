#include "datamgmt/timechart/catalogue/timecurves.h"
#include "datamgmt/timechart/timechart.h"
#include "formats/tests/legacy/legacyfile.h"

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
    void open(const FileBuilder &builder)
    {
        formats::TReadDataFile reader(builder.save());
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
    std::vector<Series> load() { return kind.makeReader()->load(content, {}, {}).plot->series; }

    const TimeChartKind kind;
    ChartContent content{.settings = kind.newSettings()};
};

QByteArray millivoltInput()
{
    QByteArray input(77, 0);
    putText(input, 14, " mV");
    putText(input, 29, packed(1.0f, 0.0f));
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
    FileBuilder cell({.auxInputs = millivoltInput()});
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

} // namespace
