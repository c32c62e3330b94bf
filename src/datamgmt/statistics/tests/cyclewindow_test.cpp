#include "datamgmt/statistics/cyclestats/statsform.h"
#include "datamgmt/tests/clientfixture.h"
#include "printing/tests/support/printing.h"

#include <QListWidget>

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;

namespace {

class CycleStatistics : public Client
{
protected:
    void openNew(const QStringList &cells)
    {
        start();
        FileAnswers answers(cells);
        onceOpen("ChartTypeDlg", [](QWidget &dialog) {
            click(dialog, "ChartTypeRG4");
            click(dialog, "OKBtn");
        });
        choose("New1");
        for (const QString &cell : cells.mid(1))
            must(activeChild()->AddFile(cell));
        settle();
    }
    const StatisticsGrid &grid() const
    {
        return *dynamic_cast<StatisticsWindow &>(*activeChild()).statistics().grid;
    }
    QStringList rows() const
    {
        QStringList rows;
        for (int row = 0; row < grid().rowCount(); ++row)
            rows << rowText(grid(), row).replace(u'\t', u'|');
        return rows;
    }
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
        type(dialog, "CycleRangeEdit", "2-3");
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
