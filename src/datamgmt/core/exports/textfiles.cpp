#include "datamgmt/core/exports/textfiles.h"

#include "platform/files/longfile.h"
#include "platform/texts/numbers.h"

#include <QJsonArray>
#include <QJsonDocument>

namespace datamgmt {
namespace {

QString quoted(const QString &text)
{
    return u'\'' + QString(text).replace(u'\'', "''") + u'\'';
}

// Spreadsheets don't know these quotes: each comma would begin a column.
QString quotedWithoutCommas(const QString &text)
{
    return quoted(QString(text).replace(u',', u';'));
}

QString escaped(const QString &text)
{
    QString shown = text;
    shown.removeIf([](QChar character) { return character < u' ' && character != u'\t'; });
    return shown.toHtmlEscaped();
}

QString jsonText(const QString &text)
{
    return QJsonDocument(QJsonArray{text}).toJson(QJsonDocument::Compact).chopped(1).sliced(1);
}

// What stands around the cells.
struct Layout {
    const char *start = "", *lineStart = "", *cellStart = "", *cellEnd = "", *betweenCells = "",
               *lineEnd = "\r\n", *betweenLines = "", *end = "";
    const char *emptyCell = "";
    QString (*text)(const QString &);
    QString (*number)(QString) = [](QString number) { return number; };
    bool isPlain = false; // else always UTF-8
};

void appendLine(QString &out, const sheets::Table &table, size_t line, const Layout &layout)
{
    out += QLatin1String(layout.lineStart);
    for (size_t column = 0; column < table.columns.size(); ++column) {
        if (column > 0)
            out += QLatin1String(layout.betweenCells);
        out += QLatin1String(layout.cellStart);
        const sheets::Table::Cell cell = table.cell(line, column);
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
    constexpr qsizetype pieceSize = 1 << 20;
    const size_t lineCount = table.lineCount();
    QString out = QLatin1String(layout.start);
    size_t next = 0;
    bool hasEnded = false;
    const auto nextPiece = [&]() -> Result<QString> {
        if (!goOn(double(next) / double(lineCount + 1)))
            return failure("The export was cancelled.");
        for (; next < lineCount && out.size() < pieceSize; ++next) {
            if (next > 0)
                out += QLatin1String(layout.betweenLines);
            appendLine(out, table, next, layout);
        }
        if (next == lineCount && !std::exchange(hasEnded, true))
            out += QLatin1String(layout.end);
        return std::exchange(out, {});
    };
    if (layout.isPlain)
        return platform::replaceTextInPieces(path, nextPiece);
    return platform::replaceFileInPieces(
        path, [&] { return nextPiece().map([](const QString &piece) { return piece.toUtf8(); }); });
}

} // namespace

Result<void> saveAsTabbedText(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn)
{
    return save(path, table, goOn,
                {.betweenCells = "\t", .text = quoted, .number = platform::localized, .isPlain = true});
}

Result<void> saveAsCsv(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn)
{
    return save(path, table, goOn, {.betweenCells = ",", .text = quotedWithoutCommas, .isPlain = true});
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
    return save(
        path, table, goOn,
        {.start = "<!DOCTYPE html>\r\n<html>\r\n<head><meta charset=\"utf-8\"><title>Chart</title></head>\r\n"
                  "<body>\r\n<table border=\"1\">\r\n",
         .lineStart = "<tr>",
         .cellStart = "<td>",
         .cellEnd = "</td>",
         .lineEnd = "</tr>\r\n",
         .end = "</table>\r\n</body>\r\n</html>\r\n",
         .text = escaped});
}

Result<void> saveAsJson(const QString &path, const sheets::Table &table, const sheets::GoOn &goOn)
{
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
