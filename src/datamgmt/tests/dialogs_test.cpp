#include "datamgmt/chart/chartwindow.h"
#include "datamgmt/core/content/timeoffset.h"
#include "datamgmt/frame/table/datascopec.h"
#include "datamgmt/tests/clientfixture.h"
#include "datamgmt/timechart/catalogue/timecurves.h"
#include "printing/tests/support/printing.h"
#include "testing/windows/lists.h"

#include <QListWidget>
#include <QTabWidget>
#include <QTest>

using namespace test;
using testing::ElementsAre;

namespace {

class ChartDialogs : public Client
{
protected:
    ChartDialogs()
    {
        putCell("Cell7.012");
        start({"Cell7.012", "Default.QCT"});
        window->UnSavedData = false;
    }
    datamgmt::ChartWindow &chart() const
    {
        return dynamic_cast<datamgmt::ChartWindow &>(*children().first());
    }
    datamgmt::TChartSettings &settings() const { return chart().content().settings; }
};

TEST_F(ChartDialogs, AxesAndTitlesAreTakenOverTogether)
{
    onceOpen("ChartOptionsDlg", [](QWidget &dialog) {
        pick(dialog, "XComboBox", "P-Cycle");
        pick(dialog, "Y3ComboBox", "Capacity/mAh");
        type(dialog, "Y1MinEdit", "4,5");
        type(dialog, "Y1MaxEdit", "2.5");
        onceOpen("GridStyleForm", [](QWidget &form) {
            click(form, "VisCheckBox");
            click(form, "StyleRadioGroup1");
            lookAt(form);
            click(form, "OKBtn");
        });
        click(dialog, "Y2GridButton");
        onceOpen("AxisFormatForm", [](QWidget &form) {
            type(form, "NumericEdit", "0.00");
            type(form, "IncrEdit", "wide");
            type(form, "MinorTicksSpinEdit", "4");
            lookAt(form);
            click(form, "OKBtn");
        });
        click(dialog, "Y1FormatButton");
        onceOpen("LegendSetForm", [](QWidget &form) {
            click(form, "AlignRadioGroup1");
            lookAt(form);
            click(form, "OKBtn");
        });
        click(dialog, "LegendButton");
        click(dialog, "PlotSpecCheckBox");
        lookAt(dialog, "ChartOptionsAxis");
        child<QTabWidget>(dialog, "PageControl").setCurrentIndex(1);
        type(dialog, "TitleEdit", "Ageing at 45 °C");
        onceOpen("FontForm", [](QWidget &form) {
            type(form, "SizeEdit", "16");
            click(form, "BoldBox");
            lookAt(form);
            click(form, "OKBtn");
        });
        click(dialog, "TitleFontButton");
        lookAt(dialog, "ChartOptionsTitles");
        click(dialog, "OKBtn");
    });
    user.willAnswer(platform::Button::Yes);
    choose("Yaxis1");
    EXPECT_THAT(user.seen(), ElementsAre("Looks like Minimum and Maximum of Left Y-axis  are reversed.\n"
                                         "Click Yes to auto correct or No to re-input."));
    const datamgmt::TChartSettings &now = settings();
    EXPECT_EQ(now.Title, "Ageing at 45 °C");
    EXPECT_EQ(now.TitleFont, (datamgmt::TFont{.Name = "Arial", .Size = 16, .Style = printing::fsBold}));
    EXPECT_EQ(now.X.Data, 10);
    EXPECT_EQ(now.XScale, 1);
    EXPECT_EQ(now.Y[2].Data, 9);
    EXPECT_EQ(std::pair(now.Y[0].Min, now.Y[0].Max), std::pair(2.5, 4.5));
    EXPECT_FALSE(now.Y[0].MinAuto || now.Y[0].MaxAuto);
    EXPECT_EQ(now.Y[0].Format.Numeric, "0.00");
    EXPECT_EQ(now.Y[0].MinorTicks, 4);
    EXPECT_TRUE(now.Y[1].GridStyle.GridON);
    EXPECT_EQ(now.Y[1].GridStyle.GridPenStyle, printing::psDash);
    EXPECT_EQ(now.LegendAlign, 1);
    EXPECT_TRUE(now.PlotSpecific && now.PlotSpecificMass);
    EXPECT_TRUE(window->UnSavedData);
}

TEST_F(ChartDialogs, TakeNoCyclesThatAreNotClear)
{
    onceOpen("ChartOptionsDlg", [](QWidget &dialog) {
        EXPECT_TRUE(eventually([&] { return dialog.isActiveWindow(); }));
        type(dialog, "RangeEdit", "1;2");
        click(dialog, "OKBtn");
        EXPECT_TRUE(dialog.isVisible());
        QApplication::processEvents(); // until then the refused click is held back
        type(dialog, "RangeEdit", "1, 2");
        click(dialog, "OKBtn");
    });
    choose("Yaxis1");
    EXPECT_EQ(settings().XCapRangeStr, "1, 2");
}

TEST_F(ChartDialogs, CancelLeavesTheChartAsItWas)
{
    onceOpen("ChartOptionsDlg", [](QWidget &dialog) {
        pick(dialog, "XComboBox", "Time/s");
        click(dialog, "NegDisCheckBox");
        click(dialog, "CancelBtn");
    });
    choose("Yaxis1");
    EXPECT_EQ(settings().X.Data, 0);
    EXPECT_FALSE(settings().NegDis);
    EXPECT_FALSE(window->UnSavedData);
}

TEST_F(ChartDialogs, ACurveTakesOnlyAnAxisOfItsQuantity)
{
    onceOpen("DataFileSettingsDlg", [](QWidget &dialog) {
        type(dialog, "XoffsetEdit", "1.5 min");
        auto &curves = child<QListWidget>(dialog, "CurvesCheckListBox");
        curves.item(1)->setCheckState(Qt::Unchecked);
        curves.setCurrentRow(0);
        type(dialog, "LegendEdit", "Cell 7");
        pick(dialog, "StyleComboBox", "Dash");
        click(dialog, "YAxis1");
        click(dialog, "DataMarkCheckBox");
        lookAt(dialog);
        click(dialog, "OKBtn");
    });
    choose("Datafilesettings1");
    EXPECT_THAT(user.seen(), ElementsAre("Data and axis must be of the same type"));
    const datamgmt::TDataFileRec &file = chart().content().files.front();
    EXPECT_EQ(file.TimeOffset, 90);
    EXPECT_FALSE(file.curves[1].Plotted);
    EXPECT_EQ(file.curves[0].Legend, "Cell 7");
    EXPECT_EQ(file.curves[0].Style, printing::psDash);
    EXPECT_EQ(file.curves[0].Yaxis, datamgmt::LeftAxis);
    EXPECT_TRUE(file.curves[0].DataMarksON);
    EXPECT_TRUE(window->UnSavedData);
}

// A right click on the line of a derived curve opens what only that has.
TEST_F(ChartDialogs, ADerivativeIsGivenItsElectrodes)
{
    settings().Y[datamgmt::RightAxis].Data = 14;
    onceOpen("DataFileSettingsDlg", [](QWidget &dialog) {
        auto &curves = child<QListWidget>(dialog, "CurvesCheckListBox");
        curves.item(5)->setCheckState(Qt::Checked);
        click(dialog, "YAxis1");
        onceOpen("RefSetForm", [](QWidget &form) {
            type(form, "dVEdit", "20");
            type(form, "TotEdit", "dQ/dV");
            click(form, "AnPlotCheckBox");
            lookAt(form);
            click(form, "OKBtn");
        });
        const QPoint line = curves.visualItemRect(curves.item(5)).center();
        Q_EMIT curves.customContextMenuRequested(line);
        EXPECT_EQ(child<QLineEdit>(dialog, "LegendEdit").text(), "dQ/dV");
        lookAt(dialog, "DataFileSettingsOfADerivative");
        click(dialog, "OKBtn");
    });
    choose("Datafilesettings1");
    EXPECT_THAT(user.seen(), ElementsAre("The AUX selected must be a Voltage input"));
    const datamgmt::TCurveSettings &curve = chart().content().files.front().curves[5];
    EXPECT_TRUE(curve.Plotted && curve.parts[0].Plotted && !curve.parts[1].Plotted);
    EXPECT_EQ(curve.MinStep, 20);
    EXPECT_EQ(curve.parts[0].Legend, "dQ/dV");
    EXPECT_NE(curve.parts[0].CurveColor, datamgmt::noColor);
    lookAt(*window, "DifferentialCapacity");
}

// The cell's two potentials and their common derivative each need the input of the reference electrode.
TEST_F(ChartDialogs, AReferenceElectrodeHasAVoltageInput)
{
    datamgmt::TDataFileRec &file = chart().content().files.front();
    datamgmt::TCurveSettings input = file.curves.back();
    input.CurveType = int(datamgmt::TimeCurve::AV);
    input.Number = 2;
    file.curves.push_back(input);
    onceOpen("DataFileSettingsDlg", [](QWidget &dialog) {
        auto &curves = child<QListWidget>(dialog, "CurvesCheckListBox");
        const auto edit = [&](datamgmt::TimeCurve curve, const QString &form, auto fill) {
            onceOpen(form, [&](QWidget &opened) {
                fill(opened);
                lookAt(opened);
                click(opened, "OKBtn");
            });
            curves.scrollToItem(curves.item(int(curve)));
            Q_EMIT curves.customContextMenuRequested(curves.visualItemRect(curves.item(int(curve))).center());
        };
        edit(datamgmt::TimeCurve::DV, "DiffVolSetForm", [](QWidget &form) {
            click(form, "AuxTypRadioGroup2");
            type(form, "AuxNumSpinEdit", "2");
            type(form, "dQEdit", "7,5");
            click(form, "CaPlotCheckBox");
        });
        edit(datamgmt::TimeCurve::Vref, "RefSet2Form", [](QWidget &form) {
            click(form, "AuxTypRadioGroup3");
            type(form, "AuxNumSpinEdit", "2");
        });
        edit(datamgmt::TimeCurve::Vref, "RefSet2Form",
             [](QWidget &form) { type(form, "AuxNumSpinEdit", "1"); });
        click(dialog, "OKBtn");
    });
    choose("Datafilesettings1");
    EXPECT_THAT(user.seen(), ElementsAre("The AUX selected must be a Voltage input"));
    const std::vector<datamgmt::TCurveSettings> &curves = chart().content().files.front().curves;
    const datamgmt::TCurveSettings &derivative = curves[size_t(datamgmt::TimeCurve::DV)];
    EXPECT_EQ(std::tuple(derivative.AuxMType, derivative.AuxNum, derivative.MinStep), std::tuple(2, 2, 7.5f));
    EXPECT_TRUE(derivative.parts[1].Plotted && !derivative.parts[2].Plotted);
    const datamgmt::TCurveSettings &reference = curves[size_t(datamgmt::TimeCurve::Vref)];
    EXPECT_EQ(std::pair(reference.AuxMType, reference.AuxNum), std::pair(quint8(3), quint16(2)));
}

TEST_F(ChartDialogs, TheBitsOfARegisterHaveTheirOwnLegends)
{
    datamgmt::TDataFileRec &file = chart().content().files.front();
    datamgmt::TCurveSettings status = file.curves.back();
    status.CurveType = int(datamgmt::TimeCurve::SMB);
    status.AddDesignation = "BatteryStatus(0x16)";
    status.parts.resize(16, {.Plotted = false});
    file.curves.push_back(status);
    onceOpen("DataFileSettingsDlg", [](QWidget &dialog) {
        auto &curves = child<QListWidget>(dialog, "CurvesCheckListBox");
        onceOpen("SMBbitsForm", [](QWidget &form) {
            EXPECT_EQ(child<QLineEdit>(form, "FieldEdit").text(), "BatteryStatus(0x16)");
            click(form, "BitFCB");
            type(form, "EditF", "Overcharged");
            lookAt(form);
            click(form, "OKBtn");
        });
        curves.scrollToBottom();
        Q_EMIT curves.customContextMenuRequested(
            curves.visualItemRect(curves.item(curves.count() - 1)).center());
        click(dialog, "OKBtn");
    });
    choose("Datafilesettings1");
    const datamgmt::TCurvePart &bit = chart().content().files.front().curves.back().parts.at(15);
    EXPECT_TRUE(bit.Plotted);
    EXPECT_EQ(bit.Legend, "Overcharged");
}

TEST_F(ChartDialogs, ARemovedFileLeavesTheChartAtOnce)
{
    onceOpen("DataFileSettingsDlg", [](QWidget &dialog) { click(dialog, "RemoveButton"); });
    choose("Datafilesettings1");
    EXPECT_THAT(user.seen(), ElementsAre("Remove " + active + "Cell7.012?"));
    EXPECT_THAT(chart().fileNames(), ElementsAre());
    EXPECT_FALSE(window->UnSavedData);
}

TEST_F(ChartDialogs, TheNumbersBehindTheChartAreSavedButNeverOverTestData)
{
    const QString text = charts + "Cell7.012.txt";
    FileAnswers answers({active + "Cell7.012", text});
    printToFile();
    QLocale::setDefault(QLocale("de_DE")); // whose spreadsheet reads no point
    const auto restored = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    onceOpen("DataScopeC", [](QWidget &scope) {
        lookAt(scope);
        click(scope, "Saveastext1");
        click(scope, "Print1");
        click(scope, "CloseBtn");
    });
    choose("DataScopefromChart1");
    EXPECT_EQ(answers.requests.front().start, text);
    EXPECT_THAT(user.seen(),
                ElementsAre("Cell7.012 holds test data and can't be replaced. Please choose another name."));
    const QByteArray saved = contentOf(text);
    EXPECT_TRUE(saved.contains("\r\nRec\tTime\tVoltage\tCurrent\r\n\t[h]\t[V]\t[A]\r\n"
                               "1\t0,0167\t3,6000\t1,49996185\r\n"))
        << saved.left(600).toStdString();
    EXPECT_EQ(saved.count('\n'), 15 + 2 + 300);
    const Pdf printed(outputPath);
    keepPicture(printed.picture(1, 60), "PrintedTable");
    EXPECT_TRUE(printed.text(1).contains("Rec Time [h] Voltage [V] Current [A] 1 0,0167 3,6000 1,49996185"))
        << printed.text(1).toStdString();
    EXPECT_TRUE(printed.text(printed.pageCount()).contains("300 5,0000"));
}

TEST_F(ChartDialogs, AMassLeftAloneIsNotRounded)
{
    datamgmt::TDataFileRec &file = chart().content().files.front();
    file.Spec_Cap = 12.34e-6f;
    window->UnSavedData = false;
    onceOpen("EditMassForm", [](QWidget &form) {
        type(form, "AreaEdit", "2,5");
        click(form, "OKBtn");
    });
    choose("EditMassAreaVolume1");
    EXPECT_EQ(file.Spec_Cap, 12.34e-6f);
    EXPECT_EQ(file.Area, 2.5f);
    EXPECT_TRUE(window->UnSavedData);
}

// The tester renames the first pass in the archive, and then the second one gets its name.
TEST_F(ChartDialogs, APassOfALoopingRegimeStaysOnItsChart)
{
    const QString archive = system + "\\Archive\\", path = archive + "Cell7.012";
    must(platform::makeFolders(archive));
    must(platform::moveFile(active + "Cell7.012", path));
    choose("Refresh1");
    must(platform::moveFile(path, archive + "Cell7_000.012"));
    const double laterStart = legacy::startDate + 7;
    putFile(path, contentOf(putCell("Cell8.012", 150))
                      .replace(legacy::packed(legacy::startDate), legacy::packed(laterStart)));
    const auto points = [&] { return chart().view().plot()->series.front().x->size(); };
    choose("Refresh1");
    EXPECT_THAT(chart().fileNames(), ElementsAre(archive + "Cell7_000.012"));
    EXPECT_EQ(points(), 300);

    putFile(archive + "Cell7_000.012", contentOf(path));
    must(platform::removeFile(path));
    choose("Refresh1");
    EXPECT_EQ(points(), 300) << "150 are those of the second pass";
    EXPECT_THAT(user.seen(), ElementsAre("Cell7_000.012 no longer exists in Active or Archive folder."));
}

TEST_F(ChartDialogs, ATestThatWasArchivedStaysOnItsChart)
{
    const QString archived = system + "\\Archive\\Cell7.012";
    must(platform::makeFolders(system + "\\Archive"));
    must(platform::moveFile(active + "Cell7.012", archived));
    // Another test takes its name.
    const double laterStart = legacy::startDate + 1;
    putFile(active + "Cell7.012",
            contentOf(archived).replace(legacy::packed(legacy::startDate), legacy::packed(laterStart)));
    choose("Refresh1");
    EXPECT_THAT(chart().fileNames(), ElementsAre(archived));
    EXPECT_EQ(chart().view().plot()->series.front().x->size(), 300);
    onceOpen("ProcForm", [](QWidget &form) { click(form, "CloseBtn"); });
    choose("ShowTestProcedure1");
    EXPECT_THAT(user.seen(), ElementsAre());
}

TEST_F(ChartDialogs, AnAxisKeepsItsOwnTitleOnlyWhenTheUserGivesItOne)
{
    auto *canvas = chart().view().findChild<QWidget *>();
    const QPoint leftAxis(chart().view().width() / 12, chart().view().height() / 2);
    const auto answerWith = [&](platform::Button button, const QString &text) {
        user.willAnswer(button, text);
        QTest::mouseClick(canvas, Qt::LeftButton, Qt::ControlModifier, leftAxis);
        return settings().Y[0].AltCaption;
    };
    EXPECT_EQ(answerWith(platform::Button::Cancel, "Voltage/V"), "");
    EXPECT_EQ(answerWith(platform::Button::Ok, "Voltage/V"), "");
    EXPECT_EQ(answerWith(platform::Button::Ok, "Pack/V"), "Pack/V");
    EXPECT_EQ(user.seen().size(), 3);
    EXPECT_FALSE(window->UnSavedData);
}

TEST(DataScope, SavesTheWholeRowsOfASpectrum)
{
    datamgmt::DataTable table{.DFName = "C:\\Cell7.012",
                              .names = {"Freq(Hz)", "time(sec)", "Z'(a)", "Z''(b)"},
                              .units = {"", "", "", ""},
                              .rowCount = 3,
                              .cell =
                                  [](int row, int column) {
                                      return row == 1 && column == 3 ? QString()
                                                                     : QString("%1.%2").arg(row).arg(column);
                                  },
                              .PlotDateTime = legacy::startDate};
    datamgmt::TDataScopeC scope(table, "C:\\", nullptr);
    scope.show();
    FileAnswers answers({"C:\\Z.txt"});
    click(scope, "Deletepartlyemptyrows1");
    click(scope, "SaveasZPlot1");
    EXPECT_EQ(contentOf("C:\\Z.txt"), "15 Mar 2023 12:00:00\r\nFreq(Hz)\tZ'(a)\tZ''(b)\r\n"
                                      "0.0\t0.2\t0.3\r\n2.0\t2.2\t2.3\r\n");
}

TEST(DataScope, IsPrintedIntoAFileWithABorder)
{
    const datamgmt::DataTable table{.DFName = "C:\\Cell7.012",
                                    .header = {},
                                    .names = {"Rec", "Voltage"},
                                    .units = {"", "[V]"},
                                    .rowCount = 1,
                                    .cell = [](int, int column) { return column ? "3.7" : "1"; },
                                    .PlotDateTime = {}};
    printToFile();
    must(printTable(table, std::vector(500, 0)));
    const Pdf printed(outputPath);
    constexpr double border = 0.2; // of usual printers
    EXPECT_GT(printed.placeOf("Rec").left(), border);
    EXPECT_GT(printed.placeOf("Data").top(), border);
}

TEST(TimeOffset, IsReadWithItsUnit)
{
    struct Case {
        const char *text;
        std::optional<float> seconds;
        const char *shown;
    };
    for (const Case &c :
         {Case{"", 0, "0.0 s"}, Case{"90", 90, "90.0 s"}, Case{" 2,5 MS", 0.0025f, "2.5 ms"},
          Case{"15m", 900, "15.0 min"}, Case{"-3 h", -10800, "-3.0 h"}, Case{"12 us", 12e-6f, "12.0 us"},
          Case{"4 d", 345600, "4.0 d"}, Case{"soon", {}, nullptr}, Case{"5 weeks", {}, nullptr},
          Case{"1e99", {}, nullptr}}) {
        const std::optional<float> read = datamgmt::readTimeOffset(c.text);
        ASSERT_EQ(read.has_value(), c.seconds.has_value()) << c.text;
        if (read) {
            EXPECT_FLOAT_EQ(*read, *c.seconds) << c.text;
            EXPECT_EQ(datamgmt::timeOffsetText(*read), c.shown);
        }
    }
}

} // namespace
