#include "datawindows/procform.h"
#include "formats/tests/ng/ngfile.h"
#include "platform/files/files.h"
#include "printing/tests/support/printing.h"
#include "testing/windows/lists.h"
#include "viewer/tests/gridtexts.h"
#include "viewer/tests/windows/viewerfixture.h"
#include "viewer/windows/printing/recordreport.h"

#include <numeric>

using namespace test;
using testing::ElementsAre;

namespace {

void answerRange(const QString &range)
{
    onceOpen("PrintRangeForm", [range](QWidget &form) {
        type(form, "PrintRangeEdit", range);
        lookAt(form);
        click(form, "OkBtn");
    });
}

TEST_F(Viewer, SavesARangeOfATestThatWasArchivedMeanwhile)
{
    startWithCycles(30);
    must(platform::removeFile(active));
    putFile(system + "\\Archive\\Cell7.012", cycle(file, 31, 40).bytes);
    FileAnswers answers({"C:\\Trevik\\a.txt", "D:\\none\\a.txt", "D:\\a.txt"});
    choose("SaveAs1");
    for (int attempt = 0; attempt < 2; ++attempt) {
        answerRange("29-35");
        choose("SaveAs1");
    }
    EXPECT_TRUE(answers.requests[0].start.endsWith("/Cell7.012.txt"));
    ASSERT_THAT(user.seen(), ElementsAre("Text files cannot be saved in the Trevik directories!", testing::_,
                                         "File saved. It holds only the records 29-35."));
    EXPECT_TRUE(user.seen()[1].startsWith("An error occured saving the file"));
    const QStringList lines = must(platform::readLines("D:\\a.txt"));
    EXPECT_EQ(std::tuple(lines.size(), lines.last().section(u'\t', 0, 0), rows()),
              std::tuple(8 + 7, "35", 40));
}

TEST_F(Viewer, SavesNoOtherRecordsThanThoseThatWereMeant)
{
    startWithCycles(5);
    FileAnswers answers({"D:\\a.txt"});
    onceOpen("PrintRangeForm", [](QWidget &form) {
        type(form, "PrintRangeEdit", "1,000-1,200");
        click(form, "OkBtn");
        EXPECT_TRUE(form.isVisible());
        type(form, "PrintRangeEdit", "2-3");
        click(form, "OkBtn");
    });
    choose("SaveAs1");
    EXPECT_THAT(user.seen(), ElementsAre(testing::_, "File saved. It holds only the records 2-3."));
}

TEST_F(Viewer, TellsThatAFilterLeftRecordsOutOfTheSavedFile)
{
    startWithCycles(30);
    onceOpen("FilterForm", [](QWidget &form) {
        pick(form, "FilterFieldCombo1", "Record Number");
        pick(form, "FilterOpCombo1", ">=");
        type(form, "FilterValueEdit1", "11");
        click(form, "OKBtn");
    });
    choose("mnuFilter");
    FileAnswers answers({"D:\\a.txt"});
    choose("SaveAs1");
    EXPECT_THAT(user.seen(), ElementsAre("File saved. It holds only the records that pass the filter."));
}

TEST_F(Viewer, PrintsTheUsualColumnsOnOneBand)
{
    printToFile();
    startWithCycles();
    answerRange("1-60");
    choose("Print1");
    const Pdf pdf(outputPath);
    keepPicture(pdf.picture(1, 100), "records");
    EXPECT_EQ(pdf.pageCount(), 2);
    EXPECT_TRUE(pdf.text(2).contains("Page 2") && pdf.text(2).contains(cell(59, 12)))
        << pdf.text(2).toStdString();
    EXPECT_EQ(user.seen(), QStringList());
}

TEST_F(Viewer, RecordsStayInLandscapeWhenOnlyAPrinterIsChosen)
{
    printToFile();
    startWithCycles(5);
    onceOpen("PrinterSetupDialog", [](QWidget &dialog) { static_cast<QDialog &>(dialog).accept(); });
    choose("SetupPrinter1");
    printToFile();
    answerRange("All");
    choose("Print1");
    EXPECT_EQ(Pdf(outputPath).pageCount(), 1) << "upright, the columns take two bands";
    printing::Printer().SetOrientation(printing::poPortrait);
}

TEST_F(Viewer, PrintsEveryColumnAndClipsNoNumber)
{
    printToFile();
    viewer::Entries all(viewer::entry::Count);
    std::iota(all.begin(), all.end(), 0);
    viewer::LoadRequest request = showing(putFile("C:\\T.001", NgFile().points(1234567, 1234568)), all);
    for (viewer::TOptionalDataSettings &column : request.columns.catalogue) {
        column.Width = 1;
        column.Heading = column.Data >= viewer::entry::FirstFlag ? "" : column.Heading;
    }
    request.columns.catalogue.back().Heading = "Last";
    viewer::PrintData({freshGrid(request), viewer::RecordRange(), "T.001"}, nullptr);
    const Pdf pdf(outputPath);
    keepPicture(pdf.picture(1, 100), "narrowColumns");
    EXPECT_TRUE(pdf.text(1).contains("1,234,568") && pdf.text(1).contains("142d 21:21:20.00"))
        << pdf.text(1).toStdString();
    EXPECT_TRUE(pdf.text(pdf.pageCount()).contains("Last"));
}

TEST_F(Viewer, PrintsAProcedureOfSeveralPages)
{
    printToFile();
    const QByteArray ends = xmlEnd("StepTime", " = ", "10:00:00", tag("Step", "002"))
                            + xmlEnd("User Def", "&gt;= ", "VOLTAGE&gt;4.2");
    const QByteArray step = xmlStep(" Charge ", "Current ", "0.5C",
                                    tag("Limits", tag("Voltage", "4.2")) + tag("Ends", ends)
                                        + tag("Range", "4") + tag("StepNote", "Charge until full"));
    formats::TReadDataFile reader(putFile("C:\\T.001", NgFile({.steps = step.repeated(40)})));
    datawindows::TProcForm form(reader, 3, "C:\\");
    lookAt(form);
    click(form, "PrintBtn");
    const Pdf pdf(outputPath);
    keepPicture(pdf.picture(1, 100), "procedure");
    EXPECT_EQ(pdf.pageCount(), 2);
    EXPECT_TRUE(pdf.text(1).startsWith("Cycling.000 from T.") && pdf.text(2).contains("40 Charge"))
        << pdf.text(2).toStdString();
    EXPECT_EQ(pdf.text(1).count("Function") + pdf.text(2).count("Function"), 40);
}

} // namespace
