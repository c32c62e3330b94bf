#include "platform/files/files.h"
#include "printing/layout/pagenumber.h"
#include "printing/tests/support/printing.h"

using namespace printing;
using namespace test;
using platform::Button;

TEST_F(Printing, ConvertsAndDescribesItsPaper)
{
    EXPECT_DOUBLE_EQ(report.ConvertMeasure(1, mtInches, mtMM, 1), 25.4);
    EXPECT_EQ(report.ConvertMeasure(10, mtMM, mtPixels, 0), 38);
    EXPECT_EQ(report.ConvertMeasure(7, mtInches, mtMM, 2), 7);
    EXPECT_EQ(report.InchesToPixelsHorizontal(1.0 / 64), 2); // 1.5 pixels
    EXPECT_EQ(report.InchesToPixelsHorizontal(3.0 / 64), 4); // 4.5

    report.SetOrientation(poLandscape);
    EXPECT_EQ(report.GetPaperSizeArea(), "(11.0 X 8.5)");
    report.SetMeasure(mtMM);
    EXPECT_EQ(report.GetPaperSizeArea(), "(279 X 215)");

    PrinterSettings settings{.paperCode = 28};
    must(Printer().setSettings(settings));
    report.GetPrinterSpecs();
    EXPECT_EQ(report.PaperSize(), PAPER_ENV_C5);
    EXPECT_EQ(report.Orientation(), poPortrait);

    // Every paper reaches the printer in about the size of the preview.
    for (int index = PAPER_LETTER; index <= PAPER_LETTER_LANDSCAPE; ++index) {
        const QSizeF listed = paperInches(PaperSizes(index));
        settings.setPaper(PaperSizes(index));
        const QSizeF error = settings.pageSize().size(QPageSize::Inch) - listed;
        EXPECT_TRUE(listed.isEmpty() || std::hypot(error.width(), error.height()) < 1.7) << index;
    }
}

TEST_F(Printing, PrintsATableOfBoxedCells)
{
    layOutTable(report, 100, 13);
    const Pdf pdf = printed();
    keepPicture(pdf.picture(1, 110), "table");
    ASSERT_EQ(pdf.pageCount(), 2);
    EXPECT_EQ(pdf.pageSize(), QSizeF(8.5, 11));
    EXPECT_THAT(pdf.placeOf("R1C7").center().x(), Near(4.25));
    EXPECT_THAT(pdf.placeOf("R1C7").top(), Near(1));
    EXPECT_THAT(pdf.placeOf("R100C13", 2).center().x(), Near(8 - 7.5 / 26));
    EXPECT_THAT(pdf.placeOf("Filename:", 2).left(), Near(0.5));
    EXPECT_TRUE(pdf.text(2).endsWith("Page 2"));
}

TEST_F(Printing, CountsATabOnceAndKnowsTheTotalOnEveryPage)
{
    layOutTabbedReport(report);
    const Pdf pdf = printed();
    keepPicture(pdf.picture(2, 110), "tabs");
    ASSERT_EQ(pdf.pageCount(), 3);
    for (int page = 1; page <= 3; ++page) {
        EXPECT_THAT(pdf.placeOf("MACHINE", page).left(), Near(0.6));
        EXPECT_THAT(pdf.placeOf(QString("Lab%1").arg(page), page).left(), Near(2));
        EXPECT_THAT(pdf.text(page).toStdString(),
                    testing::HasSubstr("Page " + std::to_string(page) + " of 3"));
    }
    EXPECT_THAT((pdf.placeOf("Page") | pdf.placeOf("3")).center().x(), Near(4.125));
    EXPECT_EQ(pageNumberText("%D: 100%%", 7, {}), "7: 100%");
    EXPECT_FALSE(pageNumberText("%d/%d", 7, {}));
}

TEST_F(Printing, TakesAPaperChosenBeforeTheFirstOutputOnly)
{
    const PrinterSettings own = must(Printer().settings());
    report.SetPaperSize(PAPER_A4);
    report.Start();
    report.SetPageMargins(0, 0, 0, 0);
    report.SetPaperSize(PAPER_LETTER);
    report.SetOrientation(poLandscape);
    EXPECT_EQ(report.GetPageSize(), QSizeF(11, 8.5));
    EXPECT_EQ(report.GetLinesInDetailArea(), report.GetLinesPerPage());
    report.WriteLineRight(1, "Right");
    report.SetPaperSize(PAPER_A5);

    const Pdf pdf = printed();
    EXPECT_EQ(pdf.pageSize(), QSizeF(11, 8.5));
    EXPECT_THAT(pdf.placeOf("Right").right(), Near(11 - 4.0 / 96));
    EXPECT_EQ(must(Printer().settings()), own);
}

