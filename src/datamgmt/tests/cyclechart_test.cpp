#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/core/content/shownpart.h"
#include "datamgmt/cycles/catalogue/cyclecurves.h"
#include "datamgmt/tests/clientfixture.h"
#include "formats/tests/indexed/indexedfile.h"
#include "testing/windows/lists.h"

#include <QListWidget>

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;

namespace {

class CycleChart : public Client
{
protected:
    // As the tester's "KVEL Graph" opens it.
    CycleChart()
    {
        putCell("Cell7.012");
        must(platform::removeFile(charts + "Default.QCT"));
        start({"Cell7.012", "Default.QCT"});
    }
    ChartWindow &chart() const { return dynamic_cast<ChartWindow &>(*activeChild()); }
    std::vector<Series> series() const { return chart().view().plot()->series; }
    void refresh()
    {
        chart().refresh();
        settle();
    }
    void plot(CycleCurve curve, quint8 axis = LeftAxis)
    {
        TCurveSettings &settings = chart().content().files.back().curves[size_t(infoOf(curve).curve)];
        settings.Plotted = true;
        settings.Yaxis = axis;
        settings.CurveColor = chart().colors().next();
    }
};

// The cell charges and discharges with 0.6 Ah in 25 records each, with rests of 25 between; the third
// discharge hasn't ended yet.
TEST_F(CycleChart, ShowsTheCapacitiesAndFollowsTheTest)
{
    EXPECT_EQ(chart().windowTitle().section(u':', 0, 0), "Cycle Chart");
    ASSERT_EQ(series().size(), 2);
    const Series charge = series()[0], discharge = series()[1];
    EXPECT_THAT(*charge.x, ElementsAre(1, 2, 3));
    EXPECT_THAT(*charge.y, testing::Each(testing::DoubleNear(0.6, 0.01)));
    EXPECT_THAT(*charge.records, ElementsAre(50, 150, 250));
    EXPECT_THAT(*discharge.x, ElementsAre(1, 2));
    lookAt(*window, "CycleChart");

    putCell("Cell7.012", 500);
    refresh();
    EXPECT_EQ(series()[0].x->size(), 5);
    EXPECT_EQ(series()[1].x->size(), 4);
    const Series known = series()[1];
    refresh();
    EXPECT_EQ(series()[1].y, known.y) << "the same values again cost the chart nothing";
}

TEST_F(CycleChart, ShowsTheChosenCyclesOnTheChosenAxes)
{
    putCell("Cell7.012", 1000);
    plot(CycleCurve::DV, RightAxis);
    plot(CycleCurve::DE, AddLeftAxis);
    onceOpen("ChartOptionsDlg", [](QWidget &dialog) {
        EXPECT_TRUE(eventually([&] { return dialog.isActiveWindow(); }));
        type(dialog, "RangeEdit", "2-3;6;9");
        click(dialog, "OKBtn");
        EXPECT_TRUE(dialog.isVisible());
        QApplication::processEvents(); // until then the refused click is held back
        type(dialog, "RangeEdit", "2-3, 6, 9");
        pick(dialog, "Y1ComboBox", "Capacity/mAh");
        pick(dialog, "Y2ComboBox", "Voltage/V");
        click(dialog, "PlotSpecCheckBox");
        lookAt(dialog, "CycleChartOptions");
        click(dialog, "OKBtn");
    });
    choose("Yaxis1");
    EXPECT_EQ(chart().view().titleOf(LeftAxis), "Specific Capacity/mAh/g");
    ASSERT_EQ(series().size(), 3) << "the energy has no axis of its kind";
    EXPECT_THAT(*series()[1].x, ElementsAre(2, 3, 6, 9)) << "the capacity runs on across the gaps";
    const Series voltage = series()[2];
    EXPECT_THAT(*voltage.x, ElementsAre(2, 3, 4, 6, 7, 9));
    EXPECT_TRUE(std::isnan(voltage.y->at(2)) && std::isnan(voltage.y->at(4)));
    EXPECT_NEAR(series()[1].y->at(0), 600 / 12.5, 1);
    lookAt(*window, "CyclesInARange");
}

TEST_F(CycleChart, TellsWhichCellsHaveNoAreaForSpecificValues)
{
    onceOpen("ChartOptionsDlg", [](QWidget &dialog) {
        click(dialog, "PlotSpecCheckBox");
        click(dialog, "AreaRadioButton");
        click(dialog, "OKBtn");
    });
    choose("Yaxis1");
    EXPECT_THAT(user.seen(), ElementsAre(testing::Truly([](const QString &box) {
                    return box.contains("area") && box.contains("Cell7.012");
                })));
}

TEST_F(CycleChart, ListsARowForEachCycle)
{
    plot(CycleCurve::CV, RightAxis);
    plot(CycleCurve::MCR, AddLeftAxis);
    TChartSettings &settings = chart().content().settings;
    settings.PlotSpecific = settings.PlotSpecificMass = true;
    settings.Y[LeftAxis].Data = 1;
    settings.Y[RightAxis].Data = 7;
    settings.Y[AddLeftAxis].Data = 11;
    const auto table = [&] {
        refresh();
        const ChartView &view = chart().view();
        return chart().chartKind().tableOf(chart().content(), view.plot(), chart().content().files.back(),
                                           view.shownRanges().X);
    };
    const ChartTable whole = table();
    EXPECT_THAT(whole.names,
                ElementsAre("#", "Cycle no.", "Ch. S. Cap.", "Dis. S. Cap.", "Ch. mean V", "Ch. mean S.R."));
    EXPECT_THAT(whole.units, ElementsAre("", "", "[mAh/g]", "[mAh/g]", "[V]", "[mOhm*g]"));
    ASSERT_EQ(whole.rowCount, 2) << "the third cycle isn't whole yet";
    EXPECT_EQ(whole.cell(1, 1), "2");
    EXPECT_NEAR(whole.cell(1, 3).toDouble(), 600 / 12.5, 1);

    settings.UsePCycle = true;
    const ChartTable begun = table();
    ASSERT_EQ(begun.rowCount, 3);
    EXPECT_NEAR(begun.cell(2, 2).toDouble(), 600 / 12.5, 1);
    EXPECT_EQ(begun.cell(2, 3), "0.0000") << "not the discharge of the cycle before";
    onceOpen("DataScopeC", [](QWidget &dialog) {
        EXPECT_EQ(child<QLabel>(dialog, "NameLabel").text(), "Cell7");
        EXPECT_EQ(child<QLabel>(dialog, "MaxVLabel").text(), "6.00 V");
        EXPECT_EQ(child<QLabel>(dialog, "MinILabel").text(), "20.000 A");
        lookAt(dialog, "TableOfCycles");
        click(dialog, "CloseBtn");
    });
    choose("DataScopefromChart1");
}

TEST_F(CycleChart, ShowsTheAuxiliaryInputsBehindTheVariables)
{
    IndexedBytes file;
    file.section(60, "mV F  ", 2);
    for (const char mode : {'C', 'D'})
        file.point({.tail = packed<float>({1500, 212})}).summary(1, mode);
    FileAnswers answers({putFile(active + "Warm.013", file)});
    choose("Addfile1");
    TChartSettings &settings = chart().content().settings;
    settings.Y[RightAxis].Data = 26;
    settings.Y[AddLeftAxis].Data = 28;
    TDataFileRec &added = chart().content().files.back();
    for (TCurveSettings &curve : added.curves) {
        const auto type = CycleCurve(curve.CurveType);
        curve.Plotted = type == CycleCurve::AT || (type == CycleCurve::VARiable && curve.Number == 1);
        curve.Yaxis = type == CycleCurve::AT ? AddLeftAxis : RightAxis;
    }
    refresh();
    const ChartTable table =
        chart().chartKind().tableOf(chart().content(), chart().view().plot(), added, {0, 10});
    EXPECT_THAT(table.names, ElementsAre("#", "Cycle no.", "VAR1", "AUX2"));
    EXPECT_THAT(table.units, ElementsAre("", "", "", "[degF]"));
    EXPECT_EQ(series().back().y->at(0), 212);
    EXPECT_EQ(lookOf(chart().content(), series().back())->legend, "AUX2 T of Warm.013");

    // A restart adds another one, and the next takes it away.
    file.restart().section(60, "mV F  C  ", 3);
    for (const char mode : {'C', 'D'})
        file.point({.tail = packed<float>({1500, 32, 25})}).summary(2, mode);
    file.restart().section(60, "mV F  ", 2);
    for (const char mode : {'C', 'D'})
        file.point({.tail = packed<float>({1500, 50})}).summary(3, mode);
    putFile(active + "Warm.013", file);
    refresh();
    const size_t third = cycleCurves().size() + 2;
    EXPECT_EQ(chart().chartKind().listText(added, third), "T AUX3");
    EXPECT_THAT(*series().back().y, ElementsAre(212, 32, 50));
    added.curves[third].Plotted = true;
    added.curves[third].Yaxis = AddLeftAxis;
    refresh();
    EXPECT_THAT(*series().back().y, ElementsAre(77, testing::IsNan()));
}

TEST_F(CycleChart, LooksTheSameWhenOpenedAgain)
{
    chart().content().settings.X.Data = 3; // seconds
    chart().content().settings.XScale = 3600;
    chart().content().settings.XCapRangeStr = "2*";
    chart().content().settings.NegDis = true;
    plot(CycleCurve::DCRES);
    chart().content().files.back().DCResStep = 3;
    chart().content().settings.Y[LeftAxis].Data = 11;
    refresh();
    const TChartSettings settings = chart().content().settings;
    const std::vector<TCurveSettings> curves = chart().content().files.back().curves;
    const Values x = *series().at(0).x, y = *series().at(0).y;
    EXPECT_EQ(series().size(), 1);
    {
        FileAnswers answers({charts + "Cycles.QCF"});
        choose("Savethischart1");
    }
    EXPECT_THAT(contentOf(charts + "Cycles.QCF").toStdString(),
                testing::HasSubstr("\t\tYScale\t50\t1000\r\n"));
    window.reset();
    start();
    FileAnswers answers({charts + "Cycles.QCF"});
    choose("OpenChart1");
    EXPECT_THAT(user.seen(), ElementsAre());
    const TChartSettings &now = chart().content().settings;
    EXPECT_EQ(
        std::tie(now.X, now.XScale, now.XCapRangeStr, now.NegDis, now.Y[LeftAxis]),
        std::tie(settings.X, settings.XScale, settings.XCapRangeStr, settings.NegDis, settings.Y[LeftAxis]));
    EXPECT_EQ(chart().content().files.back().curves, curves);
    EXPECT_EQ(*series().at(0).x, x);
    EXPECT_EQ(*series().at(0).y, y);
}

// Later curves stand behind the variables, whose places are 51 to 100.
TEST_F(CycleChart, FindsTheCurvesOfAnOldChartInTheirPlaces)
{
    QString old = "**********Trevik Chart File**********\r\nVersion\t1.0\r\nCreated:\t\r\n\r\n"
                  "Cycle Chart\t1\r\n\tChart settings\r\n\tCurve\t1\r\n\t\tDataFileName\t"
                  + active + "Cell7.012\r\n";
    for (const auto &[place, code] :
         {std::pair(1, "CC"), {41, "Ccoef"}, {50, "DCRES"}, {51, "VARiable"}, {100, "VARiable"}})
        old += QString("\t\tDataType\t%1\t%2\r\n\t\tLegend\t%1\tPlace %1\r\n").arg(place).arg(code);
    FileAnswers answers({putFile(charts + "Old.QCF", old.toLatin1())});
    choose("OpenChart1");
    EXPECT_THAT(user.seen(), ElementsAre());

    const TDataFileRec &file = chart().content().files.at(0);
    QStringList found;
    for (size_t index = 0; index < file.curves.size(); ++index) {
        if (file.curves[index].Legend.startsWith("Place"))
            found << file.curves[index].Legend + ": " + chart().chartKind().listText(file, index);
    }
    EXPECT_THAT(found, ElementsAre("Place 1: Charge capacity", "Place 41: Charge coefficient",
                                   "Place 50: DC resistance", "Place 51: VAR1", "Place 100: VAR50"));
}

TEST_F(CycleChart, OpensThoughDamaged)
{
    openDamaged("Cycle Chart");
}

TEST_F(CycleChart, ANewFileShowsTheCurvesOfTheOneBeforeInOtherColours)
{
    const QString second = putCell("Cell8.013", 500, 3.2);
    FileAnswers answers({second});
    choose("Addfile1");
    ASSERT_EQ(series().size(), 4);
    const std::vector<TDataFileRec> &files = chart().content().files;
    EXPECT_EQ(files[1].curves[0].Legend, "CC of Cell8.013");
    EXPECT_THAT((std::array{files[0].curves[0].CurveColor, files[0].curves[1].CurveColor,
                            files[1].curves[0].CurveColor, files[1].curves[1].CurveColor}),
                ElementsAre(0x0000FF, 0xFF0000, 0x000000, 0x008000));
    onceOpen("DataFilePickerDlg", [](QWidget &picker) { click(picker, "OKBtn"); });
    onceOpen("DataFileSettingsDlg", [](QWidget &dialog) {
        const auto &list = child<QListWidget>(dialog, "CurvesCheckListBox");
        const auto ofHalfCycles = int(cycleCurves().size());
        EXPECT_EQ(list.count(), ofHalfCycles + 15);
        EXPECT_EQ(list.item(ofHalfCycles)->text(), "VAR1");
        lookAt(dialog, "CycleFileSettings");
        click(dialog, "OKBtn");
    });
    choose("Datafilesettings1");

    chart().content().files.push_back({.id = 9, .DataFileName = "C:\\Away.014", .isMissing = true});
    onceOpen("DataFilePickerDlg", [](QWidget &picker) {
        child<QListWidget>(picker, "DataFileListBox").setCurrentRow(2);
        click(picker, "OKBtn");
    });
    onceOpen("DataFileSettingsDlg", [](QWidget &dialog) {
        EXPECT_EQ(child<QListWidget>(dialog, "CurvesCheckListBox").count(), 0);
        click(dialog, "OKBtn");
    });
    choose("Datafilesettings1");
}

TEST(ShownPart, KeepsBothEndsOfEachLineThatCrossesIt)
{
    const ShownRanges zoomed{.X = {10, 20}, .Y = {}, .isZoomed = true};
    const ShownRange part = neededPart({}, zoomed);
    EXPECT_EQ(part, (ShownRange{0, 30}));
    Values x{-9, -5, 40, 50, 60, 30, 31, 32}, y{1, 2, 3, 4, 5, 6, 7, 8};
    RecordNumbers records{1, 2, 3, 4, 5, 6, 7, 8};
    keepPart(part, x, y, records);
    EXPECT_THAT(records, ElementsAre(2, 3, 5, 6, 7));
    EXPECT_THAT(x, ElementsAre(-5, 40, 60, 30, 31));
    EXPECT_THAT(y, ElementsAre(2, 3, 5, 6, 7));
}

} // namespace
