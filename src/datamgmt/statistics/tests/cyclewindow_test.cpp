#include "datamgmt/cycles/catalogue/cyclecurves.h"
#include "datamgmt/statistics/tests/statisticsclient.h"
#include "printing/tests/support/printing.h"

#include <QClipboard>
#include <QListWidget>

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;

namespace {

class CycleStatistics : public StatisticsClient
{
protected:
    void openNew(const QStringList &cells) { StatisticsClient::openNew("ChartTypeRG4", cells); }
};

TEST_F(CycleStatistics, LaysTheCyclesOfItsFilesSideBySide)
{
    openNew({putCell("Cell7.012"), putCell("Cell8.013", 400)});
    lookAt(*window, "CycleStatistics");
    EXPECT_THAT(rows().first(9),
                ElementsAre("|Cycle 1|Cycle 2|Cycle 3|Cycle 4", "Cell7.012||||", "   DisCap|0.6000|0.6000||",
                            "   Dis E|0.0000|0.0000||", "Cell8.013||||", "   DisCap|0.6000|0.6000|0.6000|",
                            "   Dis E|0.0000|0.0000|0.0000|", "||||", "SUMMARY||||"));
}

TEST_F(CycleStatistics, FollowsItsOptions)
{
    openNew({putCell("A.001", 400), putCell("BA.001", 400), putCell("C.001", 400)});
    onceOpen("StatsOptionsForm", [](QWidget &dialog) {
        lookAt(dialog);
        click(dialog, "MicroCheckBox");
        click(dialog, "MilliCheckBox");
        EXPECT_FALSE(child<QCheckBox>(dialog, "MicroCheckBox").isChecked());
        for (const char *statistic : {"PDevCheckBox", "SDevCheckBox", "MaxCheckBox", "MinCheckBox"})
            click(dialog, statistic);
        type(dialog, "CycleRangeEdit", "2;3");
        click(dialog, "OKBtn");
        EXPECT_TRUE(dialog.isVisible());
        type(dialog, "CycleRangeEdit", "2-3,100*");
        auto &files = child<QListWidget>(dialog, "DataFilesListBox");
        files.setCurrentRow(1);
        click(dialog, "RemoveButton");
        child<QListWidget>(dialog, "CurvesCheckListBox").item(3)->setCheckState(Qt::Unchecked);
        click(dialog, "OKBtn");
    });
    choose("Options2");
    EXPECT_THAT(rows(), ElementsAre("|Cycle 2|Cycle 3", "A.001||", "   DisCap|600.00|600.00", "C.001||",
                                    "   DisCap|600.00|600.00", "||", "SUMMARY||", "Average||",
                                    "   DisCap|600.00|600.00", "Range||", "   DisCap|0.00|0.00"));

    onceOpen("StatsOptionsForm", [](QWidget &dialog) {
        click(dialog, "ClearButton");
        click(dialog, "OKBtn");
    });
    choose("Options2");
    EXPECT_THAT(rows(), ElementsAre(""));
}

TEST_F(CycleStatistics, HaveHelpOnF1InTheirOptions)
{
    openNew({putCell("A.001")});
    onceOpen("StatsOptionsForm", [](QWidget &dialog) {
        EXPECT_TRUE(eventually([&] { return dialog.isActiveWindow(); }));
        press(dialog, Qt::Key_F1);
        click(dialog, "CancelBtn");
    });
    choose("Options2");
    EXPECT_THAT(user.seen(), ElementsAre("No help file is installed."));
}

TEST_F(CycleStatistics, AreTheSameAgainFromTheirChartFile)
{
    openNew({putCell("A.001", 400), putCell("B.002", 400)});
    onceOpen("StatsOptionsForm", [](QWidget &dialog) {
        type(dialog, "CycleRangeEdit", "2,3");
        click(dialog, "PCycleCheckBox");
        click(dialog, "OKBtn");
    });
    choose("Options2");
    FileAnswers answers({charts + "One.QCF", charts + "One.QCF", charts + "Two.QCF", charts + "One.QCF"});
    choose("Savethischart1");
    EXPECT_EQ(activeChild()->windowTitle(), "Statistics - Secondary:    One.QCF");
    QByteArray saved = contentOf(charts + "One.QCF");
    saved.replace("\t\tLegend\t2\t   DisCap", "\t\tLegend\t2\t   Ah out");
    saved.replace("\t\tDataType\t4\tDE", "\t\tDataType\t4\tCC");
    saved.replace("\t\tYOffset\t4\t0", "\t\tYOffset\t4\t0.5");
    putFile(charts + "One.QCF", saved);
    window.reset();

    start();
    choose("OpenChart1");
    EXPECT_EQ(activeChild()->windowTitle(), "Statistics Secondary:    One.QCF");
    EXPECT_THAT(rows().first(4), ElementsAre("|Cycle 2|Cycle 3", "A.001||", "   Ah out|0.6000|0.6000",
                                             "   Dis E|1.1000|1.1000"));
    choose("Savethischart1");
    EXPECT_EQ(withoutDate(charts + "Two.QCF"), withoutDate(charts + "One.QCF"));

    // Values that can't be read leave the default.
    saved.replace("ShowAverage\tTRUE", "ShowAverage").replace("DCResStep\t1", "DCResStep\tone");
    const auto plotted = [](size_t place) { return "Plotted\t" + QByteArray::number(qulonglong(place)); };
    saved.replace(plotted(cycleCurves().size()), plotted(cycleCurves().size() + 1));
    saved.replace("YScale\t2\t1", "YScale\t2\tone");
    putFile(charts + "One.QCF", saved);
    must(platform::removeFile(active + "B.002"));
    choose("OpenChart1");
    EXPECT_EQ(rows()[2], "   Ah out|0.6000|0.6000");
    EXPECT_TRUE(rows().contains("Average||"));
    EXPECT_THAT(activeChild()->fileNames(), ElementsAre(active + "A.001", active + "B.002"));
    ASSERT_EQ(user.seen().size(), 1);
    EXPECT_THAT(user.seen().first().toStdString(),
                testing::AllOf(testing::HasSubstr("Cannot find B.002"), testing::HasSubstr("ShowAverage"),
                               testing::HasSubstr("DCResStep"), testing::HasSubstr("Plotted"),
                               testing::HasSubstr("YScale")));
    openDamaged("Cycle Statistics Chart");
}

TEST_F(CycleStatistics, AreReadToTheEndAlsoWhenAnAutomaticRefreshIsDue)
{
    openNew({putCell("A.001")});
    activeChild()->refresh();
    QTimer::singleShot(0, &*window, [this] { window->refreshAll(true); }); // it has just begun to read
    settle();
    EXPECT_EQ(child<QLabel>(*window, "ReadOut").text(), "");
}

TEST_F(CycleStatistics, LeaveOutJustTheFilesThatCannotBeRead)
{
    openNew({putCell("Torn.001", 400), putCell("Gone.002"), putCell("Empty.003"), putCell("Text.004"),
             putCell("Last.005")});
    const QByteArray whole = contentOf(active + "Torn.001");
    putFile(active + "Torn.001",
            whole.first(whole.size() / 2) + QByteArray(5000, 'x') + whole.mid(whole.size() / 2));
    must(platform::removeFile(active + "Gone.002"));
    putFile(active + "Empty.003", "");
    putFile(active + "Text.004", "no data");
    choose("Refresh1");
    window->refreshAll(true); // tells nothing again
    settle();
    ASSERT_EQ(user.seen().size(), 1);
    for (const QString &sentence :
         {QString("Gone.002 no longer exists in Active or Archive folder."),
          "Cannot open " + active + "Empty.003", "Cannot open " + active + "Text.004"})
        EXPECT_TRUE(user.seen().first().contains(sentence)) << sentence.toStdString();
    EXPECT_THAT(rows().first(7),
                ElementsAre("|Cycle 1|Cycle 2|Cycle 3|Cycle 4", "Torn.001||||",
                            "   DisCap|0.6000|0.6000|0.6000|", "   Dis E|0.0000|0.0000|0.0000|",
                            "Last.005||||", "   DisCap|0.6000|0.6000||", "   Dis E|0.0000|0.0000||"));
    EXPECT_EQ(activeChild()->fileNames().size(), 5);
}

TEST_F(CycleStatistics, HandTheirGridOnAsText)
{
    openNew({putCell("A.001", 150), putCell("\u0141.002", 250)});
    onceOpen("StatsOptionsForm", [](QWidget &dialog) {
        for (const char *each : {"AvgCheckBox", "PDevCheckBox", "SDevCheckBox", "MaxCheckBox", "MinCheckBox"})
            click(dialog, each);
        click(dialog, "OKBtn");
    });
    choose("Options2");
    QLocale::setDefault(QLocale("de_DE"));
    choose("Copytoclipboard1");
    const QString copied = QGuiApplication::clipboard()->text();
    FileAnswers answers({active + "A.001", charts + "Grid.txt"}); // test data is never replaced
    choose("Saveastext1");
    QLocale::setDefault(QLocale::c());
    EXPECT_EQ((copied.section("\r\n", 0, 4) + copied.section("\r\n", 6)).toStdString(),
              "Name:\t\u0141\r\nChannel:\t2\r\nTester\tLab1\r\nProcedure\tCycling.000\r\n"
              "Description\tBinary descriptionComment:\tFirst try\r\n\r\n"
              "\tCycle 1\tCycle 2\r\n"
              "A.001\t\t\r\n   DisCap\t0,6000\t\r\n   Dis E\t0,0000\t\r\n"
              "\u0141.002\t\t\r\n   DisCap\t0,6000\t0,6000\r\n   Dis E\t0,0000\t0,0000\r\n\t\t\r\n"
              "SUMMARY\t\t\r\nRange\t\t\r\n   DisCap\t0,0000\t0,0000\r\n   Dis E\t\t\r\n");
    EXPECT_TRUE(copied.contains("\r\nStarted\t"));
    const QString saved = contentOf(charts + "Grid.txt");
    EXPECT_EQ(saved.section("\r\n", 0, 7), copied.section("\r\n", 0, 7));
    EXPECT_TRUE(saved.contains("\r\nA.001\t\t\t\r\n   DisCap\t0,6000\t\t\r\n"));
    EXPECT_EQ(user.seen().size(), 1);
}

TEST_F(CycleStatistics, TakeTheFilesOfAChartAndSortThem)
{
    start({putCell("C.001"), putCell("B.003"), "Default.QCT"});
    choose("Selectfiles1");
    FileAnswers answers({putCell("A.002")});
    onceOpen("ChartTypeDlg", [](QWidget &dialog) {
        click(dialog, "ChartTypeRG4");
        click(dialog, "OKBtn");
    });
    choose("New1");
    choose("Addselection1");
    EXPECT_THAT(activeChild()->fileNames(),
                ElementsAre(active + "A.002", active + "C.001", active + "B.003"));
    onceOpen("SortOrderForm", [](QWidget &dialog) {
        click(dialog, "SortTypeRG1"); // by channel
        click(dialog, "SortOrderRG1");
        click(dialog, "OKBtn");
    });
    choose("Sortfiles1");
    EXPECT_THAT(activeChild()->fileNames(),
                ElementsAre(active + "B.003", active + "A.002", active + "C.001"));
    EXPECT_TRUE(rows()[1].startsWith("B.003"));
    onceOpen("DataFilePickerDlg", [](QWidget &files) {
        onceOpen("ProcForm", [](QWidget &procedure) { click(procedure, "CloseBtn"); });
        click(files, "OKBtn");
    });
    choose("ShowTestProcedure1");
}

TEST_F(CycleStatistics, TakeOtherFilesFromATemplate)
{
    openNew({putCell("A.001", 400)});
    FileAnswers answers({charts + "One.QCT"});
    choose("Savethischartastemplate1");
    window.reset();
    start({putCell("B.002", 400), putCell("C.003", 300), "One.QCT"});
    EXPECT_THAT(activeChild()->fileNames(), ElementsAre(active + "B.002", active + "C.003"));
    EXPECT_EQ(rows()[4], "C.003||||");
    EXPECT_FALSE(contentOf(charts + "One.QCT").contains("Legend"));
}

TEST_F(CycleStatistics, StandBesideAChartOnPaper)
{
    openNew({putCell("Lithium_lot_17.001", 900), putCell("BA.001", 400)});
    activeChild()->parentWidget()->setGeometry(window->clientSize().width() / 3, 0,
                                               window->clientSize().width() * 2 / 3,
                                               window->clientSize().height());
    FileAnswers answers({active + "BA.001"});
    onceOpen("ChartTypeDlg", [](QWidget &dialog) {
        click(dialog, "ChartTypeRG1");
        click(dialog, "OKBtn");
    });
    choose("New1");
    activeChild()->parentWidget()->setGeometry(0, 0, window->clientSize().width() / 3,
                                               window->clientSize().height());
    onceOpen("PrintPreviewForm", [](QWidget &preview) {
        lookAt(preview);
        click(preview, "CloseBtn");
    });
    choose("PrintAllPreview1");
    onceOpen("PrintDialog", [](QWidget &dialog) { static_cast<QDialog &>(dialog).accept(); });
    printToFile();
    choose("Print1");
    const Pdf printed(outputPath);
    keepPicture(printed.picture(1, 110), "GridAndChart");
    EXPECT_TRUE(printed.text(1).contains("Lithium_lot_17.001"));
}

} // namespace
