#include "datamgmt/reports/batteries/batteryreports.h"
#include "datamgmt/reports/catalogue/customreports.h"
#include "datamgmt/reports/core/reportfile.h"
#include "datamgmt/reports/dialog/customreportdlg.h"
#include "datamgmt/reports/endvoltages/endvoltagesreport.h"
#include "datamgmt/reports/singlecell/singlecellreport.h"
#include "datamgmt/reports/tests/reportsclient.h"

#include <QListWidget>

using namespace datamgmt;
using namespace test;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class CustomReport : public ReportsClient
{
protected:
    CustomReport()
    {
        start();
        printToFile();
    }

    static ReportKind recordCounts()
    {
        using Counts = std::vector<std::optional<int>>;
        return kindOf<Counts>(
            {.name = "Record counts",
             .mostFiles = 3,
             .load =
                 [](ReportReading &reading) {
                     return reading.readEach<int>([](const QString &path, const GoOn &goOn) -> Result<int> {
                         const auto file = ReportFile::open(path, goOn);
                         if (!file)
                             return failure(file.error());
                         int records = 0;
                         must((*file)->forEachPoint([&](const auto &) { ++records; }));
                         return records;
                     });
                 },
             .write = [](const Counts &counts, printing::TMWPrintObject &Prn) -> Result<void> {
                 for (size_t i = 0; i < counts.size(); ++i)
                     Prn.WriteLine(1, 1.0 + double(i), QString::number(counts[i].value_or(-1)));
                 if (counts.size() == 1)
                     return failure("One cell is no lot.");
                 return {};
             }});
    }

    // Whether "Print" could be pressed.
    bool printSelection(const QStringList &files)
    {
        window->SelectFiles = files;
        TCustomReportDlg dialog(*window, {recordCounts()}, &*window);
        dialog.show();
        child<QComboBox>(dialog, "ReportComboBox").setCurrentIndex(0);
        click(dialog, "Button2");
        click(dialog, "PreviewCheckBox");
        if (!child(dialog, "PrintBtn").isEnabled())
            return false;
        click(dialog, "PrintBtn");
        onceOpen("PrintDialog", [](QWidget &options) { static_cast<QDialog &>(options).accept(); });
        dialog.print();
        return true;
    }
};

TEST_F(CustomReport, PrintsTheSelectionOfAnotherWindow)
{
    const QString cell = putDischarge("Lot7.001"), longer = putDischarge("Lot7.002", {.minutes = 20});
    EXPECT_FALSE(printSelection({}));
    EXPECT_FALSE(printSelection({cell, cell, cell, longer}));
    EXPECT_FALSE(printSelection({putFile(active + "Lot7.REPORT", "no data")}));
    EXPECT_THAT(user.seen(), ElementsAre("Maximum file count of 3 exceeded.  Please select fewer files."));
    EXPECT_TRUE(printSelection({cell, active + "Gone.001", longer}));
    EXPECT_EQ(Pdf(outputPath).text(1), "13 -1 23");
    EXPECT_THAT(user.seen().last().toStdString(), HasSubstr("Gone.001"));
}

TEST_F(CustomReport, HasRoomForItsRowsInALargeFont)
{
    const QFont usual = QApplication::font();
    const auto restore = qScopeGuard([&] { QApplication::setFont(usual); });
    QApplication::setFont(QFont(usual.family(), 14));
    TCustomReportDlg dialog(*window, reportKinds(), &*window);
    dialog.show();
    child<QComboBox>(dialog, "ReportComboBox").setCurrentIndex(0);
    EXPECT_EQ(stumblesIn(dialog), QStringList());
}

TEST_F(CustomReport, PrintsNothingWhenItBreaksOff)
{
    const QString cell = putDischarge("Lot7.001");
    EXPECT_TRUE(printSelection({cell}));
    EXPECT_THAT(user.seen(), ElementsAre("One cell is no lot."));
    EXPECT_FALSE(platform::fileExists(outputPath));
    EXPECT_TRUE(printSelection({cell, cell}));
    EXPECT_EQ(Pdf(outputPath).text(1), "13 13");
}

TEST_F(CustomReport, ShowsTheChosenFileWhereTheReportShowsNothingElse)
{
    const QString cell = putDischarge("Lot7.001");
    for (const ReportKind &kind : {labelReport(), singleCellReport(), endVoltagesReport()}) {
        const std::unique_ptr<ReportPart> part(kind.makePart(*window));
        part->takeFiles({cell});
        const auto *list = part->findChild<QListWidget *>("FileList");
        EXPECT_TRUE(list && list->count() == 1) << kind.name.toStdString();
    }
}

TEST_F(CustomReport, TakesAllFilesOfABaseName)
{
    putDischarge("Lot7.002");
    putDischarge("Lot7.001");
    putFile(active + "Lot7.Report", "no data");
    EXPECT_EQ(dataFilesOf({active + "Lot7"}), QStringList({active + "Lot7.001", active + "Lot7.002"}));
    EXPECT_EQ(dataFilesOf({active + "Lot7.001"}), QStringList(active + "Lot7.001"));
    EXPECT_EQ(dataFilesOf({active + "Gone.001"}), QStringList(active + "Gone.001"));
}

} // namespace
