#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/cycles/catalogue/impedancecurves.h"
#include "datamgmt/tests/clientfixture.h"
#include "testing/windows/lists.h"

#include <QListWidget>
#include <QMenu>
#include <QTableView>

#include <complex>
#include <numbers>

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;

namespace {

constexpr int sweepPoints = 31;
const TColor red = 0x0000FF, blue = 0xFF0000;

double hertzAt(int point)
{
    return 10'000 / std::pow(10, point / 10.0);
}

// 20 mohm, and 30 mohm more, which grow with each cycle, beside 0.1 F.
std::complex<double> impedanceAt(double hertz, int cycle)
{
    const double ohm = 0.03 * (1 + 0.2 * (cycle - 1));
    return 0.02 + ohm / std::complex(1.0, 0.2 * std::numbers::pi * hertz * ohm);
}

legacy::Point measuredAt(int number, int cycle, double hertz)
{
    const std::complex<double> Z = hertz > 0 ? impedanceAt(hertz, cycle) : 0;
    return {.number = number,
            .mode = 26,
            .step = 4,
            .cycle = cycle,
            .seconds = 10.0 * number,
            .volts = 3.7,
            .kind = 4,
            .edit = [=](QByteArray &record) {
                legacy::putText(record, 77 + 12,
                                legacy::packed(float(hertz), 0.0f, float(Z.real()), float(Z.imag())));
            }};
}

class ImpedanceChart : public Client
{
protected:
    // A charge, a discharge and a sweep in each cycle.
    static QString putCell(const QString &name, int cycles, int points = sweepPoints)
    {
        legacy::FileBuilder file;
        int number = 0;
        for (int cycle = 1; cycle <= cycles; ++cycle) {
            for (const int mode : {1, 1, 2, 2}) {
                ++number;
                file.add({.number = number,
                          .mode = mode,
                          .step = mode == 1 ? 1 : 3,
                          .cycle = cycle,
                          .seconds = 10.0 * number,
                          .volts = 3.7,
                          .amps = 1,
                          .ampHours = 0.1});
            }
            file.add(measuredAt(++number, cycle, 0));
            for (int point = 0; point < points; ++point)
                file.add(measuredAt(++number, cycle, hertzAt(point)));
        }
        file.records(number + 1, number + 1);
        return putFile(active + name, file.bytes);
    }

