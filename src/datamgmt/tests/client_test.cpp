#include "datamgmt/frame/backgroundwork.h"
#include "datamgmt/tests/clientfixture.h"
#include "printing/tests/support/printing.h"
#include "sample/laboratory.h"

using namespace test;
using testing::ElementsAre;

namespace {

TEST_F(Client, ShowsTheFileThatTheTesterNames)
{
    const QString inBlockFolder = "B001\\Cell7.012";
    putCell(inBlockFolder);
    start({inBlockFolder, "Default.QCT"});
    ASSERT_EQ(children().size(), 1);
    EXPECT_THAT(children().first()->fileNames(), ElementsAre(active + inBlockFolder));
    EXPECT_THAT(user.seen(), ElementsAre());
    lookAt(*window, "TimeChart");
}

TEST_F(Client, ShowsVoltageCurrentAndCyclesInTheSampleLaboratory)
{
    must(platform::removeFile(charts + "Default.QCT"));
    must(sample::layOut({}));
    start({putCell("Cell7.012"), "Default.QCT"});
    ASSERT_EQ(children().size(), 2);
    EXPECT_EQ(activeChild()->kind, "Time Chart");
    EXPECT_THAT(user.seen(), ElementsAre());
    lookAt(*window, "SampleCharts");
}

TEST_F(Client, SavesAllWindowsInOneFileAndOpensThemAgain)
{
    const QStringList cells{putCell("Cell7.012"), putCell("Cell8.013", 200, 3.2), putCell("Cell9.014", 100)};
    start();
    FileAnswers answers(cells + QStringList(2, charts + "All.QCF"));
    for (int times = 0; times < cells.size(); ++times) {
        onceOpen("ChartTypeDlg", [](QWidget &dialog) {
            click(dialog, "ChartTypeRG0");
            click(dialog, "OKBtn");
        });
        choose("New1");
    }
    children()[1]->parentWidget()->showMinimized();
    children()[0]->parentWidget()->setGeometry(100, 80, 500, 400);
    window->findChild<QMdiArea *>()->setActiveSubWindow(
        qobject_cast<QMdiSubWindow *>(children()[0]->parentWidget()));
    choose("Saveallcharts1");
    EXPECT_FALSE(window->UnSavedData);
    window.reset();

    start();
    choose("OpenChart1");
    ASSERT_EQ(children().size(), 3);
    EXPECT_EQ(activeChild()->windowTitle(), "Time Chart:    All.QCF");
    EXPECT_EQ(activeChild()->fileNames(), cells.mid(0, 1));
    EXPECT_EQ(activeChild()->place(), QRect(100, 80, 500, 400));
    EXPECT_EQ(std::ranges::count_if(children(), &datamgmt::ChildWindow::isMinimised), 1);
    lookAt(*window, "ThreeCharts");
    onceOpen("PrintPreviewForm", [](QWidget &preview) {
        lookAt(preview);
        click(preview, "CloseBtn");
    });
    choose("PrintAllPreview1");
}

TEST_F(Client, DoesNotWaitForADriveThatDoesNotAnswer)
{
    std::promise<void> answer;
    const std::shared_future<void> answered = answer.get_future();
    const auto waiting = [=](const auto &) {
        answered.wait();
        return 1;
    };
    std::optional<int> loaded;
    const auto take = [&](int outcome) { loaded = outcome; };
    datamgmt::BackgroundWork<int> loads;
    loads.start(waiting, take);
    loads.start([](const auto &) { return 2; }, take);
    std::make_unique<datamgmt::BackgroundWork<int>>()->start(waiting, take); // its window is closed at once
    answer.set_value();
    EXPECT_TRUE(eventually([&] { return loaded.has_value(); }));
    EXPECT_EQ(loaded, 2);
}

TEST_F(Client, CascadesItsChartsAtAReadableSize)
{
    start({putCell("Cell7.012"), "Default.QCT"});
    const QWidget *chart = children().first()->parentWidget();
    const QSize opened = chart->size();
    children().first()->parentWidget()->resize(200, 150);
    Q_EMIT window->findChild<QMenu *>("Window1")->aboutToShow();
    choose("WindowCascade1");
    EXPECT_EQ(chart->size(), opened);
}

TEST_F(Client, NamesTheFileOfEachPageOfABatchAfterItsTest)
{
    start();
    printing::Printer().offerFile(true);
    const QStringList cells{putCell("Cell1.001"), putCell("Cell2.002")};
    QStringList proposals;
    const auto former = widgets::setFileChooser([&](const widgets::FileRequest &request) {
        if (request.title != "Save Print Output As")
            return request.title.contains("template") ? QStringList(charts + "Default.QCT") : cells;
        proposals << request.start;
        return QStringList(outputPath);
    });
    click(*window, "Bulkprint1");
    EXPECT_TRUE(eventually([&] { return user.seen().contains("Bulk print done."); }));
    widgets::setFileChooser(former);
    EXPECT_THAT(proposals, ElementsAre("C:\\Cell1.001.pdf", "C:\\Cell2.002.pdf"));
}

TEST_F(Client, PrintsOneChartAndAllOfThem)
{
    putCell("Cell7.012");
    start({"Cell7.012", "Default.QCT"});
    for (const char *item : {"Print2", "Print1"}) {
        onceOpen("PrintDialog", [](QWidget &dialog) { static_cast<QDialog &>(dialog).accept(); });
        must(platform::removeFile(outputPath));
        printToFile();
        choose(item);
        const Pdf printed(outputPath);
        keepPicture(printed.picture(1, 60), QString("Printed") + item);
        EXPECT_TRUE(printed.text(1).contains("V of Cell7.012")) << printed.text(1).toStdString();
    }
}

} // namespace