TEST_F(Printing, AlignsBetweenMarginsAndInColumns)
{
    report.ClipColumns = true;
    report.Start();
    report.SetPageMargins(1, 1, 1, 1);
    report.CreateColumn(1, 2, 1);
    report.SetTab(0.5);
    report.WriteLineCenter(0, "Centre");
    report.WriteLineDecimal(4, 0.5, "1234.75");
    report.WriteLineRightToX(4, 1, "Ends");
    report.WriteLineColumn(1, 1.5, "Left" + QString(40, 'x'));
    report.WriteLineColumnRight(1, 2, "Right");
    report.WriteLineColumnAlign(1, 2.5, "1.2345", AlignDecimal, 0);
    report.SetTab(0);
    report.WriteLine(9, 3, "Beyond");
    report.GetFont().Size = 24;
    report.WriteLine(atLeftMargin, onNextLine, "Big ");
    report.WriteLine(afterLastText, onThisLine, "next");
    const double big = report.GetTextWidthInches("Big ");
    report.GetFont().Size = 8;
    const double decimals = report.GetTextWidthInches(".75");
    const QString clipped = report.ClipText(1, "Left" + QString(40, 'x'));

    const Pdf pdf = printed();
    EXPECT_THAT(pdf.placeOf("Centre").center().x(), Near(4.25));
    EXPECT_THAT(pdf.placeOf("Centre").top(), Near(1));
    EXPECT_THAT(pdf.placeOf("1234.75").right(), Near(5 + decimals));
    EXPECT_THAT(pdf.placeOf("Ends").right(), Near(5));
    EXPECT_THAT(pdf.placeOf(clipped).left(), Near(3 + 4.0 / 96));
    EXPECT_NEAR(pdf.placeOf(clipped).width(), 0.97, 0.04);
    EXPECT_THAT(pdf.placeOf("Right").right(), Near(4 - 4.0 / 96));
    EXPECT_THAT(pdf.placeOf("1.2345").right(), Near(4));
    EXPECT_THAT(pdf.placeOf("Beyond").left(), Near(7.5));
    EXPECT_THAT(pdf.placeOf("next").left(), Near(1 + big));
    EXPECT_GT(pdf.placeOf("Big").height(), 0.3);
}

TEST_F(Printing, WrapsAtBlanksBreaksAndInsideLongWords)
{
    report.Start();
    report.SetMeasure(mtPixels);
    const auto wrap = [&](const QString &text, const QString &room) {
        QStringList lines;
        report.WrapText(text, lines, 0, report.GetTextWidth(room) + 8);
        return lines.join('|');
    };
    EXPECT_EQ(wrap("one two three", "one two t"), "one two|three");
    EXPECT_EQ(wrap("0123456789", "0000"), "0123|4567|89");
    EXPECT_EQ(wrap("a\tb\r\n\r\nc\r\n", "00000000"), "a  b||c");
    EXPECT_EQ(wrap("123", ""), "1|2|3");
}

TEST_F(Printing, FlowsThroughColumnsAndPages)
{
    report.Start();
    const double line = report.GetLineHeight();
    report.SetDetailTopBottom(1, 1 + 4 * line);
    report.CreateColumn(1, 1, 2);
    report.CreateColumn(2, 4, 2);
    report.SetTopOfPage();
    report.SnakeColumnsOn({1, 2}, 1);
    report.WriteSnakeColumn(onThisLine, "a\nb\nc\nd\ne\nf\ng");
    report.SnakeColumnsOff();
    EXPECT_FALSE(report.WriteLineColumnArrayTest(onNextLine, {1}, {AlignLeft}, {"1\n2\n3\n4"}, false, true));
    EXPECT_EQ(
        report.WriteLineColumnArray(onNextLine, {1, 2}, {AlignLeft, AlignRight}, {"x", "y\nz"}, true, true),
        2);
    EXPECT_THAT(report.GetYPosition(), Near(1));
    report.WriteLineWrap(1, 3, onNextLine, "k\nl\nm\nn", false, true);

    const Pdf pdf = printed();
    EXPECT_EQ(pdf.text(1), "a b c d e f");
    EXPECT_THAT(pdf.placeOf("d").left(), Near(4.04));
    EXPECT_THAT(pdf.placeOf("d").top(), Near(1));
    EXPECT_EQ(pdf.text(2), "g x y z");
    EXPECT_THAT(pdf.placeOf("z", 2).top(), Near(1 + 2 * line));
    EXPECT_EQ(pdf.text(3), "k l m n");
}

