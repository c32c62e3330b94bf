/*
 * Writes the chosen rows of a grid as tab-separated text, piece by piece, so that a long table is
 * not held in memory as one text. saveTextFile makes the header first, chooses the encoding by it,
 * and then gives platform::replaceFileInPieces a callback that fills one buffer with rows. The row
 * counter and the buffer live on between the calls, so each piece goes on where the last one
 * stopped. checkTextFilePlace is a test of its own that saveTextFile does not make.
 */
#include "viewer/core/files/textfile.h"

#include "platform/files/folders.h"
#include "platform/files/longfile.h"
#include "platform/texts/text.h"
#include "viewer/core/grid/celltexts.h"

#include <QLocale>

namespace viewer {
namespace {

constexpr qsizetype pieceSize = 256 * 1024;
constexpr QStringView lineEnd = u"\r\n";

QString AddStrListHeader(const HeaderTexts &header, const GridColumns &columns)
{
    const QString today = QLocale::system().toString(QDate::currentDate(), u"dd MMMM yyyy");
    QStringList lines = {"Today's Date:\t" + today + "\tDate of Test:\t" + header.started,
                         "Filename:\t" + header.name + "\tTester Channel:\t" + header.channel,
                         "Tester ID:\t" + header.tester,
                         "Procedure:\t" + header.procedure + "\tDescription:\t" + header.description,
                         "SCap:\t" + header.mass,
                         "C Rate:\t" + header.cRate};
    if (!header.comment.isEmpty())
        lines << "Comment:\t" + header.comment;
    // This refers to an element of the list, so nothing may be added to the list while it is in
    // use. Each heading ends with a tab, as each cell does in AppendRowText, to keep the columns
    // in line.
    QString &headings = lines.emplace_back();
    for (const GridColumn &column : columns)
        headings += column.heading + u'\t';
    return lines.join(lineEnd).append(lineEnd);
}

void AppendRowText(QString &text, CellTexts &cells, qsizetype row)
{
    for (int column = 0; column < std::ssize(cells.grid().columns); ++column) {
        cells.append(text, row, column);
        text += u'\t';
    }
    text += lineEnd;
}

} // namespace

bool isOutput(const Grid &grid, qsizetype row, const RecordRange &range)
{
    // A marker is left out even if the record that it stands before is in the range.
    return !grid.rows[row].isMarker() && range.InPrintRange(grid.recordAt(row).RecNum);
}

Result<void> checkTextFilePlace(const QString &path, const QString &dataFile)
{
    const QString place = platform::realPath(path);
    for (const char *folder : {"\\Trevik", "\\Trevik Data"}) {
        if (place.startsWith(platform::realPath(QString(platform::systemDrive) + folder),
                             Qt::CaseInsensitive))
            return failure("Text files cannot be saved in the Trevik directories!");
    }
    if (place == platform::realPath(dataFile))
        return failure("The text cannot be saved over its own data file. Please choose another name.");
    return {};
}

Result<void> saveTextFile(const QString &path, const HeaderTexts &header, const GridPtr &grid,
                          const RecordRange &range, const std::function<bool(double)> &goOn)
{
    // A spreadsheet takes "1.234" for a date where the point groups thousands, "1,234" for two cells where
    // commas part them, and for a text where another sign does.
    CellTexts cells(grid, false);
    QString text = AddStrListHeader(header, grid->columns);
    // The choice is made once and holds for all pieces, since a mark can only stand at the start
    // of the file.
    const bool isAnsi = platform::fitsAnsi(text); // or else UTF-8 with a mark
    if (!isAnsi)
        text.prepend(QChar::ByteOrderMark);
    const qsizetype count = grid->rows.size();
    qsizetype row = 0;
    return platform::replaceFileInPieces(path, [&]() -> Result<QByteArray> {
        // The added 1 avoids a division by zero for an empty grid and keeps the share below 1:
        // after 99 of 99 rows it is 0.99.
        if (!goOn(double(row) / double(count + 1)))
            return failure("Saving was cancelled.");
        // The first piece begins with the header that is already in the buffer. Once the rows are
        // used up, a further call returns an empty piece.
        for (; row < count && text.size() < pieceSize; ++row) {
            if (isOutput(*grid, row, range))
                AppendRowText(text, cells, row);
        }
        const QByteArray piece = isAnsi ? platform::toAnsi(text) : text.toUtf8();
        text.resize(0);
        return piece;
    });
}

} // namespace viewer
