/*
 * Writes a table as tabbed text, CSV, XML, HTML or JSON. The saveAs functions differ just in the
 * Layout they pass to save, which holds the texts around lines and cells and the functions that
 * format a cell. save gathers lines into pieces and gives them to replaceFileInPieces, so a large
 * table is not held as one text; appendLine writes a single line. Before each piece goOn is asked
 * whether to continue.
 */
#include "datamgmt/core/exports/textfiles.h"

#include "platform/files/longfile.h"
#include "platform/texts/numbers.h"

#include <QJsonArray>
#include <QJsonDocument>

namespace datamgmt {
namespace {

QString quoted(const QString &text)
{
    // A quote inside the text is doubled, so that it doesn't end the text: it's becomes 'it''s'.
    return u'\'' + QString(text).replace(u'\'', "''") + u'\'';
}

// Spreadsheets don't know these quotes: each comma or semicolon would begin a column.
QString quotedInOneColumn(const QString &text)
{
    return quoted(QString(text).replace(u',', u'.').replace(u';', u'.'));
}

// Where a point or comma parts thousands, "21.685" would be read as 21685.
QString withClearFraction(QString number)
{
    constexpr qsizetype digitsOfThousands = 3;
    // The fraction ends at the exponent if there is one, and the zero goes there: "21.685" becomes
    // "21.6850", and "1.234e5" becomes "1.2340e5". The value stays the same.
    const qsizetype point = number.indexOf(u'.'), exponent = number.indexOf(u'e', 0, Qt::CaseInsensitive),
                    end = exponent < 0 ? number.size() : exponent;
    return point >= 0 && end - point - 1 == digitsOfThousands ? number.insert(end, u'0') : number;
}

QString localizedNumber(QString number)
{
    // The fraction is found by its point, so the zero has to be added before the number is
    // localized.
    return platform::localized(withClearFraction(std::move(number)));
}

// With what a spreadsheet of any region reads it by.
QString htmlNumber(QString number)
{
    // Continues the open "<td" of the HTML layout, hence the blank in front and the closing
    // bracket before the number. One arg fills both places.
    return QString(" sdval=\"%1\" sdnum=\"1033;\">%1").arg(withClearFraction(std::move(number)));
}

QString escaped(const QString &text)
{
    QString shown = text;
    // XML 1.0 allows hardly any control characters, even escaped. Line breaks go too; tabs stay.
    shown.removeIf([](QChar character) { return character < u' ' && character != u'\t'; });
    return shown.toHtmlEscaped();
}

QString htmlText(const QString &text)
{
    return u'>' + escaped(text);
}

QString jsonText(const QString &text)
{
    // A JSON document holds an array or an object, so the text is wrapped in an array for Qt to
    // escape it, and the two brackets are cut off again.
    return QJsonDocument(QJsonArray{text}).toJson(QJsonDocument::Compact).chopped(1).sliced(1);
}

// What stands around the cells.
struct Layout {
    const char *start = "", *lineStart = "", *cellStart = "", *cellEnd = "", *betweenCells = "",
               *lineEnd = "\r\n", *betweenLines = "", *end = "";
    const char *emptyCell = "";
    // Has no default: each layout must set it, as appendLine calls it for any text.
    QString (*text)(const QString &);
    QString (*number)(QString) = [](QString number) { return number; };
    bool isMarked = false; // as UTF-8, which plain texts need as soon as there is a letter that isn't ASCII
};

void appendLine(QString &out, const sheets::Table &table, size_t line, const Layout &layout)
{
    out += QLatin1String(layout.lineStart);
    for (size_t column = 0; column < table.columns.size(); ++column) {
        if (column > 0)
            out += QLatin1String(layout.betweenCells);
        out += QLatin1String(layout.cellStart);
        const sheets::Table::Cell cell = table.cell(line, column);
        // Infinity and NaN are no text either, so they end up as an empty cell.
        if (const auto *number = std::get_if<double>(&cell); number && std::isfinite(*number))
            out += layout.number(table.numberText(column, *number));
        else if (const auto *text = std::get_if<QString>(&cell))
            out += layout.text(*text);
        else
            out += QLatin1String(layout.emptyCell);
        out += QLatin1String(layout.cellEnd);
    }
    out += QLatin1String(layout.lineEnd);
}

Result<void> save(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn,
                  const Layout &layout)
{
    // In characters, not bytes. A piece may be longer by the rest of its last line.
    constexpr qsizetype pieceSize = 1 << 20;
    const size_t lineCount = table.lineCount();
    QString out = QLatin1String(layout.start);
    size_t next = 0;
    // Lets the end text go out once; a later call gives an empty piece.
    bool hasEnded = false;
    const auto nextPiece = [&]() -> Result<QString> {
        // The one added keeps the share below 1 until the file is done (3 of 3 lines give 0.75)
        // and avoids a division by zero for an empty table.
        if (!goOn(double(next) / double(lineCount + 1)))
            return failure("The export was cancelled.");
        // next lives outside the lambda, so a piece goes on where the last one stopped, and the
        // separator is right across pieces too.
        for (; next < lineCount && out.size() < pieceSize; ++next) {
            if (next > 0)
                out += QLatin1String(layout.betweenLines);
            appendLine(out, table, next, layout);
        }
        if (next == lineCount && !std::exchange(hasEnded, true))
            out += QLatin1String(layout.end);
        return std::exchange(out, {});
    };
    bool isFirst = true;
    return platform::replaceFileInPieces(path, [&] {
        return nextPiece().map([&](QString piece) {
            const auto isAscii = [](QChar letter) { return letter <= u'~'; };
            if (std::exchange(isFirst, false) && layout.isMarked && !std::ranges::all_of(piece, isAscii))
                piece.prepend(QChar::ByteOrderMark);
            // Pieces end behind whole lines, so no character of two UTF-16 units is torn apart
            // here.
            return piece.toUtf8();
        });
    });
}

} // namespace

Result<void> saveAsTabbedText(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn)
{
    return save(
        path, table, goOn,
        {.betweenCells = "\t", .text = quotedInOneColumn, .number = localizedNumber, .isMarked = true});
}

Result<void> saveAsCsv(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn)
{
    // Numbers keep their point, as a comma would begin another cell.
    return save(
        path, table, goOn,
        {.betweenCells = ",", .text = quotedInOneColumn, .number = withClearFraction, .isMarked = true});
}

Result<void> saveAsXml(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn)
{
    return save(path, table, goOn,
                {.start = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<chart>\r\n",
                 .lineStart = "<row>",
                 .cellStart = "<value>",
                 .cellEnd = "</value>",
                 .lineEnd = "</row>\r\n",
                 .end = "</chart>\r\n",
                 .text = escaped});
}

Result<void> saveAsHtml(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn)
{
    // cellStart leaves its tag open for the attributes of a number. So text, number and emptyCell
    // each have to close it.
    return save(
        path, table, goOn,
        {.start = "<!DOCTYPE html>\r\n<html>\r\n<head><meta charset=\"utf-8\"><title>Chart</title></head>\r\n"
                  "<body>\r\n<table border=\"1\">\r\n",
         .lineStart = "<tr>",
         .cellStart = "<td",
         .cellEnd = "</td>",
         .lineEnd = "</tr>\r\n",
         .end = "</table>\r\n</body>\r\n</html>\r\n",
         .emptyCell = ">",
         .text = htmlText,
         .number = htmlNumber});
}

Result<void> saveAsJson(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn)
{
    // The line break belongs to betweenLines, so no comma follows the last row. An empty cell is
    // null, which keeps the later ones in their columns: [1,null,3].
    return save(path, table, goOn,
                {.start = "[\r\n",
                 .lineStart = "[",
                 .betweenCells = ",",
                 .lineEnd = "]",
                 .betweenLines = ",\r\n",
                 .end = "\r\n]\r\n",
                 .emptyCell = "null",
                 .text = jsonText});
}

} // namespace datamgmt
