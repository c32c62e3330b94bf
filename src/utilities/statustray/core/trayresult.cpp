/*
 * Loads a tray's results from a file of either kind and words them for display. LoadTrayFile()
 * picks the reader by the extension and adds the file's name and whether it is local; the other
 * functions work on the loaded result or on a file name.
 */
#include "utilities/statustray/core/trayresult.h"

#include "formats/formation/trayxml.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace statustray {

// Goes row by row: with 3 columns, column 2 of row 2 is index 4. A place without a cell stays 0,
// and if two cells claim the same place, the higher number wins.
std::vector<int> TrayResult::places() const
{
    const int columns = FormFileHdr.TrayColumns, rows = FormFileHdr.TrayRows;
    std::vector<int> places(size_t(columns * rows));
    for (int cell = 1; cell < std::ssize(cells); ++cell) {
        const auto [column, row] = cells[size_t(cell)].TrayPos;
        if (column >= 1 && column <= columns && row >= 1 && row <= rows)
            places[size_t((row - 1) * columns + column - 1)] = cell;
    }
    return places;
}

Result<TrayResult> LoadTrayFile(const QString &path)
{
    // Several times what the largest tray needs: any file can be chosen, and it is read as a whole.
    constexpr qint64 largest = 200'000'000;
    const Result<qint64> size = platform::fileSize(path);
    // An unknown size is not refused here; reading the file then decides.
    if (size && *size > largest)
        return failure("The file is too large for a tray file.");
    const Result<QByteArray> content = platform::readFile(path);
    if (!content)
        return failure(content.error());

    const bool isXml = platform::extensionOf(path).compare(u".XML", Qt::CaseInsensitive) == 0;
    Result<TrayResult> tray = isXml ? LoadXMLTrayFile(*content) : LoadBinaryTrayFile(*content);
    if (!tray)
        return tray;
    const bool isLocal = platform::storedPath(path).mid(1, 1) == u":";
    tray->LocationString = QString(isLocal ? "Local" : "Global") + (isXml ? " XML" : " Tray");
    tray->FName = platform::fileNameOf(path);
    return tray;
}

QString trayNameOf(const QString &FName)
{
    // "A1.TRAY.XML" gives "A1", while a name without ".TRAY." stays whole.
    const qsizetype end = FName.indexOf(".TRAY.", 0, Qt::CaseInsensitive);
    return end < 0 ? FName : FName.first(end);
}

QString gradeText(const TrayCell &cell)
{
    // Comes first, so a failed cell shows this even if it has a grade.
    if (cell.isFailed())
        return "End Fail";
    const int grade = cell.FormCellData.L1.Grade;
    if (grade > 0)
        return QString("Grade %1").arg(grade);
    // "Timeout." and "Error -12" in the files are "Timeout" and "Error 12" here.
    return grade == 0 ? "Empty" : formats::problemOfGrade(grade).remove(u'.').remove(u'-');
}

} // namespace statustray
