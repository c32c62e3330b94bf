/*
 * Prints grids through the preview and print dialogs to a PDF and checks the page breaks, the last
 * column printed and the choice of rows. gridOf() makes a grid of a given size;
 * PrintedGrid::print() fills in the heading, works the dialogs and reads the PDF back.
 */
#include "datamgmt/statistics/frame/gridreport.h"
#include "platform/files/files.h"
#include "printing/tests/support/printing.h"

using namespace datamgmt;
using namespace test;

namespace {

// Of nine kinds of value, the first of which is a time.
StatisticsGrid gridOf(int columns, int files)
{
    static constexpr ColumnKind kinds[] = {{"T", "Load Time", nullptr, true},
                                           {"C", "Capacity", nullptr, true}};
    const StatisticsSettings settings(kinds);
    QStringList titles;
    for (int column = 1; column < columns; ++column)
        titles << QString("Cycle %1").arg(999 + column);
    std::vector<FileRows> rows;
    for (int file = 1; file <= files; ++file) {
        std::vector<double> values(size_t(titles.size()), noValue);
        // Each resize keeps what is there and fills only the added part, so the values are three
        // runs as long as titles: noValue, 17370 + file and -12345.6789.
        values.resize(values.size() * 2, 17370 + file);
        values.resize(size_t(titles.size()) * 3, -12345.6789);
        rows.push_back({QString("LithiumCell_of_lot_%1.001").arg(file), values});
    }
    return {settings, titles, rows, [](double value, int line) {
                return line == 1 ? QString("12d 01:30:%1").arg(int(value) % 60, 2, 10, QChar(u'0'))
                                 : gridNumber(value);
            }};
}

class PrintedGrid : public testing::Test
{
protected:
    Pdf print(GridReport report)
    {
        // A file left by an earlier print could otherwise pass for the result of this one.
        must(platform::removeFile(outputPath));
        printToFile();
        report.title = "KVEL Cycle Statistics";
        report.name = "C:\\Tests\\Lot7";
        for (const char *caption : {"Name:", "Channel(s):", "Tester:", "Procedure:", "Description:"})
            report.header.push_back({caption, "Text of it"});
        // The print dialog opens from the preview, so its handler is set up there, before btnPrint
        // is clicked. Escape then closes the preview.
        onceOpen("PreviewForm", [](QWidget &preview) {
            onceOpen("PrintDialog", [](QWidget &dialog) { static_cast<QDialog &>(dialog).accept(); });
            click(preview, "btnPrint");
            press(preview, Qt::Key_Escape);
        });
        printGrid(report, nullptr);
        EXPECT_EQ(person.seen(), QStringList());
        return Pdf(outputPath);
    }

    Operator person;
};

TEST_F(PrintedGrid, HasAllRowsAndTheFirstFortyOneColumns)
{
    struct Case {
        int columns, pages;
        const char *lastColumn;
    };
    // Column 0 holds the legends, so column n is Cycle 999 + n. A page takes 21 columns and the
    // rows need two pages, so column 22 starts a second pair. Of 50 columns the last one printed
    // is 999 + 41 = 1040.
    for (const Case &c : {Case{21, 2, "1019"}, Case{22, 4, "1020"}, Case{50, 4, "1040"}}) {
        const auto grid = std::make_shared<StatisticsGrid>(gridOf(c.columns, 20));
        const Pdf pdf = print({.grid = grid, .firstRow = 1, .lastRow = grid->rowCount() - 1});
        ASSERT_EQ(pdf.pageCount(), c.pages);
        const QRectF last = pdf.placeOf(c.lastColumn, c.pages - 1);
        EXPECT_LT(last.right(), 10.5);
        EXPECT_FALSE(pdf.text(c.pages - 1).contains("1041"));
        for (int page = 1; page <= pdf.pageCount(); ++page)
            keepPicture(pdf.picture(page, 110), QString("Grid%1Page%2").arg(c.columns).arg(page));
    }
}

TEST_F(PrintedGrid, HasOnlyTheChosenRows)
{
    const auto grid = std::make_shared<StatisticsGrid>(gridOf(4, 20));
    // Below the titles a file takes three rows, its name and two kinds, so rows 4 to 6 belong to
    // the second file.
    const Pdf pdf = print({.grid = grid, .firstRow = 4, .lastRow = 6});
    EXPECT_EQ(pdf.text(1).count("LithiumCell_of_lot_"), 1);
    EXPECT_TRUE(pdf.text(1).contains("LithiumCell_of_lot_2.001"));
}

} // namespace
