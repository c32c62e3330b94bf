/*
 * Puts together what is known of a scanned tray and decides with which procedure it goes on.
 * loadScannedTray() decodes the tray's load file; for barcode type 4 checkRegime() then follows
 * the notes of earlier starts to the last result and its next step. Without such a step the tray
 * begins with the first procedure of its file, after a check that the cell numbers fit the tray
 * location. newCells() works on the finished ScannedTray and needs its barcodes in channel order.
 */
#include "formation/core/start/scannedtray.h"

#include "formation/core/files/startnotes.h"
#include "formation/core/files/trayfiles.h"
#include "formats/formation/traylayout.h"
#include "formats/formation/trayload.h"
#include "formats/formation/trayxml.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"

namespace formation {
namespace {

// The tray still runs here, or waits to be graded, or its result waits for the server.
bool isResultOnItsWay(const TShellSettings &settings, const formats::TrayStartFile &start)
{
    const QString &result = start.fileName;
    // The folders below are those of this tester, so they tell nothing about a start on another
    // one. The name becomes part of a path and must therefore be plain.
    if (start.systemId != settings.SystemID || !platform::isPlainFileName(result))
        return false;
    const QString unprocessed = unprocessedFormationFolder(settings.SystemPath) + u'\\';
    // The result is named like the formation file with an extension added, so the base name leads
    // back to that file. The unprocessed folder may hold either of the two.
    const QString formationFile = platform::baseNameOf(result);
    return platform::fileExists(activeFormationFolder(settings.SystemPath) + u'\\' + formationFile)
           || platform::fileExists(unprocessed + formationFile) || platform::fileExists(unprocessed + result);
}

// A result without a readable barcode doesn't count as another tray's. Letter case is ignored, so
// "ab12" and "AB12" are the same tray.
bool isOfOtherTray(const QString &result, const QString &barcode)
{
    const auto owner = formats::trayBarcodeIn(result);
    return owner && owner->compare(barcode, Qt::CaseInsensitive) != 0;
}

// Those of the start that this note is of; empty where its result is gone.
QStringList cellsThatRan(const TShellSettings &settings, const QString &note, const QString &barcode)
{
    // Each failure gives an empty list and no error; checkRegime() decides what that means.
    const auto start = formats::readTrayStartFile(note);
    if (!start || !platform::isPlainFileName(start->fileName))
        return {};
    const QString result = settings.XMLPushPath + u'\\' + start->fileName;
    const auto regime = formats::ReadXMLRegimeInfo(result);
    return regime && !isOfOtherTray(result, barcode) ? regime->cellBarcodes : QStringList();
}

// Where the tray goes on; without a procedure it begins anew.
Result<formats::TrayRegime> checkRegime(const TShellSettings &settings, const SystemState &state,
                                        const QString &barcode, const formats::TrayLoadFile &file)
{
    // Looks at all trays of this tester, as the same label may have been scanned at another
    // location.
    const bool isRunning = std::ranges::any_of(state.trays, [&](const Tray &tray) {
        return tray.isInUse() && tray.run.TrayBarcode.compare(barcode, Qt::CaseInsensitive) == 0;
    });
    if (isRunning)
        return failure("This TRAY is actively running and cannot be started.");
    // The load time is what tells a tray with new cells from one that goes on, so nothing can be
    // decided without it.
    if (file.loadDateTime.isEmpty())
        return failure("No load date time in TRAY file");

    // The server's notes lack the newest start as long as one waits here. Going by them would run
    // a step a second time.
    if (!formats::startNotesOf(waitingNotesFolder(settings.SystemPath), barcode).empty())
        return failure(
            "The last start of this TRAY is not noted on the barcode server yet. Scan it again when "
            "the server can be reached.");

    const std::map<int, QString> starts =
        formats::startNotesOf(formats::trayFolder(settings.BarcodePath), barcode);
    // An empty regime has no next procedure, which makes loadScannedTray() begin with the first
    // one of the file.
    if (starts.empty())
        return {};
    // The map is sorted by step, so its last entry is the start that got furthest.
    const auto last = formats::readTrayStartFile(starts.rbegin()->second);
    if (!last)
        return failure(last.error());
    // Another load time than at the last start means that the tray was filled again. From here on
    // that turns most obstacles into a new beginning, where the same load would be refused.
    const bool isLoadedAnew = last->loadDateTime != file.loadDateTime;
    const QString result = settings.XMLPushPath + u'\\' + last->fileName;
    // Even a tray loaded anew has to wait while its result is on its way, because that result may
    // still tell how the regime goes on.
    if (!platform::isPlainFileName(last->fileName) || !platform::fileExists(result)) {
        if (isLoadedAnew && !isResultOnItsWay(settings, *last))
            return {};
        return failure(QString("The last result of this TRAY, %1, is not in %2 yet.")
                           .arg(last->fileName, settings.XMLPushPath));
    }
    if (isOfOtherTray(result, barcode)) {
        if (isLoadedAnew)
            return {};
        return failure(QString("%1 is the result of another TRAY. Move it elsewhere, so that the last result "
                               "of this one can take its place.")
                           .arg(result));
    }
    auto regime = formats::ReadXMLRegimeInfo(result);
    if (!regime)
        return isLoadedAnew ? Result<formats::TrayRegime>() : failure(regime.error());
    // The procedures are parted by tabs, and only the first is to run: "A", tab, "B" becomes "A".
    if (regime->RegimeStep == 0) // the whole list
        regime->nextProcedure = regime->nextProcedure.section(u'\t', 0, 0);
    // For the same load the regime is finished. A tray loaded anew passes, and with an empty
    // procedure it begins again.
    if (!isLoadedAnew && regime->nextProcedure.isEmpty())
        return failure("No more procedures to run for this TRAY");
    // The cells before these had another regime.
    if (isLoadedAnew && regime->RegimeName.compare(file.regimeName, Qt::CaseInsensitive) != 0)
        return {};
    // A start that was stopped at once has not reached all of its cells. Those of the step before count.
    // Where its result is gone, that start has already asked about new ones, unless they were loaded since.
    const auto before = starts.find(regime->RegimeStep - 1);
    // If the last note is of step 2 and its result names step 3 next, the cells of that result
    // stand. If it names step 2 again, that step is to be repeated, and the cells come from the
    // result of step 1. For step 0 there is no earlier note.
    if (starts.rbegin()->first == regime->RegimeStep && before != starts.end()) {
        if (const QStringList cells = cellsThatRan(settings, before->second, barcode);
            !cells.isEmpty() || !isLoadedAnew)
            regime->cellBarcodes = cells;
    }
    return regime;
}

// As those of a copy that failed. Other programs may write no last line end.
bool endEarly(QByteArrayView data, const formats::TrayLoadFile &file)
{
    // In little-endian UTF-16 a line feed is followed by a zero byte, which would hide it from the
    // check below.
    while (data.endsWith('\0')) // of UTF-16
        data.chop(1);
    // Without a line end the file still passes if its last cell has both a number and a barcode.
    // An empty file has neither and counts as cut off.
    const bool endWithCell =
        !file.cells.empty() && file.cells.back().cell >= 0 && !file.cells.back().barcode.isEmpty();
    return !endWithCell && !data.endsWith('\n') && !data.endsWith('\r');
}

// As in other programs. A single line for cell 0 tells nothing.
bool isCountedFromZero(std::vector<formats::TrayLoadFile::Cell> cells,
                       const Result<formats::TrayLayout> &layout)
{
    using Cell = formats::TrayLoadFile::Cell;
    // Works on its own copy, so the caller keeps the lines without a valid number.
    std::erase_if(cells, [](const Cell &cell) { return cell.cell < 0; });
    // A layout that can't be read proves nothing, so the tray is not refused for it.
    return layout && cells.size() > 1 && std::ranges::find(cells, 0, &Cell::cell) != cells.end()
           && std::ranges::all_of(cells, [&](const Cell &cell) {
                  // Every line must be exactly one too low: number 0 at column 0, row 0 fits if
                  // the layout has cell 1 at its first place. A single line that differs means
                  // that the file counts in some other way.
                  return cell.cell + 1 == layout->cellAt(cell.column + 1, cell.row + 1);
              });
}

// Older tray loaders gave each channel a barcode, so that most of them belong to other cells.
bool hasBarcodesBetweenCells(const formats::TrayLoadFile &file, int combined)
{
    // With 2 channels to a cell, the cells begin at 1, 3 and 5, so a barcode at 2 lies between
    // them. With 1 channel nothing does. `combined` is a divisor and must not be 0.
    return std::ranges::any_of(file.cells, [&](const formats::TrayLoadFile::Cell &cell) {
        return cell.cell >= 1 && (cell.cell - 1) % combined != 0 && !cell.barcode.isEmpty();
    });
}

// The list always has one entry for each channel of the location, empty where the file names none;
// newCells() turns the index back into a channel. Numbers outside the location are skipped, and of
// two lines for one cell the later wins.
QStringList barcodesFor(const formats::TTrayPos &place, const formats::TrayLoadFile &file)
{
    QStringList barcodes(place.Channels);
    for (const formats::TrayLoadFile::Cell &cell : file.cells) {
        if (cell.cell >= 1 && cell.cell <= place.Channels)
            barcodes[cell.cell - 1] = cell.barcode;
    }
    return barcodes;
}

// Results are XML, which holds none of the control characters that part the fields of some codes.
QString printedPart(QString barcode)
{
    // For comparison only, and to be applied to both sides: a code scanned with a separator then
    // matches the one in the result that lacks it.
    return barcode.removeIf([](QChar letter) { return !letter.isPrint() || letter.isSpace(); });
}

} // namespace

Result<ScannedTray> loadScannedTray(const TShellSettings &settings, const SystemState &state,
                                    const formats::TTrayPos &place, const QString &barcode)
{
    // The barcode is used as a file name, so it is checked before a path is made of it.
    if (!platform::isPlainFileName(barcode))
        return failure("Could not locate the TRAY file");
    const auto content = platform::readFile(formats::trayFolder(settings.BarcodePath) + u'\\' + barcode);
    if (!content)
        return failure(content.error());
    const formats::TrayLoadFile file = formats::decodeTrayLoadFile(*content);
    if (endEarly(*content, file))
        return failure(
            "The data of this TRAY end in the middle of a line. Copy its file once more, or scan its "
            "cells again.");
    ScannedTray tray{
        .loadFile = *content, .cellBarcodes = barcodesFor(place, file), .loadDateTime = file.loadDateTime};

    // Stays empty for the other barcode types, which therefore take the way of a tray that begins
    // anew.
    formats::TrayRegime regime;
    if (settings.BarcodeType == 4) {
        auto checked = checkRegime(settings, state, barcode, file);
        if (!checked)
            return failure(checked.error());
        regime = *std::move(checked);
    }
    // By the file, as the tray loader does: the location's channels may have yet to be combined anew.
    const int combined = formats::GetCombined(settings.SystemPath, place.TrayLayoutName) + 1;
    const bool isCrowded = hasBarcodesBetweenCells(file, combined);
    // Matters only where single channels have barcodes. With 1 channel to a cell in the last
    // procedure and 2 here, the tray is refused. A result that doesn't tell the number is taken to
    // agree.
    if (!regime.nextProcedure.isEmpty() && isCrowded
        && std::max(1, regime.TrayCombined.value_or(combined)) != combined)
        return failure(
            QString("In this tray location %1 channels make one cell, unlike in the last procedure "
                    "of this TRAY. Start it where each of its cells has channels of its own.")
                .arg(combined));
    // The file's numbering is checked only at the beginning of a regime; a tray that goes on skips
    // this.
    if (regime.nextProcedure.isEmpty()) {
        const QString layout = formats::trayLayoutPath(settings.SystemPath, place.TrayLayoutName);
        if (isCountedFromZero(file.cells, formats::readTrayLayout(layout)))
            return failure(
                QString("The data of this TRAY count its cells from 0, and %1.QTD counts them from 1. "
                        "Each cell would get the barcode of another one. Write the data anew, with "
                        "the numbers of that tray layout.")
                    .arg(place.TrayLayoutName));
        if (isCrowded)
            return failure(QString("In the data of this TRAY each channel has a barcode, but %1 channels "
                                   "make one cell. In the tray loader import %2.QTD as its tray layout, "
                                   "clear the data of the TRAY and scan all cells.")
                               .arg(combined)
                               .arg(place.TrayLayoutName));
        // value(0) gives an empty text if the file lists no procedure, and the tray then stays
        // without a regime.
        regime = {
            .RegimeName = file.regimeName, .RegimeStep = 0, .nextProcedure = file.regimeProcedures.value(0)};
    }
    // Name and procedure are needed together. Otherwise RegimeStep remains -1, the sign for no
    // regime.
    if (!regime.RegimeName.isEmpty() && !regime.nextProcedure.isEmpty()) {
        tray.RegimeName = regime.RegimeName;
        tray.RegimeStep = regime.RegimeStep;
        tray.procedure = regime.nextProcedure;
        // Before step 0 no cell has run, and the empty list keeps newCells() from reporting all of
        // them.
        if (regime.RegimeStep > 0)
            tray.formedCells = regime.cellBarcodes;
    }
    return tray;
}

QStringList newCells(const ScannedTray &tray, const SystemState &state, const formats::TTrayPos &place)
{
    QStringList cells, formed = tray.formedCells;
    std::ranges::transform(formed, formed.begin(), printedPart);
    // Without formed cells there is nothing to compare with, so the loop ends at once.
    for (qsizetype index = 0; index < tray.cellBarcodes.size() && !formed.isEmpty(); ++index) {
        const QString barcode = tray.cellBarcodes[index].trimmed();
        const auto channel = size_t(place.StartChannel + index);
        // The bound has to be tested before state.cells is indexed. Cells that may not start, or
        // are out of use, would not run now and so are not reported.
        if (!barcode.isEmpty() && !formed.contains(printedPart(barcode)) && channel < state.cells.size()
            && state.cells[channel].mayStart() && !state.isOutOfUse(place, int(channel)))
            cells << barcode;
    }
    return cells;
}

} // namespace formation