TEST_F(Printing, PagesByItselfAndTellsItsProgram)
{
    QString events;
    const auto note = [&](const char *name) { return [&, name] { events += name; }; };
    report.OnFirstPage = note("first ");
    report.OnNewPage = note("ended ");
    report.AfterNewPage = note("begun ");
    report.OnLastPage = note("last ");
    report.BeforePrint = note("before ");
    report.OnPrintPage = [&](Canvas &, int page) { events += QString("%1 ").arg(page); };
    report.AfterPrint = note("after ");
    report.PrintDone = note("done");
    report.DetailAreaPrintingOnly = true;
    report.SetAutoPaging(true);
    report.SetMeasure(mtMM);
    report.Start();
    report.SetDetailTopBottom(25.4, 25.4 + 1.5 * report.GetLineHeight());
    report.SetFooterInfo(1, 254, "foot", AlignRight, {});
    for (const char *text : {"a", "b", "c"})
        report.WriteLine(0, onNextLine, text);

    const Pdf pdf = printed();
    EXPECT_EQ(events, "first ended begun ended last before 1 2 after done");
    EXPECT_EQ(pdf.text(1), "a b foot");
    EXPECT_THAT(pdf.placeOf("c", 2).top(), Near(1));
    EXPECT_EQ(report.Measurement(), mtMM);
}

TEST_F(Printing, StacksHoldTenAndStartEmptyInEveryJob)
{
    for (int job = 0; job < 11; ++job) { // reports save their font and never restore it
        report.Start();
        report.SaveCurrentFont();
    }
    report.SetFontSize(20);
    report.RestoreCurrentFont();
    EXPECT_EQ(report.GetFontSize(), 8);

    for (int line = 1; line <= 11; ++line) {
        report.SetYPosition(line);
        report.SaveCurrentY();
    }
    report.SetYPosition(0);
    report.RestoreCurrentY();
    EXPECT_EQ(report.GetYPosition(), 0);
    report.RestoreCurrentY();
    EXPECT_EQ(report.GetYPosition(), 10);
}

TEST_F(Printing, PrintsDirectlyWithoutATotal)
{
    report.PrintDirect = true;
    layOutTabbedReport(report);
    EXPECT_EQ(report.GetPixelsPerInch(), QSize(600, 600));
    EXPECT_EQ(report.CurrentPageNumber(), 3);
    const Pdf pdf = printed();
    ASSERT_EQ(pdf.pageCount(), 3);
    EXPECT_THAT(pdf.placeOf("Lab3", 3).left(), Near(1.75));
    EXPECT_THAT((pdf.placeOf("Page", 3) | pdf.placeOf("3", 3)).center().x(), Near(4.125));
    EXPECT_TRUE(pdf.text(3).endsWith("Page 3"));
}

TEST_F(Printing, ACancelledJobPrintsNothingAndACancelledPrintNoMore)
{
    report.PromptOnCancel = true;
    layOutTabbedReport(report);
    person.willAnswer(Button::No);
    report.Abort();
    EXPECT_TRUE(report.PrintingStatus());
    report.Abort();
    EXPECT_EQ(person.seen(), QStringList(2, "Abort printing?"));
    EXPECT_FALSE(platform::fileExists(outputPath));

    report.OnPrintPage = [&](Canvas &, int page) {
        if (page == 2)
            QTimer::singleShot(0, [&] { report.Abort(); });
    };
    layOutTabbedReport(report);
    report.Quit();
    EXPECT_EQ(Pdf(outputPath).pageCount(), 2);
}

TEST_F(Printing, SaysWhatGoesWrong)
{
    Printer().offerFile(false);
    EXPECT_FALSE(report.Start());
    Printer().offerFile(true);

    const FileAnswers files({"C:\\Missing\\out.pdf"});
    Printer().setOutputFile({});
    report.Title = "Cell 7: 4.2 V";
    report.OnNewPage = [] { throw std::runtime_error("handler"); };
    ASSERT_TRUE(report.Start());
    report.CreateColumn(51, 0, 1);
    report.WriteLineColumnArray(0, {1}, {}, {"text"}, false, false);
    report.Pages()->Add(commEllipse, {});
    report.Quit();
    EXPECT_EQ(files.requests.at(0).start, "C:\\Cell 7 4.2 V.pdf");
    ASSERT_EQ(person.seen().size(), 6);
    EXPECT_EQ(person.seen().first(5),
              QStringList({"There are no printers installed.", "Column value must be between 1 and 50.",
                           "TMWPrintObject Error: array sizes different.", "Error in completing last page.",
                           "Error in Ellipse command."}));
    EXPECT_TRUE(person.seen().last().startsWith("Error: "));
}