    ImpedanceChart()
    {
        putCell("Cell7.012", 4);
        putFile(charts + "Nyquist.QCT", QByteArray(timeTemplate).replace("Time Chart", "Impedance Chart"));
        start({"Cell7.012", "Nyquist.QCT"});
    }
    ChartWindow &chart() const { return dynamic_cast<ChartWindow &>(*activeChild()); }
    TChartSettings &settings() const { return chart().content().settings; }
    std::vector<Series> series() const { return chart().view().plot()->series; }
    void refresh()
    {
        chart().refresh();
        settle();
    }
    void chooseX(const QString &quantity, const QString &cycles, const QString &chosen)
    {
        onceOpen("ChartOptionsDlg", [&](QWidget &dialog) {
            pick(dialog, "XComboBox", quantity);
            type(dialog, "RangeEdit", cycles);
            type(dialog, "ImpRangeEdit", chosen);
            lookAt(dialog, "ImpedanceChartOptions");
            click(dialog, "OKBtn");
        });
        choose("Yaxis1");
    }
};

TEST_F(ImpedanceChart, ShowsANyquistPlotWhoseScalesCanBecomeEqual)
{
    EXPECT_EQ(chart().windowTitle(), "Impedance Chart");
    ASSERT_EQ(series().size(), 1);
    const Series Zimag = series()[0];
    ASSERT_EQ(Zimag.x->size(), 4 * sweepPoints + 3) << "the spectra are lines of their own";
    for (const int cycle : {1, 4}) {
        const int first = (cycle - 1) * (sweepPoints + 1);
        const std::complex<double> Z = impedanceAt(hertzAt(20), cycle);
        EXPECT_NEAR(Zimag.x->at(first + 20), Z.real(), 1e-6);
        EXPECT_NEAR(Zimag.y->at(first + 20), -Z.imag(), 1e-6);
        EXPECT_TRUE(cycle == 1 || std::isnan(Zimag.y->at(first - 1)));
    }

    choose("NyquistAdjust1");
    const ShownRanges shown = chart().view().shownRanges();
    const QSize size = chart().view().plotSize();
    EXPECT_NEAR((shown.Y[LeftAxis].max - shown.Y[LeftAxis].min) / size.height(),
                (shown.X.max - shown.X.min) / size.width(), 1e-12);
    EXPECT_EQ(settings().Y[LeftAxis].Max, shown.Y[LeftAxis].max);
    EXPECT_TRUE(settings().X.MinAuto);
    lookAt(*window, "NyquistPlot");

    settings().X.Data = 6;
    auto &options = child<QMenu>(chart(), "Options1");
    Q_EMIT options.aboutToShow();
    EXPECT_FALSE(
        child<QAction>(options.parent() ? *options.parent() : options, "NyquistAdjust1").isVisible());
}

TEST_F(ImpedanceChart, ShowsTheChosenSpectraAndFrequencies)
{
    chooseX("Zreal/mOhm", "2-4", "3");
    ASSERT_EQ(series()[0].x->size(), sweepPoints);
    EXPECT_NEAR(series()[0].x->at(0), 1000 * impedanceAt(hertzAt(0), 3).real(), 1e-3);
    window->activateWindow(); // the dialog was
    ASSERT_TRUE(eventually([&] { return window->isActiveWindow(); }));
    press(*window, Qt::Key_Plus);
    settle();
    EXPECT_EQ(settings().XAddRangeStr, "4");
    EXPECT_NEAR(series()[0].x->at(20), 1000 * impedanceAt(hertzAt(20), 4).real(), 1e-3);
    for (int i = 0; i < 5; ++i)
        press(*window, Qt::Key_Minus);
    settle();
    EXPECT_EQ(settings().XAddRangeStr, "1");
    EXPECT_TRUE(series()[0].x->empty()) << "its cycle isn't chosen";

    // At one frequency the spectra become a line along the cycles.
    chooseX("Cycle C", "All", "100");
    EXPECT_THAT(*series()[0].x, ElementsAre(1, 2, 3, 4));
    EXPECT_NEAR(series()[0].y->at(2), -impedanceAt(100, 3).imag(), 1e-6);
}

TEST_F(ImpedanceChart, LooksTheSameWhenOpenedAgain)
{
    chooseX("Time/min", "All", "100");
    TCurveSettings &curve = chart().content().files.back().curves[size_t(ImpedanceCurve::Zimag)];
    ASSERT_EQ(curve.parts.size(), 3) << "the first spectrum has the colour of the curve";
    curve.parts[1].CurveColor = red;
    refresh();
    const auto look = [&] {
        std::vector<std::tuple<int, bool, TColor, Values, Values>> all;
        for (const Series &one : series())
            all.emplace_back(one.part, one.inLegend, lookOf(chart().content(), one)->color, *one.x, *one.y);
        return all;
    };
    const auto before = look();
    ASSERT_EQ(before.size(), 5) << "three colours, and what joins them";
    EXPECT_THAT(*joined(series()).at(0).x, testing::SizeIs(4));
    lookAt(*window, "SpectraInTime");
    {
        FileAnswers answers({charts + "Spectra.QCF"});
        choose("Savethischart1");
    }
    const QByteArray saved = contentOf(charts + "Spectra.QCF");
    EXPECT_TRUE(saved.contains("\t\tCurveColor\t2\t16711680\r\n\t\tCurveColor_Spec_1\t2\t16711680\r\n"
                               "\t\tCurveColor_Spec_2\t2\t255\r\n\t\tCurveColor_Spec_3\t2\t16711680\r\n"
                               "\t\tCurveStyle\t2\tSolid\r\n"));
    // The factor of a time may have suffered; nobody has so many spectra.
    putFile(charts + "Spectra.QCF",
            QByteArray(saved)
                .replace("\t\tXScale\t0.0166666666666667", "\t\tXScale\t0.000277777777777778")
                .replace("\t\tCurveStyle\t2", "\t\tCurveColor_Spec_2000000000\t2\t255\r\n\t\tCurveStyle\t2"));
    window.reset();
    start();
    FileAnswers answers({charts + "Spectra.QCF"});
    choose("OpenChart1");
    EXPECT_EQ(look(), before);
    EXPECT_EQ(chart().content().files.back().curves[1].parts.size(), 3);
}

TEST_F(ImpedanceChart, IsTheNewChartOfALaboratoryThatOnlyMeasuresSpectra)
{
    ChartWindow &first = chart();
    first.content().settings.XAddRangeStr = "1";
    window->GeneralSettings.FRAmode = true;
    FileAnswers answers({putCell("Cell8.013", 2)});
    choose("New1");
    ASSERT_NE(&chart(), &first);
    EXPECT_EQ(chart().fileNames().size(), 1);
    EXPECT_FALSE(child<QAction>(chart(), "DataScopefromFile1").isVisible());
    EXPECT_FALSE(
        child<QMenu>(chart(), "File1").actions().contains(window->command(ShellCommand::PrintCustomReport)));

    settings().XAddRangeStr = "1";
    window->activateWindow();
    ASSERT_TRUE(eventually([&] { return window->isActiveWindow(); }));
    press(*window, Qt::Key_Plus);
    EXPECT_EQ(settings().XAddRangeStr, "2");
    EXPECT_EQ(first.content().settings.XAddRangeStr, "1") << "it isn't the active one";
}

TEST_F(ImpedanceChart, ANewFileLooksLikeTheOneBeforeUnlessItMeasuresOneFrequency)
{
    const QString sweeps = putCell("Cell8.013", 6), single = putCell("Cell9.014", 2, 1);
    FileAnswers answers({sweeps, single});
    choose("Addfile1");
    choose("Addfile1");
    const std::vector<TDataFileRec> &files = chart().content().files;
    ASSERT_EQ(files.size(), 3);
    const auto &[first, second, third] = std::tie(files[0].curves[1], files[1].curves[1], files[2].curves[1]);
    EXPECT_EQ(first.CurveColor, blue);
    EXPECT_EQ(second.CurveColor, blue);
    EXPECT_EQ(second.Legend, "Zimag of Cell8.013");
    EXPECT_EQ(second.parts.size(), 5);
    EXPECT_NE(third.CurveColor, blue);
    EXPECT_EQ(series().size(), 3);
    lookAt(*window, "SpectraOfThreeCells");
    chart().content().files[2].curves[1].parts[0].CurveColor = red;
    refresh();
    ASSERT_EQ(series().size(), 5);
    EXPECT_EQ(series()[2].x->size(), 2) << "a line joins single points, whatever their colours";

    onceOpen("DataFilePickerDlg", [](QWidget &picker) { click(picker, "OKBtn"); });
    onceOpen("DataFileSettingsDlg", [](QWidget &dialog) {
        auto &curves = child<QListWidget>(dialog, "CurvesCheckListBox");
        EXPECT_EQ(curves.count(), 6);
        curves.setCurrentRow(1);
        onceOpen("ImpColorsDlg", [](QWidget &colors) {
            EXPECT_EQ(child<QTableView>(colors, "ColorStringGrid").model()->rowCount(), 4);
            lookAt(colors);
            click(colors, "OKBtn");
        });
        click(dialog, "ColorButton");
        lookAt(dialog, "ImpedanceFileSettings");
        click(dialog, "OKBtn");
    });
    choose("Datafilesettings1");
}

TEST_F(ImpedanceChart, ListsItsPointsAndAllOfASpectrum)
{
    const auto cells = [](const QWidget &dialog, int row) {
        const QAbstractItemModel &model = *child<QTableView>(dialog, "VDataStringGrid").model();
        QStringList texts;
        for (int column = 0; column < model.columnCount(); ++column)
            texts << model.index(row, column).data().toString();
        return texts;
    };
    const std::complex<double> Z = impedanceAt(hertzAt(20), 2);
    const auto near = [](const QString &text, double value) {
        EXPECT_NEAR(text.toDouble(), value, 1e-5) << text.toStdString();
    };
    chooseX("Zreal/Ohm", "All", "2");
    onceOpen("DataScopeC", [&](QWidget &dialog) {
        const QAbstractItemModel &model = *child<QTableView>(dialog, "VDataStringGrid").model();
        EXPECT_EQ(model.rowCount(), sweepPoints);
        EXPECT_EQ(model.headerData(2, Qt::Horizontal).toString(), "Z imag\n[Ohm]");
        const QStringList row = cells(dialog, 20);
        EXPECT_EQ(row[0], "21");
        EXPECT_NEAR(row[1].toDouble(), Z.real(), 1e-7);
        near(row[2], Z.imag());
        EXPECT_THAT(child<QLabel>(dialog, "CommentLabel").text().toStdString(),
                    testing::StartsWith("Cycle range: All; Spect. no.: 2; "));
        lookAt(dialog, "TableOfSpectra");
        click(dialog, "CloseBtn");
    });
    choose("DataScopefromChart1");

    onceOpen("DataFilePickerDlg", [&](QWidget &picker) {
        child<QListWidget>(picker, "DataFileListBox").setCurrentRow(1);
        lookAt(picker, "SpectrumPicker");
        onceOpen("DataScopeC", [&](QWidget &dialog) {
            const QStringList row = cells(dialog, 20);
            EXPECT_EQ(row[0], "100.000");
            near(row[2], Z.real());
            near(row[4], PhaseAngle(Z.real(), Z.imag()));
            lookAt(dialog, "TableOfASpectrum");
            click(dialog, "CloseBtn");
        });
        click(picker, "OKBtn");
    });
    choose("ViewImpedanceData1");
}

TEST_F(ImpedanceChart, ExportsWhatItDrawsUnderItsName)
{
    QString &legend = chart().content().files[0].curves[size_t(ImpedanceCurve::Zimag)].Legend;
    for (const auto &[shown, heading] :
         {std::pair("Zimag of Cell7.012", "'-Zimag of Cell7.012'"),
          {"Zimag of Cell7.012; Sweeps.000", "'-Zimag of Cell7.012. Sweeps.000'"},
          {"Zimag of the new cell", "'Zimag of the new cell'"}}) { // by the user
        legend = shown;
        refresh();
        onceOpen("ExportForm", [](QWidget &dialog) {
            click(dialog, "FormatRadioGroup1");
            click(dialog, "ExportBtn");
        });
        FileAnswers answers({charts + "Cell7.csv"});
        choose("ExportthischartasData1");
        EXPECT_THAT(contentOf(charts + "Cell7.csv").toStdString(), testing::HasSubstr(heading));
    }
}

TEST_F(ImpedanceChart, OpensThoughDamaged)
{
    openDamaged("Impedance Chart");
}

} // namespace
