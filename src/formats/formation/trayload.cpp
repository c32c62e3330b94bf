/*
 * Reads and writes two small text files made of a key, a tab and a value: the load file of a tray
 * and the note left when the tray is started. The load file has a head of such lines up to a
 * column title, and behind it one cell on a line. When reading, lines of the head may come in any
 * order and unknown ones are passed over, so a missing line leaves its field at the default. The
 * notes of one tray are found by their file names, which carry the step.
 */
#include "formats/formation/trayload.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace formats {
namespace {

// The title is known by its four words, in any order and letter case, so other separators or extra
// columns don't hide it.
bool isCellTitle(const QString &line)
{
    return std::ranges::all_of(std::array{"cell", "col", "row", "barcode"},
                               [&](const char *word) { return line.contains(word, Qt::CaseInsensitive); });
}

// value() gives an empty text for a field that isn't there, so a short line yields -1 and an empty
// barcode instead of a failure.
TrayLoadFile::Cell cellOf(const QString &line)
{
    const QStringList fields = line.split(u'\t');
    const auto number = [&](qsizetype field) { return platform::parseInt(fields.value(field)).value_or(-1); };
    return {number(0), number(1), number(2), fields.value(3)};
}

// The text behind the first tab of a line that begins with `key`.
std::optional<QString> valueOf(const QString &line, const char *key)
{
    // Just the beginning of the line is compared, so the key "tray name" also fits a line that
    // starts with "Tray name:". A line without a tab has no value, even if the key fits.
    const qsizetype tab = line.indexOf(u'\t');
    if (tab < 0 || !line.startsWith(key, Qt::CaseInsensitive))
        return std::nullopt;
    return platform::trim(QStringView(line).sliced(tab + 1));
}

} // namespace

QString trayFolder(const QString &barcodeFolder)
{
    return barcodeFolder + "\\Trays";
}

TrayLoadFile decodeTrayLoadFile(QByteArrayView content)
{
    TrayLoadFile file;
    const QStringList lines = platform::decodeLines(content);
    // Without a title this is the end of the lines: all of them are then tried as head lines and
    // the file has no cells.
    const auto title = std::ranges::find_if(lines, isCellTitle);
    // When a line is repeated the last one wins, except for the procedures, which are collected in
    // the order of the file.
    for (const QString &line : std::ranges::subrange(lines.begin(), title)) {
        if (const auto name = valueOf(line, "tray name"))
            file.trayName = *name;
        else if (const auto type = valueOf(line, "tray type"))
            file.trayType = platform::parseInt(*type).value_or(0);
        else if (const auto layout = valueOf(line, "tray file name"))
            file.trayLayoutFile = *layout;
        else if (const auto loaded = valueOf(line, "tray load datetime"))
            file.loadDateTime = *loaded;
        else if (const auto regime = valueOf(line, "regime file name"))
            file.regimeName = *regime;
        else if (const auto procedure = valueOf(line, "regimeproc"))
            file.regimeProcedures.append(*procedure);
    }
    // The test is needed because there is nothing behind the end to step to. An empty line among
    // the cells becomes one with -1 and no barcode, which saveTrayLoadFile leaves out again.
    if (title != lines.end())
        std::transform(title + 1, lines.end(), std::back_inserter(file.cells), cellOf);
    return file;
}

Result<TrayLoadFile> readTrayLoadFile(const QString &path)
{
    return platform::readFile(path).map(
        [](const QByteArray &content) { return decodeTrayLoadFile(content); });
}

Result<void> saveTrayLoadFile(const QString &path, const TrayLoadFile &file)
{
    constexpr int byLayoutFile = 2;
    QStringList lines{"Tray name\t" + file.trayName, QString("Tray type\t%1").arg(file.trayType)};
    if (file.trayType == byLayoutFile)
        lines += "Tray file name\t" + file.trayLayoutFile;
    lines += "Tray load DateTime\t" + file.loadDateTime;
    // Procedures are written only together with a regime name; without one they are dropped.
    if (!file.regimeName.isEmpty()) {
        lines += "Regime file name\t" + file.regimeName;
        for (const QString &procedure : file.regimeProcedures)
            lines += "RegimeProc\t" + procedure;
        lines += "";
    }
    // "Options" has no tab, so the reader passes over it. The title must keep all the words that
    // isCellTitle looks for, or the cells are not found again.
    lines += {"Options", "Cell\tCol\tRow\tBarcode"};
    for (const TrayLoadFile::Cell &cell : file.cells) {
        if (!cell.barcode.isEmpty())
            lines += QString("%1\t%2\t%3\t").arg(cell.cell).arg(cell.column).arg(cell.row) + cell.barcode;
    }
    return platform::replaceLines(path, lines);
}

QByteArray encodeTrayStartFile(const TrayStartFile &start)
{
    QStringList lines{"FileName:\t" + start.fileName, "SystemID:\t" + start.systemId};
    // The line is left out rather than written empty, and reading the note then gives an empty
    // text again.
    if (!start.loadDateTime.isEmpty())
        lines += "Tray load DateTime:\t" + start.loadDateTime;
    return platform::encodeLines(lines);
}

Result<TrayStartFile> readTrayStartFile(const QString &path)
{
    return platform::readLines(path).map([](const QStringList &lines) {
        TrayStartFile start;
        for (const QString &line : lines) {
            if (const auto name = valueOf(line, "FileName:"))
                start.fileName = *name;
            else if (const auto system = valueOf(line, "SystemID:"))
                start.systemId = *system;
            else if (const auto loaded = valueOf(line, "Tray load DateTime:"))
                start.loadDateTime = *loaded;
        }
        return start;
    });
}

std::map<int, QString> startNotesOf(const QString &folder, const QString &trayBarcode)
{
    const QString tray = platform::baseNameOf(trayBarcode);
    std::map<int, QString> notes;
    // For the tray T17 the name T17.3.TRAY_BC loses its first 4 characters, the tray and the dot,
    // and then the 8 of the ending, which leaves 3. Names with something other than a number there
    // are passed over.
    for (const QString &name : platform::findFiles(folder, tray + ".*" + startNoteEnding)) {
        if (const auto step =
                platform::parseInt(name.sliced(tray.size() + 1).chopped(startNoteEnding.size())))
            notes[*step] = folder + u'\\' + name;
    }
    return notes;
}

} // namespace formats
