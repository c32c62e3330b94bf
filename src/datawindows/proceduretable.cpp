#include "datawindows/proceduretable.h"

#include "formats/datafile/headerdata.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "printing/printer/printer.h"

namespace datawindows {

using namespace formats;
using enum ProcedureTable::Column;

namespace {

QString shownType(const QString &type)
{
    return type == u"User Def" ? "Function" : type;
}

void addStep(std::vector<ProcedureTable::Row> &rows, int number, const StepParamStr &step)
{
    const size_t first = rows.size();
    const auto put = [&](size_t line, int column, std::initializer_list<QString> texts) {
        rows.resize(std::max(rows.size(), first + line + 1));
        for (QString text : texts) // the board's version pads with zeros
            rows[first + line][column++] = text.replace(QChar(0), u' ');
    };
    const auto isSet = [](const QString &text) { return !platform::trim(text).isEmpty(); };
    const std::array options{step.Range, step.Option1, step.Option2, step.Option3, step.Option4};

    put(0, Step, {QString::number(number), step.SType, step.Mode, step.Value});
    put(0, Options, {platform::fieldText(options), platform::trim(step.Listing)});
    for (size_t n = 0; n < step.Limit.size() && isSet(step.Limit[n].Mode); ++n)
        put(n, Limit, {step.Limit[n].Mode, step.Limit[n].Value});
    for (size_t n = 0; n < step.Ends.size() && isSet(step.Ends[n].SType); ++n)
        put(n, EndType,
            {shownType(step.Ends[n].SType), step.Ends[n].Oper, step.Ends[n].Value, step.Ends[n].Step});
    for (size_t n = 0; n < step.Report.size() && isSet(step.Report[n].SType); ++n)
        put(n, ReportType, {shownType(step.Report[n].SType), step.Report[n].Value});
    rows.emplace_back();
}

// In printer pixels.
struct Page {
    // A PDF file has no border of its own, and gets that of a usual printer.
    int border = std::max(0, printing::printerResolution / 4 - printing::Printer().paper().gutters.left());
    int height = printing::Printer().PageHeight() - 2 * border;
    int width = printing::Printer().PageWidth() - 2 * border;
    int headerLine = qRound(height / 42.0), row = qRound(height * 17 / 1565.0);
    int left = border + qRound(width / 240.0);
    double column = qRound(width * 11 / 12.0) / 13.0;
};

void printRow(const Page &page, int line, const ProcedureTable::Row &row)
{
    constexpr double endValueWidth = 1.3;
    for (int column = 0, x = page.left; column < ColumnCount; ++column) {
        printing::Printer().Canvas().TextOut({x, page.border + line * page.row}, row[column]);
        x += qRound(page.column
                    * (column == EndValue ? endValueWidth : ProcedureTable::headings[column].width));
    }
}

void printPages(const ProcedureTable &table)
{
    constexpr int points = 6, headingLine = 7, topLine = 3, roomForStep = 16;
    const Page page;
    printing::Canvas &canvas = printing::Printer().Canvas();
    canvas.Brush.Style = printing::bsClear;
    canvas.Font = {.Size = points, .Style = printing::fsBold};
    const QString name = table.procName.endsWith(u".000") ? table.procName : table.procName + ".000";
    canvas.TextOut({page.left, page.border + page.headerLine},
                   name + " from " + table.dataFileName
                       + ". Date of printing: " + platform::dateTimeText(platform::now()));
    ProcedureTable::Row headings;
    std::ranges::transform(ProcedureTable::headings, headings.begin(), &ProcedureTable::Heading::text);
    printRow(page, headingLine, headings);
    canvas.Font.Style = 0;
    canvas.TextOut({page.left, page.border + 2 * page.headerLine}, "Test description: " + table.procDesc);

    int line = headingLine;
    bool pageIsFull = false;
    for (const ProcedureTable::Row &row :
         std::span(table.rows).first(std::max<size_t>(table.rows.size(), 1) - 1)) {
        if (++line; pageIsFull) {
            printing::Printer().NewPage();
            line = topLine;
        }
        printRow(page, line, row);
        pageIsFull = (line + (row[Step].isEmpty() ? 2 : roomForStep)) * page.row > page.height;
    }
}

} // namespace

ProcedureTable FillProcGrid(TReadDataFile &reader, ProcType type)
{
    THeaderData header;
    reader.GetHeaderData(header);
    const bool regular = type == ProcType::Regular;
    ProcedureTable table{header.TestName, header.ProcName,
                         regular ? header.ProcDesc : "Controller board version of the test procedure."};
    StepParamStr step; // one that the reader lacks repeats the one before
    for (int number = 1; number <= header.TestStepNum; ++number) {
        if (regular)
            reader.GetTestStepStr(number, step);
        else
            reader.GetFWTestStepStr(number, step);
        addStep(table.rows, number, step);
    }
    return table;
}

Result<void> printProcedure(const ProcedureTable &table)
{
    printing::Printer().Title = "KVEL test procedure from " + table.dataFileName;
    return printing::Printer().BeginDoc().and_then([&](bool begun) -> Result<void> {
        if (!begun)
            return {};
        printPages(table);
        return printing::Printer().EndDoc();
    });
}

} // namespace datawindows
