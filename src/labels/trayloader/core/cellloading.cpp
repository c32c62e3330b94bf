#include "labels/trayloader/core/cellloading.h"

#include "labels/vocabulary/labeltexts.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"

#include <map>

namespace trayloader {
namespace {

using formats::startNoteEnding;
using labels::trayEnding;
using platform::Button;

bool refuse(const QString &sentence)
{
    platform::complain(sentence);
    return false;
}

Result<QStringList> proceduresOf(const QString &regimePath)
{
    return platform::readLines(regimePath).map([](const QStringList &lines) {
        QStringList procedures;
        for (const QString &line : lines) {
            if (const QString name = platform::trim(line); !name.isEmpty())
                procedures += platform::baseNameOf(name) + ".000";
        }
        return procedures;
    });
}

// "3 and 4", or "8 places" where a lot has one label for all.
QString placesText(const QStringList &numbers)
{
    constexpr qsizetype mostNamed = 4;
    if (numbers.size() > mostNamed)
        return QString("%1 places").arg(numbers.size());
    return "places " + numbers.first(numbers.size() - 1).join(", ") + " and " + numbers.last();
}

// Names the barcodes that stand in several places; empty without one.
QString repeatedBarcodes(const TrayPlaces &places)
{
    constexpr qsizetype mostNamed = 5;
    std::map<QString, QStringList> placesOf;
    std::vector<CellData> cells = places.cells;
    std::ranges::sort(cells, {}, &CellData::shownNumber);
    for (const CellData &cell : cells) {
        if (cell.CellNum >= 0 && !cell.CellName.isEmpty())
            placesOf[cell.CellName] += QString::number(cell.shownNumber());
    }
    QStringList texts;
    for (const auto &[barcode, numbers] : placesOf) {
        if (numbers.size() > 1)
            texts += barcode + (texts.isEmpty() ? " stands in " : " in ") + placesText(numbers);
    }
    if (texts.size() > mostNamed)
        texts = texts.first(mostNamed) << QString("and %1 more").arg(texts.size() - mostNamed);
    return texts.join(", ");
}

// Who loads a tray may scan what belongs to its start. As a cell it would move all behind it one place on.
bool isOtherLabel(const QString &text)
{
    return std::ranges::any_of(std::array{labels::locationEnding, labels::operatorEnding,
                                          labels::commandEnding, labels::carrierEnding},
                               [&](QLatin1StringView ending) { return text.endsWith(ending); });
}

// For questions whose "No" does something too.
Button askCarefully(const QString &question, Button enter = Button::No)
{
    return platform::ask({.text = question,
                          .severity = platform::Severity::Warning,
                          .buttons = {Button::Yes, Button::No, Button::Cancel},
                          .enter = enter});
}

} // namespace

CellLoading::CellLoading(SystemSettings settings, TrayPlaces places)
    : m_settings(std::move(settings)), m_places(std::move(places))
{
    ClearTray();
}

QString CellLoading::taskAt(int place) const
{
    if (m_trayName.isEmpty())
        return "Scan a tray";
    const bool isTaken = place >= 0 && !m_places.cells.at(size_t(place)).CellName.isEmpty();
    return m_startsOver && (isTaken || !fillsGapsFrom(place))
               ? "Scans replace the cells from the frame on. Click another place to choose it."
               : "Start scanning cells";
}

void CellLoading::setCurrent(int place)
{
    m_isChosen = place != m_current;
    m_fillsGaps = fillsGapsFrom(place);
    m_current = place;
}

// Whoever chooses a free place in a stored tray adds cells that were forgotten. One barcode that has been
// replaced may be a correction, but more are a new lot, which takes old places and free ones alike.
bool CellLoading::fillsGapsFrom(int place) const
{
    if (m_fillsGaps || place == m_current || place < 0)
        return m_fillsGaps;
    const CellData &cell = m_places.cells.at(size_t(place));
    return cell.CellNum >= 0 && cell.CellName.isEmpty() && replacedCells() <= 1;
}

// Where the frame has come behind a correction, or behind the last free place: a new lot that began on a free
// one has been led past the old cells.
bool CellLoading::confirmReplacing(const CellData &cell, const QString &barcode) const
{
    return platform::confirmCarefully(
        QString("Place %1 has a cell already. Is %2 to replace %3?\n\nIf you are scanning a new lot, answer "
                "\"No\", scan the tray again, clear its data and scan all cells.")
            .arg(QString::number(cell.shownNumber()), barcode, cell.CellName));
}

QString CellLoading::folder() const
{
    QString server = m_settings.ServerPath;
    while (server.endsWith(u'\\') || server.endsWith(u'/'))
        server.chop(1);
    return formats::trayFolder(server);
}

QString CellLoading::fileOf(const QString &name) const
{
    return folder() + u'\\' + name + trayEnding;
}

bool CellLoading::isLabel(const QString &text)
{
    return labels::payloadOf(text, trayEnding) || isOtherLabel(text);
}

int CellLoading::ProcessScan(const QString &text)
{
    const QString barcode = platform::trim(text); // blanks fill up short labels
    if (const std::optional<QString> name = labels::payloadOf(barcode, trayEnding))
        return LoadTray(*name) ? 2 : 0;
    if (m_trayName.isEmpty() || m_current < 0 || barcode.isEmpty() || isOtherLabel(barcode))
        return 0;
    CellData &cell = m_places.cells.at(size_t(m_current));
    if (cell.CellNum < 0)
        return 0;
    if (!platform::canStore(barcode))
        return refuse(QString("The barcode \"%1\" has characters that a tray file can't hold.").arg(barcode));
    const bool isChosen = std::exchange(m_isChosen, false);
    const bool isUnexpected = m_startsOver && m_fillsGaps && !isChosen && !cell.CellName.isEmpty();
    if ((isUnexpected && !confirmReplacing(cell, barcode)) || !deleteStoredTray())
        return 0;
    m_traySaved = false;
    const bool fillsGap = cell.CellName.isEmpty() && (m_fillsGaps || !m_startsOver);
    cell.CellName = barcode;
    if (const int next = placeBehind(cell, fillsGap); next >= 0)
        m_current = next;
    m_fillsGaps = m_fillsGaps && replacedCells() <= 1 && !isUnexpected;
    return 1;
}

// Only where no place is free any more it is a taken one.
int CellLoading::placeBehind(const CellData &cell, bool fillsGap) const
{
    if (const int free = fillsGap ? m_places.firstFree(cell.CellNum) : -1; free >= 0)
        return free;
    const int next = m_places.placeOf(cell.CellNum + m_places.combined);
    const int freeBefore = fillsGap && next >= 0 ? m_places.firstFree() : -1;
    return freeBefore >= 0 ? freeBefore : next;
}

bool CellLoading::LoadTray(const QString &name)
{
    if (!platform::isPlainFileName(name) || name.isEmpty())
        return refuse(QString("The tray barcode \"%1\" can't name a file.").arg(name + trayEnding));
    // Else the data that it may have there would be replaced unseen.
    if (!platform::folderExists(m_settings.ServerPath))
        return refuse("The server folder " + m_settings.ServerPath + " does not exist. No tray is loaded.");
    if (!leaveTray("loading the new tray"))
        return false;
    ClearTray();
    if (!platform::isMissing(fileOf(name)) && !takeStoredTray(name))
        return false;
    m_trayName = name;
    return true;
}

bool CellLoading::takeStoredTray(const QString &name)
{
    platform::DateTime lastStart = 0;
    for (const auto &[step, note] : formats::startNotesOf(folder(), name + trayEnding))
        lastStart = std::max(lastStart, platform::fileTime(note).value_or(0));
    const QString formation =
        lastStart > 0 ? ", whose last formation began " + platform::dateTimeText(lastStart) : QString();
    const Button answer =
        askCarefully(QString("Data exists for tray \"%1\"%2. Do you want to clear it?").arg(name, formation));
    m_replacesStored = answer == Button::Yes;
    return m_replacesStored || (answer == Button::No && readStoredTray(name));
}

// Before the first cell, since a tray that was scanned by mistake must lose nothing, and new cells must not
// lie with old barcodes. The load file goes last: as long as it is there, the next scan asks again.
bool CellLoading::deleteStoredTray()
{
    if (!m_replacesStored)
        return true;
    if (!deleteStartNotes())
        return false;
    m_replacesStored = !platform::removeFile(fileOf(m_trayName));
    return !m_replacesStored || refuse("Could not delete the last tray file");
}

bool CellLoading::deleteStartNotes()
{
    const QString &name = m_trayName;
    for (const QString &file : platform::findFiles(folder(), name + ".*" + startNoteEnding)) {
        const QString step = file.sliced(name.size() + 1).chopped(startNoteEnding.size());
        const bool isOfOtherTray = step.contains(u'.'); // "T1.5.0.TRAY_BC" isn't one of T1
        if (!isOfOtherTray && !platform::removeFile(folder() + u'\\' + file))
            return refuse("Could not delete the last tray file");
    }
    return true;
}

bool CellLoading::readStoredTray(const QString &name)
{
    const auto file = formats::readTrayLoadFile(fileOf(name));
    if (!file)
        return refuse(file.error());
    // Older versions gave each channel a barcode, so that most of them belong to other cells.
    const auto isCell = [&](const formats::TrayLoadFile::Cell &cell) { return m_places.isCell(cell.cell); };
    if (!std::ranges::all_of(file->cells, isCell))
        return refuse(
            QString(
                "In the data of tray \"%1\" each channel has a barcode, but %2 channels make one "
                "cell. If their formation has not begun, scan the tray again, clear its data and scan all "
                "cells.")
                .arg(name)
                .arg(m_places.combined));
    for (const formats::TrayLoadFile::Cell &cell : file->cells) {
        if (cell.column < 0 || cell.column >= m_places.columns || cell.row < 0 || cell.row >= m_places.rows)
            continue;
        CellData &place = m_places.at(cell.column, cell.row);
        if (place.CellNum == cell.cell)
            place.CellName = cell.barcode;
    }
    const auto starts = formats::startNotesOf(folder(), name + trayEnding);
    const int next = m_places.placeOf(m_places.nextCell());
    // New cells behind those that were formed would leave them their results.
    m_startsOver = !starts.empty() || next < 0;
    if (!m_startsOver)
        m_current = next;
    m_isStarted = !starts.empty();
    m_stored = m_places.cells;
    m_ownRegime = {file->regimeName, file->regimeProcedures};
    if (!starts.empty() && starts.rbegin()->first + 1 < file->regimeProcedures.size()) {
        for (const CellData &cell : m_places.cells)
            m_formedCells += cell.CellName;
        m_formedCells.removeAll(QString());
    }
    return true;
}

// "Setup" may name the regime of another lot by now.
Result<CellLoading::Regime> CellLoading::regimeToStore()
{
    const QString &wanted = m_settings.RegimeFN;
    const bool isOther = m_ownRegime && m_ownRegime->name.compare(wanted, Qt::CaseInsensitive) != 0;
    const auto nameOf = [](const QString &regime) { return regime.isEmpty() ? "no regime" : regime; };
    if (isOther && !m_keepsRegime) {
        const Button answer = askCarefully(
            QString("The tray \"%1\" has %2, but \"Setup\" says %3. Do you want to change it to %3?")
                .arg(m_trayName, nameOf(m_ownRegime->name), nameOf(wanted)));
        if (answer == Button::Cancel)
            return failure("Data not saved.");
        m_keepsRegime = answer == Button::No;
    }
    if (isOther && m_keepsRegime)
        return *m_ownRegime;
    if (isOther)
        m_formedCells.clear(); // the new regime begins with its first procedure
    m_ownRegime.reset();
    if (wanted.isEmpty())
        return Regime();
    const QString path = m_settings.RegimeFolder + u'\\' + wanted;
    if (!platform::fileExists(path))
        return failure("The regime file " + wanted + " does not exist. Data not saved.");
    return proceduresOf(path).map([&](const QStringList &procedures) { return Regime{wanted, procedures}; });
}

int CellLoading::replacedCells() const
{
    int replaced = 0;
    for (size_t place = 0; place < m_stored.size(); ++place) {
        const QString &before = m_stored[place].CellName;
        replaced += !before.isEmpty() && before != m_places.cells[place].CellName;
    }
    return replaced;
}

// Forgotten cells are scanned like a new lot, over the first ones, whose results would then go to them. They
// fit beside the old ones, as a whole new lot doesn't.
bool CellLoading::fitBesideStored() const
{
    const int first = m_places.placeOf(1);
    if ((!m_isStarted && !m_startsOver) || first < 0
        || m_stored[size_t(first)].CellName == m_places.cells[size_t(first)].CellName)
        return false;
    const auto isFree = [](const CellData &cell) { return cell.CellNum > 0 && cell.CellName.isEmpty(); };
    const int replaced = replacedCells();
    return replaced > 0 && replaced <= std::ranges::count_if(m_places.cells, isFree);
}

void CellLoading::bringBackStored()
{
    m_places.cells = m_stored;
    m_traySaved = true;
    m_startsOver = false;
    const int behind = m_places.placeOf(m_places.nextCell());
    m_current = behind >= 0 ? behind : m_places.firstFree();
}

// The shell goes on with a tray's regime, whatever cells are in it.
bool CellLoading::confirmChangedCells()
{
    const auto isGone = [&](const QString &barcode) {
        return std::ranges::find(m_places.cells, barcode, &CellData::CellName) == m_places.cells.end();
    };
    const bool areMostGone = 2 * std::ranges::count_if(m_formedCells, isGone) > m_formedCells.size();
    const bool mayBeMissing = fitBesideStored();
    if (!areMostGone && !mayBeMissing)
        return true;
    QString question =
        m_isStarted ? "The formation of tray \"%1\" has begun" : "The tray \"%1\" was stored before";
    question +=
        areMostGone
            ? ", and most of its barcodes have changed. Are these new cells in place of the old ones? "
              "Then they begin with the first procedure."
            : ", and its first barcodes have changed. Do the new ones replace them?";
    if (mayBeMissing)
        question += "\n\nIf these cells were forgotten, answer \"No\": the old barcodes come back. "
                    "Then click the first place of the forgotten cells and scan them again.";
    const Button areNew = askCarefully(question.arg(m_trayName), Button::Cancel);
    if (areNew == Button::Cancel)
        return false;
    if (areNew == Button::No && mayBeMissing) {
        Button areCorrected = Button::No;
        if (areMostGone)
            areCorrected = askCarefully(
                "Are they the old cells, with corrected barcodes? \"No\" brings the old barcodes back.",
                Button::Cancel);
        if (areCorrected == Button::No)
            bringBackStored();
        if (areCorrected != Button::Yes)
            return false;
    }
    if (!areMostGone)
        return true;
    if (areNew == Button::Yes) {
        if (!deleteStartNotes())
            return false;
        m_isStarted = false;
    }
    m_formedCells.clear();
    return true;
}

bool CellLoading::SaveTray()
{
    if (m_trayName.isEmpty())
        return true;
    if (!deleteStoredTray())
        return false;
    // A cell that was scanned twice leaves all later ones one place off, but some lots have one label for
    // all.
    if (const QString repeated = repeatedBarcodes(m_places);
        !repeated.isEmpty() && !platform::confirmCarefully(repeated + ". Store it so?"))
        return false;
    const auto regime = regimeToStore();
    if (!regime)
        return refuse(regime.error());
    // The server folder may be a share that isn't mounted: only what lies in it is made.
    if (!platform::folderExists(m_settings.ServerPath))
        return refuse("The server folder " + m_settings.ServerPath + " does not exist. Data not saved.");
    if (!confirmChangedCells())
        return false;
    const auto saved = platform::makeFolders(folder()).and_then(
        [&] { return formats::saveTrayLoadFile(fileOf(m_trayName), fileToStore(*regime)); });
    if (!saved)
        return refuse(saved.error() + " Data not saved.");
    m_traySaved = true;
    m_stored = m_places.cells;
    return true;
}

formats::TrayLoadFile CellLoading::fileToStore(const Regime &regime) const
{
    formats::TrayLoadFile file{.trayName = m_trayName,
                               .trayType = m_settings.TrayLayout,
                               .trayLayoutFile = m_settings.TrayLayoutFN,
                               .loadDateTime =
                                   platform::formatDateTime(u"yyyy-MM-dd HH:mm:ss.zzz", platform::now()),
                               .regimeName = regime.name,
                               .regimeProcedures = regime.procedures};
    for (int place = 0; const CellData &cell : m_places.cells) {
        if (cell.CellNum >= 0)
            file.cells.push_back(
                {cell.CellNum, place % m_places.columns, place / m_places.columns, cell.CellName});
        ++place;
    }
    return file;
}

void CellLoading::ClearTray()
{
    for (CellData &cell : m_places.cells)
        cell.CellName.clear();
    if (const int first = m_places.placeOf(1); first >= 0)
        m_current = first;
    m_trayName.clear();
    m_traySaved = true;
    m_replacesStored = false;
    m_startsOver = false;
    m_fillsGaps = false;
    m_ownRegime.reset();
    m_keepsRegime = false;
    m_formedCells.clear();
    m_stored.clear();
    m_isStarted = false;
}

// False when the tray should be saved first and can't be, or when the operator closes the question.
bool CellLoading::leaveTray(const char *occasion)
{
    if (m_traySaved)
        return true;
    const Button answer =
        platform::ask({.text = QString("The tray \"%1\" is not stored. Do you want to store it before %2?")
                                   .arg(m_trayName, occasion),
                       .severity = platform::Severity::Warning,
                       .buttons = {Button::Yes, Button::No, Button::Cancel}});
    return answer == Button::No || (answer == Button::Yes && SaveTray());
}

void CellLoading::Clear()
{
    if (leaveTray("clearing"))
        ClearTray();
}

bool CellLoading::mayClose()
{
    return leaveTray("closing this form");
}

} // namespace trayloader
