/*
 * Checks what a time chart draws: the layout of cycles along X, gaps, units, and what is left of a
 * curve when its file changes or is lost. Tests on the fixture drive a chart window: they write
 * straight into its content and refresh before they read the plot. The others go through seriesOf,
 * which builds the content for a single curve and loads it without a window. Many data files are
 * put together here record by record, so the expected numbers follow from what a test has written.
 * In a series, a NaN in y is a place where nothing is drawn, and records tells which record a
 * point came from.
 */
#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/tests/clientfixture.h"
#include "datamgmt/timechart/catalogue/timecurves.h"
#include "datamgmt/timechart/timechart.h"
#include "formats/datafile/headerdata.h"
#include "formats/tests/indexed/indexedfile.h"
#include "formats/tests/ng/ngfile.h"

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;

namespace {

// The client is started with one cell and a template, so a test begins with a chart that already
// has curves. series() reads the plot that was made last; a change through settings() shows there
// after refresh().
class TimeChart : public Client
{
protected:
    TimeChart()
    {
        putCell("Cell7.012");
        start({"Cell7.012", "Default.QCT"});
    }
    // The cast to a reference throws std::bad_cast if another kind of window is active, so a test
    // stops there instead of going on with a wrong object.
    ChartWindow &chart() const { return dynamic_cast<ChartWindow &>(*activeChild()); }
    TChartSettings &settings() const { return chart().content().settings; }
    std::vector<Series> series() const { return chart().view().plot()->series; }
    // The content was changed behind the view's back, so the view is told first and the window is
    // refreshed after that.
    void refresh()
    {
        chart().view().contentChanged();
        chart().refresh();
        settle();
    }
    // Works on the file added last and doesn't refresh. A fixed curve's place in the list equals
    // its enum value, hence the plain index. The unit belongs to the axis, so it changes for the
    // other curves there too. A quantity that isn't in the list gives -1, stored as 255, which is
    // beyond the choices.
    void plot(TimeCurve curve, quint8 axis, const QString &quantity)
    {
        TCurveSettings &shown = chart().content().files.back().curves[size_t(curve)];
        shown.Plotted = true;
        shown.Yaxis = axis;
        shown.CurveColor = chart().colors().next();
        settings().Y[axis].Data = quint8(chart().chartKind().YDataNames.indexOf(quantity));
    }
    void plotAgainst(const QString &quantity, int layout)
    {
        settings().X.Data = quint8(chart().chartKind().XDataNames.indexOf(quantity));
        // The scale is kept beside the index of the unit and doesn't follow it by itself. Without
        // this line the X values would stay in the unit chosen before.
        settings().XScale = chart().chartKind().XScales[settings().X.Data];
        settings().XCapMode = quint16(layout);
        refresh();
    }
};

TEST_F(TimeChart, TakesTheTimeFromTheRecordsStampsWhereTheSettingSaysSo)
{
    // Refreshes first, since a setting has no effect on a plot already made, and returns a copy
    // that a later refresh can't change.
    const auto times = [&]() -> std::vector<double> {
        refresh();
        return *series().at(0).x;
    };
    const auto tested = times();
    settings().XUseDataPtTime = true;
    const auto stamped = times();
    // If both ways gave the same times, the comparison below would prove nothing.
    ASSERT_NE(stamped, tested);
    settings().XUseDataPtTime = false;
    // The general setting has to do the same as the chart's own, without being written into the
    // chart's settings.
    window->GeneralSettings.UseTimeStamp = true;
    EXPECT_EQ(times(), stamped);
    EXPECT_FALSE(settings().XUseDataPtTime); // which the chart's file keeps
}

// Each charge and discharge takes 24 minutes and 0.6 Ah, with a record a minute and 25 minutes of rest.
TEST_F(TimeChart, LaysTheCyclesOutAsTheOptionsSay)
{
    // The file has three cycles of 100 records: 25 of charge, 25 of rest, 25 of discharge and 25
    // of rest. The second charge thus ends at record 125 and the second discharge at 175. Layout 1
    // runs on, so over capacity these lie at 3 x 600 = 1800 and 4 x 600 = 2400 mAh. Six pieces are
    // one for each half cycle, and three are the charges or the discharges alone.
    struct Case {
        const char *quantity;
        int layout;
        double atCharge, atDischarge; // where the second ones end
        int pieces;                   // of the line
    };
    for (const Case &c : {Case{"Time/min", 1, 125, 175, 1},
                          {"Time/min", 2, 25, 25, 1},
                          {"Time/min", 3, 25, 25, 6},
                          {"Time/min", 4, 25, 75, 6},
                          {"Time/min", 5, 0, 25, 3},
                          {"Time/min", 6, 25, 0, 3},
                          {"Capacity/mAh", 1, 1800, 2400, 1},
                          {"Capacity/mAh", 2, 600, 0, 1},
                          {"Capacity/mAh", 3, 600, 600, 6},
                          {"Capacity/mAh", 4, 0, 600, 6},
                          {"Capacity/mAh", 5, 0, 600, 3},
                          {"Capacity/mAh", 6, 600, 0, 3}}) {
        SCOPED_TRACE(QString("%1 %2").arg(c.quantity).arg(c.layout).toStdString());
        plotAgainst(c.quantity, c.layout);
        const Series voltage = series().at(0);
        const std::vector<double> x = *voltage.x, y = *voltage.y;
        int pieces = 0;
        // A half cycle that a layout leaves out never sets its variable. This is why layout 5
        // expects 0 for the charge and layout 6 expects 0 for the discharge.
        double charge = 0, discharge = 0;
        for (size_t i = 0; i < x.size(); ++i) {
            // A piece begins at a number that is the first point or follows a NaN: 1, 2, NaN, 3
            // makes two. The test for i == 0 has to come first, as there is no y[-1].
            pieces += !std::isnan(y[i]) && (i == 0 || std::isnan(y[i - 1]));
            if (!std::isnan(y[i]) && voltage.records->at(i) == 125)
                charge = x[i];
            if (!std::isnan(y[i]) && voltage.records->at(i) == 175)
                discharge = x[i];
        }
        EXPECT_EQ(pieces, c.pieces);
        // The tolerance lets a time be off by one record, which is a minute here.
        EXPECT_NEAR(charge, c.atCharge, 1.01);
        EXPECT_NEAR(discharge, c.atDischarge, 1.01);
    }
    // A range of cycles picks the records to draw. Cycle 2 is records 101 to 200, so 100 numbers
    // remain.
    settings().XCapRangeStr = "2";
    plotAgainst("Time/min", 1);
    const Series second = series().at(0);
    EXPECT_EQ(std::ranges::count_if(*second.y, [](double y) { return !std::isnan(y); }), 100);
    EXPECT_THAT(*second.records, testing::Contains(101));
    EXPECT_THAT(*second.records, testing::Contains(200));
}

// The curve alone, on an axis of that quantity.
std::vector<Series> seriesOf(const QString &path, TimeCurve type, int number, const char *quantity,
                             const TChartSettings &settings = TimeChartKind().newSettings())
{
    // Goes the way of a chart without its window: the header is read, makeCurves lists the curves
    // of the file, one of them is marked as plotted, and the kind's reader loads the content. If
    // no curve has the type and number, nothing is marked, so callers check the size or use at(0).
    const TimeChartKind kind;
    ChartContent content{.settings = settings};
    content.settings.Y[RightAxis].Data = quint8(kind.YDataNames.indexOf(quantity));
    formats::TReadDataFile reader(path);
    formats::THeaderData header;
    reader.GetHeaderData(header);
    TDataFileRec file{.id = 1, .DataFileName = path};
    AutoColors colors;
    kind.makeCurves(file, reader, header, nullptr, content.settings, colors);
    // makeCurves may have marked curves by itself, so Plotted is set anew for all of them. The
    // wanted one also has to fit the quantity of the axis; otherwise the test's own arguments
    // contradict each other.
    for (TCurveSettings &curve : file.curves) {
        curve.Plotted = curve.CurveType == int(type) && curve.Number == number;
        curve.Yaxis = RightAxis;
        EXPECT_TRUE(!curve.Plotted || kind.fits(curve, content.settings.Y[RightAxis].Data));
    }
    content.files.push_back(std::move(file));
    return kind.makeReader()->load(content, {}, {}).plot->series;
}

// Mode 1 charges, 2 discharges, 4 rests and 26 is the call. In layout 3 the records 3 to 5, 7 and
// 8 are left out.
TEST(TimeCurves, ACallAfterARestBelongsToNoHalfCycle)
{
    legacy::FileBuilder file;
    int number = 0;
    for (const int mode : {1, 1, 4, 26, 26, 1, 4, 26, 2, 2})
        file.add({.number = ++number, .mode = mode, .step = mode == 26 ? 2 : 1, .seconds = number * 60.0});
    TChartSettings settings = TimeChartKind().newSettings();
    settings.XCapMode = 3;
    const Series voltage = seriesOf(file.save(), TimeCurve::V, 0, "Voltage/V", settings).at(0);
    std::vector<int> shown, minutes;
    for (size_t i = 0; i < voltage.x->size(); ++i) {
        if (std::isnan(voltage.y->at(i)))
            continue;
        shown.push_back(int(voltage.records->at(i)));
        // X is in hours with new settings, so 60 turns it into minutes. Time starts at the record
        // before a half cycle: record 6 at 360 s counts from record 5 at 300 s and is shown at
        // minute 1, and record 10 counts from record 8 and is shown at minute 2.
        minutes.push_back(int(std::lround(voltage.x->at(i) * 60)));
    }
    EXPECT_THAT(shown, ElementsAre(1, 2, 6, 9, 10));
    EXPECT_THAT(minutes, ElementsAre(1, 2, 1, 1, 2));
}

// No cycle number is given to the records here, so the cycles have to follow from the modes: the
// charge at record 7, after a discharge, begins cycle 2. The two rests in front are expected with
// cycle 1, whose range shows records 1 to 6.
TEST(TimeCurves, ACycleRangeLeavesOutWhatComesBeforeTheFirstCycle)
{
    legacy::FileBuilder file;
    int number = 0;
    for (const int mode : {4, 4, 1, 1, 2, 2, 1, 1, 2, 2})
        file.add({.number = ++number, .mode = mode, .seconds = number * 60.0});
    const QString path = file.save();
    // Takes new settings for each range, so one call can't influence the next.
    const auto shown = [&](const char *cycles) {
        TChartSettings settings = TimeChartKind().newSettings();
        settings.XCapRangeStr = cycles;
        const Series voltage = seriesOf(path, TimeCurve::V, 0, "Voltage/V", settings).at(0);
        std::vector<int> records;
        for (size_t i = 0; i < voltage.x->size(); ++i) {
            if (!std::isnan(voltage.y->at(i)))
                records.push_back(int(voltage.records->at(i)));
        }
        return records;
    };
    EXPECT_THAT(shown("1"), ElementsAre(1, 2, 3, 4, 5, 6));
    EXPECT_THAT(shown("2"), ElementsAre(7, 8, 9, 10));
}

// Each step has a record at its begin and its end, and its counter begins at 0.
TEST(TimeCurves, AHalfCycleOverCapacityRunsOnThroughAllItsSteps)
{
    // One step of a test as it ran. The cycle is the number stored in the records, and ampHours is
    // what the counter has reached at the end of this step alone.
    struct CountedStep {
        int mode, step, cycle;
        double ampHours;
    };
    // Cycles are numbered from 1, so the default of 0 means no restart. Otherwise a new section of
    // the file begins before the first step of that cycle.
    const auto fileOf = [](const std::vector<legacy::Step> &procedure, const std::vector<CountedStep> &steps,
                           int restartedCycle = 0) {
        legacy::FileBuilder file({.steps = procedure});
        int number = 0;
        for (const auto &[mode, step, cycle, ampHours] : steps) {
            if (cycle == restartedCycle) {
                file.section({.steps = procedure});
                // Cleared so that further steps of the same cycle don't begin yet another section.
                restartedCycle = 0;
            }
            for (const int endCode : {0, 129}) {
                ++number;
                file.add({.number = number,
                          .mode = mode,
                          .step = step,
                          .cycle = cycle,
                          .endCode = endCode,
                          .seconds = number * 600.0,
                          .ampHours = endCode ? ampHours : 0});
            }
        }
        return file.bytes;
    };
    // Two steps make up the charge, 0.8 and 0.2 Ah, so the second has to go on from 800 to 1000
    // although its counter starts at 0 again. The same holds for the discharge of 0.6 and 0.4 Ah
    // with a rest inside. Layout 4 moves the charge so that it ends at 0: 800 becomes -200.
    const QByteArray cycling = fileOf(
        {{" Charge "}, {" Charge "}, {"  Rest  "}, {"Dischrge"}, {"  Rest  "}, {"Dischrge"}, {"  End   "}},
        {{1, 1, 1, 0.8},
         {1, 2, 1, 0.2},
         {4, 3, 1, 0},
         {2, 4, 1, 0.6},
         {4, 5, 1, 0},
         {2, 6, 1, 0.4},
         {1, 1, 2, 0}});
    // No charge separates these discharges. The second one still has to begin at 0, with the next
    // cycle number.
    const QByteArray discharging =
        fileOf({{"Dischrge"}, {"Dischrge"}, {"  Rest  "}, {"  End   "}},
               {{2, 1, 1, 0.6}, {2, 2, 1, 0.4}, {4, 3, 1, 0}, {2, 1, 2, 0.6}, {2, 2, 2, 0.4}});
    // The last two discharges follow each other without a rest, with the restart between them, and
    // have to stay apart.
    const QByteArray restarted = fileOf({{"Dischrge"}, {"  Rest  "}, {"  End   "}},
                                        {{2, 1, 1, 1}, {4, 2, 1, 0}, {2, 1, 2, 1}, {2, 1, 3, 1}}, 3);
    // A full cell is discharged in parts, each with a cycle number of its own, and charged at the end.
    const QByteArray inParts = fileOf({{"Dischrge"}, {"  Rest  "}, {" Charge "}, {"  End   "}},
                                      {{2, 1, 1, 0.5}, {4, 2, 1, 0}, {2, 1, 2, 0.5}, {1, 3, 2, 1}});
    // Holds a reference, so the byte arrays above have to outlive the cases.
    struct Case {
        const QByteArray &content;
        quint16 layout;
        std::vector<int> milliampHours;
    };
    for (const Case &c : {Case{cycling, 3, {0, 800, 800, 1000, 0, 600, 600, 1000, 0, 0}},
                          {cycling, 4, {-1000, -200, -200, 0, 0, 600, 600, 1000, 0, 0}},
                          {cycling, 5, {0, 600, 600, 1000}},
                          {cycling, 6, {0, 800, 800, 1000, 0, 0}},
                          {discharging, 3, {0, 600, 600, 1000, 0, 600, 600, 1000}},
                          {restarted, 3, {0, 1000, 0, 1000, 0, 1000}},
                          {inParts, 3, {0, 500, 500, 1000, 0, 1000}}}) {
        TChartSettings settings = TimeChartKind().newSettings();
        settings.X.Data = quint8(TimeChartKind().XDataNames.indexOf("Capacity/mAh"));
        // Capacity comes in Ah; the scale has to be set by hand, as new settings are made for
        // time.
        settings.XScale = 1000;
        settings.XCapMode = c.layout;
        // The path is the same for each case, so the content of the case before is replaced.
        const QString path = putFile("C:\\data\\Cell.001", c.content);
        const Series voltage = seriesOf(path, TimeCurve::V, 0, "Voltage/V", settings).at(0);
        std::vector<int> shown;
        for (size_t i = 0; i < voltage.x->size(); ++i) {
            if (!std::isnan(voltage.y->at(i)))
                shown.push_back(int(std::lround(voltage.x->at(i))));
        }
        EXPECT_EQ(shown, c.milliampHours) << c.layout;
    }
}

// Five hours of a steady charge that nobody has seen.
TEST_F(TimeChart, HasAGapWhereRecordsCantBeRead)
{
    // The last 100 of 300 records begin with 201, so the 20 overwritten ones are 201 to 220. The
    // file keeps its length, and 221 is the first that can be read again.
    constexpr qsizetype record = 264, damaged = 20 * record;
    QByteArray bytes = contentOf(active + "Cell7.012");
    bytes.replace(bytes.size() - 100 * record, damaged, QByteArray(damaged, 'x'));
    must(chart().AddFile(putFile(active + "Cell8.013", bytes)));
    settle();
    // Two curves are shown for each file, so index 2 is the first curve of the second file.
    const Series voltage = series().at(2);
    const auto behind = std::ranges::find(*voltage.records, 221U);
    ASSERT_NE(behind, voltage.records->end());
    EXPECT_TRUE(std::isnan(voltage.y->at(size_t(behind - voltage.records->begin()) - 1)));
    // The whole gap takes a single NaN, which is enough to break the line, and not one for each
    // lost record.
    EXPECT_EQ(std::ranges::count_if(*voltage.y, [](double y) { return std::isnan(y); }), 1);
    // The damage is to be told once, also after the chart has been refreshed again.
    refresh();
    EXPECT_THAT(user.seen(), ElementsAre("Cell8.013 is damaged: its records 201 to 220 can't be read. The "
                                         "curves have a gap there."));
    lookAt(*window, "TimeChartWithAGap");
}

TEST(TimeCurves, InputsAreShownInTheUnitOfTheirAxis)
{
    // Makes the 77 bytes that describe one auxiliary input, with its unit padded to three
    // characters so that the length stays the same. Inputs are numbered from 1 in the order in
    // which these blocks are joined.
    const auto input = [](const char *unit) {
        QByteArray stored(77, 0);
        legacy::put(stored, 29, 1.0f); // its factor
        return stored.replace(14, 3, QByteArray(unit).leftJustified(3, ' '));
    };
    using legacy::entry, legacy::packed;
    legacy::FileBuilder file({.auxInputs = input("mv") + input("F") + input("BAR") + input("A") + input("%"),
                              .canProfile = "[Common]\nDataReqs=1\n[Data00]\nID=7\nBits=8\nCalculate=X*2\n"});
    file.add({.number = 1, .aux = {1500, 212, 2, 3, 50}});
    // Only this record has an extension; the first one is expected to show 0 for the signal, the
    // variable and the flag. The flags are bits counted from 1, so the value 4 sets flag 3. The
    // profile doubles the signal: 21 becomes 42.
    file.add({.number = 2,
              .aux = {2500, 32, 1, 4, 51},
              .extension =
                  entry(5, packed(quint64(4))) + entry(3, packed(0.5f)) + entry(1, packed(7, quint64(21)))});
    const QString path = file.save();
    struct Case {
        TimeCurve type;
        int number;
        const char *quantity;
        std::vector<double> values;
    };
    using enum TimeCurve;
    // Values are first brought to the chart's own units and then to those of the axis. 212 F is
    // 100 degC, which gives 100 x 1.8 + 32 = 212 on an axis in degF and 373.15 in K. 2 bar is
    // 202.65 kPa, and 1500 mV is 1.5 V.
    for (const Case &c : {Case{AV, 1, "Voltage/V", {1.5, 2.5}},
                          {AT, 2, "Temperature/degC", {100, 0}},
                          {AT, 2, "Temperature/degF", {212, 32}},
                          {AT, 2, "Temperature/K", {373.15, 273.15}},
                          {AP, 3, "Pressure/Bar", {2, 1}},
                          {AP, 3, "Pressure/kPa", {202.65, 101.325}},
                          {AI, 4, "Current/mA", {3000, 4000}},
                          {CAN, 1, "SMB/CAN/VAR/arbitrary", {0, 42}},
                          {VARiable, 1, "SMB/CAN/VAR/arbitrary", {0, 0.5}},
                          {GLOBFLAG, 3, "SMB/CAN/VAR/arbitrary", {0, 1}}}) {
        SCOPED_TRACE(c.quantity);
        const std::vector<Series> series = seriesOf(path, c.type, c.number, c.quantity);
        ASSERT_EQ(series.size(), 1);
        EXPECT_THAT(std::vector<double>(*series[0].y),
                    testing::Pointwise(testing::DoubleNear(1e-4), c.values));
    }
}

// Both records carry the same frame, but the section after the restart gives the signal another
// name. The curve belongs to the first signal, so it shows 21 and then NaN, not 21 twice.
TEST(TimeCurves, EndWhereARestartMakesAnotherSignalOfTheInput)
{
    const auto profile = [](const char *signal) {
        return QByteArray("[Common]\nDataReqs=1\n[Data00]\nID=7\nBits=8\nName=") + signal;
    };
    const QByteArray frame = legacy::entry(1, legacy::packed(7, quint64(21)));
    legacy::FileBuilder file({.canProfile = profile("SOC")});
    file.add({.number = 1, .extension = frame});
    file.section({.canProfile = profile("Fan")}).add({.number = 2, .extension = frame});
    const std::vector<Series> series = seriesOf(file.save(), TimeCurve::CAN, 1, "SMB/CAN/VAR/arbitrary");
    ASSERT_EQ(series.size(), 1);
    EXPECT_THAT(*series[0].y, ElementsAre(21, testing::IsNan()));
}

// 40000 doesn't fit a signed 16-bit number; read as one it would come out as -25536. Only the
// first point is given the item here, yet the value is expected at both.
TEST(TimeCurves, ABatteryFieldIsANumber)
{
    const NgFile file = NgFile({.smbScan = olderSmbSettings({{"Volt", 9, 2, 2, 2}})})
                            .point({.number = 1, .items = item(2, packed<quint16>({0, 40000}))})
                            .points(2, 2);
    const std::vector<Series> series =
        seriesOf(putFile("C:\\data\\Pack.001", file), TimeCurve::SMB, 1, "SMB/CAN/VAR/arbitrary");
    ASSERT_EQ(series.size(), 1);
    EXPECT_THAT(*series[0].y, ElementsAre(40000, 40000));
}

// Adds one file with 256 inputs and one without records, then spoils, removes and replaces files
// under the open chart. The plot has to keep two curves for each of the three files throughout.
TEST_F(TimeChart, OutlivesWhateverBecomesOfItsFiles)
{
    legacy::FileBuilder crowded({.auxInputs = QByteArray(256 * 77, 0)});
    crowded.records(1, 3);
    for (const QString &path : {putFile(active + "Crowded.013", crowded.bytes),
                                putFile(active + "New.014", legacy::FileBuilder().bytes)})
        must(chart().AddFile(path));
    settle();
    const std::vector<TDataFileRec> &files = chart().content().files;
    ASSERT_EQ(files.size(), 3);
    EXPECT_EQ(files[1].NumOfAux, 256);
    // The inputs follow the fixed curves in the list, so index 18 + 255 is input 256.
    EXPECT_EQ(chart().chartKind().listText(files[1], size_t(fixedCurves) + 255), "? AUX256");
    const auto pointsOfFirst = series().at(0).x->size();
    EXPECT_EQ(pointsOfFirst, 300);
    // A file without records still has its curves, with no points.
    EXPECT_EQ(series().at(4).x->size(), 0);

    // What can't be read any more is told once and keeps its curves; the others go on.
    const QByteArray whole = contentOf(active + "Cell7.012");
    putFile(active + "Cell7.012", "no data");
    must(platform::removeFile(active + "Crowded.013"));
    putFile(active + "New.014", crowded.bytes);
    refresh();
    EXPECT_EQ(user.seen().size(), 1);
    EXPECT_EQ(series().size(), 6);
    // The 5000 bytes put into the middle aren't a multiple of the 264 bytes of a record: 18
    // records take 4752. What lies behind them is therefore shifted by part of a record, and more
    // than half of the points are still expected.
    putFile(active + "Cell7.012",
            whole.first(whole.size() / 2) + QByteArray(5000, 'x') + whole.mid(whole.size() / 2));
    refresh();
    EXPECT_GT(series().at(0).x->size(), pointsOfFirst / 2);
    EXPECT_EQ(series().size(), 6);
    lookAt(*window, "TimeChartOfLostFiles");
}

// At 4 V and 2 A, 2000 mA over 12.5 g gives 160 mA/g, negative for a discharge. The power of 8 W
// gets the sign but isn't divided. The resistance of 2 ohm and the conductivity of 0.5 S stay as
// they are.
TEST(TimeCurves, OnlyTheCurrentIsDividedByTheMassAndOnlyCurrentAndPowerTurnNegative)
{
    const QString path =
        legacy::FileBuilder().add({.number = 1, .mode = 2, .volts = 4, .amps = 2}).save(); // 12.5 g
    TChartSettings settings = TimeChartKind().newSettings();
    settings.NegDis = settings.PlotSpecific = settings.PlotSpecificMass = true;
    // The tolerance takes the absolute value, since a negative one would let no result pass.
    for (const auto &[type, quantity, value] : {std::tuple(TimeCurve::I, "Current/mA", -160.),
                                                {TimeCurve::P, "Power/W", -8.},
                                                {TimeCurve::R, "Resistance/mOhm", 2000.},
                                                {TimeCurve::S, "Conductivity/S", 0.5}})
        EXPECT_NEAR(seriesOf(path, type, 0, quantity, settings).at(0).y->at(0), value, std::abs(value) / 1000)
            << quantity;
}

// Two records of a discharge at 3.7 V and 0.1 A, after 1 Ah and 3 Wh.
QByteArray sameDischarge(int format)
{
    // Writes the same measurement in the encoding of each format, so that one list of expected
    // values serves for all three.
    if (format == formats::LegacyFile) {
        // 65535.0 makes this a calculation in double; the first product alone, about 2.4e10, is
        // too large for an int.
        constexpr double ticksPerWattHour = 360000 * 65535.0 * 65535 / 5 / 2.5;
        legacy::FileBuilder file;
        for (int number = 1; number <= 2; ++number)
            file.add(
                {.number = number,
                 .mode = 2,
                 .step = 3,
                 .volts = 3.7,
                 .amps = 0.1,
                 .ampHours = 1,
                 .edit = [](QByteArray &record) { legacy::put(record, 45, quint64(3 * ticksPerWattHour)); }});
        return file.bytes;
    }
    if (format == formats::IndexedFile) {
        IndexedBytes file;
        for (int number = 1; number <= 2; ++number) {
            Image point = IndexedPoint{.number = number, .mode = 2, .volts = 3.7F, .amps = 0.1F}.bytes();
            file.raw(point.text(34, packed<float>({1, 3})));
        }
        return file;
    }
    NgFile file;
    for (quint32 number = 1; number <= 2; ++number) {
        const NgPoint point{
            .number = number, .mode = 2, .volts = 3.7, .current = 5000, .state = discharging | 2};
        // The larger product is 5.4e17, which fits into 64 bits but not into 32. The ULL makes the
        // whole multiplication run in 64 bits.
        file.raw(point.bytes()
                     .put<quint64>(38, 5000 * 3'600'000'000ULL)
                     .put<quint64>(58, 5000 * 3'600'000'000ULL * 30000));
    }
    return file;
}

// The stored values give the others: 3.7 V x 0.1 A = 370 mW, 3.7 / 0.1 = 37 ohm and 1 / 37 S =
// 27027 uS. 1 Ah is 3600 C and 3 Wh are 10800 J.
TEST(TimeCurves, AreTheSameFromEveryFormat)
{
    using enum TimeCurve;
    for (const int format : {formats::LegacyFile, formats::IndexedFile, formats::NGFile}) {
        // The name is the same for all formats, so the format has to be recognised from the
        // content.
        const QString path = putFile("C:\\data\\Cell.001", sameDischarge(format));
        for (const auto &[type, quantity, value] : {std::tuple(V, "Voltage/V", 3.7),
                                                    {I, "Current/mA", 100.},
                                                    {CC, "Capacity/C", 3600.},
                                                    {E, "Energy/J", 10800.},
                                                    {P, "Power/mW", 370.},
                                                    {R, "Resistance/mOhm", 37000.},
                                                    {S, "Conductivity/uS", 27027.}}) {
            const std::vector<Series> series = seriesOf(path, type, 0, quantity);
            ASSERT_EQ(series.size(), 1);
            EXPECT_THAT(*series[0].records, ElementsAre(1, 2));
            EXPECT_NEAR(series[0].y->back(), value, value / 1000) << format << " " << quantity;
        }
    }
}

} // namespace
