#include "datamgmt/tests/clientfixture.h"
#include "platform/files/paths.h"
#include "printing/printer/printer.h"
#include "printing/tests/support/pdf.h"
#include "printing/tests/support/privatespooler.h"

#include <QDialogButtonBox>
#include <QPushButton>

using namespace test;
using testing::ElementsAre;

namespace {

// With an office's printer, which keeps its documents.
class PrintingClient : public Client
{
protected:
    PrintingClient()
    {
        printing::Printer().Refresh();
        must(printing::Printer().SetPrinterIndex(-1));
    }

    static void confirmPrinting()
    {
        onceOpen("PrintDialog", [](QWidget &dialog) {
            dialog.findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
        });
    }
    Pdf printed(int job)
    {
        EXPECT_TRUE(eventually([&] { return !spooler.attributesOf(job).isEmpty(); }));
        return Pdf(spooler.documentOf(job));
    }

    PrivateSpooler spooler;
};

TEST_F(PrintingClient, PrintsAChartWhereItStandsInTheMainWindow)
{
    start({putCell("Cell1.001")});
    const QSize room = window->clientSize();
    activeChild()->parentWidget()->setGeometry(room.width() / 2, 0, room.width() / 2, room.height());
    confirmPrinting();
    choose("Print2");
    const Pdf page = printed(1);
    keepPicture(page.picture(1, 60), "PrintedChart");
    EXPECT_GT(page.placeOf("Time/h").left(), page.pageSize().width() / 2);
}

TEST_F(PrintingClient, LettersKeepTheirShapeOnPaper)
{
    start({putCell("Cell 1234567890 of lot 7.001")});
    window->resize(1200, 600); // the page is higher than wide
    activeChild()->parentWidget()->showMaximized();
    const QString path = charts + "Chart.pdf";
    const auto former = widgets::setFileChooser([&](const widgets::FileRequest &request) {
        *request.filterIndex = int(request.filters.indexOf("PDF files (*.pdf)"));
        return QStringList(path);
    });
    choose("SavethischartasMetafile1");
    widgets::setFileChooser(former);
    confirmPrinting();
    choose("Print2");
    const Pdf page = printed(1);
    keepPicture(page.picture(1, 80), "PrintedWideChart");
    const auto shapeOf = [](const QRectF &word) { return word.width() / word.height(); };
    EXPECT_NEAR(shapeOf(page.placeOf("Time/h")), shapeOf(Pdf(path).placeOf("Time/h")), 0.2);
    EXPECT_TRUE(page.text(1).contains("Cell 1234567890 of lot 7.001")) << page.text(1).toStdString();
}

TEST_F(PrintingClient, PrintsSavedWindowsAsTheyOverlapInAMainWindowOfAnotherSize)
{
    start();
    for (int number = 1; number <= 4; ++number) {
        FileAnswers answers({putCell(QString("Cell%1.00%1").arg(number), 100 * number, 3 + 0.1 * number)});
        onceOpen("ChartTypeDlg", [](QWidget &dialog) {
            click(dialog, "ChartTypeRG0");
            click(dialog, "OKBtn");
        });
        choose("New1");
        activeChild()->parentWidget()->setGeometry(90 * number, 60 * number, 420, 300);
    }
    children()[1]->parentWidget()->showMinimized();
    {
        FileAnswers answers({charts + "Four.QCF"});
        choose("Saveallcharts1");
    }
    window.reset();

    start();
    window->resize(900, 700);
    EXPECT_TRUE(eventually([&] { return window->clientSize().width() == 900; }));
    FileAnswers answers({charts + "Four.QCF"});
    choose("OpenChart1");
    lookAt(*window, "FourCharts");
    window->GeneralSettings.PrintsLandscape = true; // as the last session left it
    confirmPrinting();
    choose("Print1");
    const Pdf page = printed(1);
    keepPicture(page.picture(1, 80), "FourPrintedCharts");
    EXPECT_GT(page.pageSize().width(), page.pageSize().height());
    const auto drawn = page.text(1);
    EXPECT_FALSE(drawn.contains("Cell2.002")); // minimised
    // From back to front, so that the front window is whole.
    EXPECT_LT(drawn.indexOf("Cell1.001"), drawn.indexOf("Cell3.003"));
    EXPECT_LT(drawn.indexOf("Cell3.003"), drawn.indexOf("Cell4.004"));
}

TEST_F(PrintingClient, PrintsAllThoughAWindowClosesBeforeItsFilesAreRead)
{
    start({putCell("Cell1.001")});
    FileAnswers answers({putCell("Cell2.002")});
    onceOpen("ChartTypeDlg", [](QWidget &dialog) {
        click(dialog, "ChartTypeRG0");
        click(dialog, "OKBtn");
    });
    click(*window, "New1");
    datamgmt::ChildWindow *second = activeChild();
    ASSERT_TRUE(second->isLoading());
    confirmPrinting();
    click(*window, "Print1");
    second->parentWidget()->close();
    EXPECT_EQ(printed(1).pageCount(), 1);
}

TEST_F(PrintingClient, BrowsesThroughAFolderAndPrintsAPageForEachFileOfABatch)
{
    QStringList cells;
    for (int number = 1; number <= 20; ++number)
        cells << putCell(QString("Cell%1.%1").arg(number, 3, 10, QChar(u'0')), 100 + number);
    start({cells.first()});
    onceOpen("BrowseForm", [&](QWidget &dialog) {
        lookAt(dialog);
        type(dialog, "MaskEdit", "cell*.*");
        type(dialog, "TemplateEdit", "Default.QCT");
        type(dialog, "CurrentFileEdit", cells[18]);
        click(dialog, "OKBtn");
    });
    choose("Browsefile1");
    EXPECT_THAT(activeChild()->fileNames(), ElementsAre(cells[18]));
    choose("Next1");
    EXPECT_THAT(activeChild()->fileNames(), ElementsAre(cells[19]));
    choose("Next1");
    choose("Prior1");
    ASSERT_EQ(children().size(), 1);
    EXPECT_THAT(activeChild()->fileNames(), ElementsAre(cells[18]));

    activeChild()->setUnsaved();
    const auto former = widgets::setFileChooser([&](const widgets::FileRequest &request) {
        return request.title.contains("template") ? QStringList(charts + "Default.QCT") : cells;
    });
    click(*window, "Bulkprint1");
    widgets::setFileChooser(former);
    EXPECT_TRUE(eventually([&] { return user.seen().contains("Bulk print done."); }));
    for (int job = 1; job <= cells.size(); ++job) {
        const Pdf page = printed(job);
        EXPECT_EQ(page.pageCount(), 1);
        EXPECT_THAT(page.text(1).toStdString(),
                    testing::HasSubstr("V of " + platform::fileNameOf(cells[job - 1]).toStdString()));
    }
    EXPECT_THAT(user.seen(),
                ElementsAre("No more files", "You have unsaved data. Proceed with bulk printing?",
                            "Bulk print done."));
}

} // namespace
