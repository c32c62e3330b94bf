/*
 * Compares local folders with those of a master and brings the local side into line; files are
 * copied only from the master to here. MarkUpdates pairs two listings by name and marks each row,
 * and a FolderPair then copies or deletes row by row and updates the row once that has succeeded.
 * MasterComparison handles the procedures first and their companion folders after them. The first
 * failure ends the work, and what was done before it stays done.
 */
#include "procedure_editor/files/master.h"

#include "formats/procedure/reader.h"
#include "platform/files/files.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/files/filelists.h"

#include <QHash>

#include <numeric>

namespace editor {
namespace {

const QStringList procedureMasks = {"*.000", "*.999"};

QString pathIn(const QString &folder, const QString &name)
{
    return folder.endsWith(u'\\') || folder.endsWith(u'/') ? folder + name : folder + u'\\' + name;
}

QStringList namesIn(const QString &folder, const QStringList &masks)
{
    QStringList names;
    for (const QString &mask : masks)
        names << platform::findFiles(folder, mask);
    names.sort(Qt::CaseInsensitive);
    return names;
}

// A time or size that can't be read becomes 0, so the file is still listed.
ListedFile listed(const QString &folder, const QString &name)
{
    const QString path = pathIn(folder, name);
    return {.FileName = name,
            .TimeStamp = platform::fileTime(path).value_or(0),
            .Size = platform::fileSize(path).value_or(0)};
}

TProcData listFiles(const QString &folder, const QStringList &masks)
{
    TProcData files;
    for (const QString &name : namesIn(folder, masks))
        files.push_back(listed(folder, name));
    return files;
}

// Some file systems keep times only to two seconds.
bool areAlike(const ListedFile &a, const ListedFile &b)
{
    constexpr qint64 tolerance = 3;
    // Times are in days. Rounding to milliseconds first keeps a tiny error of the floating-point
    // number from costing a whole second. Whole seconds may differ by up to 2: 10 and 12 are
    // alike, 10 and 13 are not.
    const auto seconds = [](platform::DateTime time) { return qRound64(time * 86'400'000) / 1000; };
    return std::abs(seconds(a.TimeStamp) - seconds(b.TimeStamp)) < tolerance && a.Size == b.Size;
}

std::optional<QString> rootOf(const QString &procedureFolder)
{
    // Keeps what stands before the first "Procedur", with its separator: "C:\Trevik\Procedur"
    // gives "C:\Trevik\", to which a folder name can be added directly.
    const qsizetype at = procedureFolder.indexOf("Procedur", 0, Qt::CaseInsensitive);
    return at < 0 ? std::nullopt : std::optional(procedureFolder.first(at));
}

// A master without the folder, or one that can't be reached, must not delete all that is here.
FolderPair compare(const QString &local, const QString &master, const QStringList &masks)
{
    if (!platform::folderExists(master))
        return {local, master, {}};
    return {local, master, MarkUpdates(listFiles(local, masks), listFiles(master, masks))};
}

} // namespace

// The rows of the master come first, in its order, and those found only here follow as Removed. A
// file that only the master has is an Update without a local side.
std::vector<SyncRow> MarkUpdates(const TProcData &DataList, const TProcData &SyncList)
{
    QHash<QString, size_t> placeOf;
    // Runs backwards because a later insert replaces an earlier one: if names differ only in case,
    // the first of them is found.
    for (size_t place = DataList.size(); place-- > 0;)
        placeOf.insert(DataList[place].FileName.toCaseFolded(), place);

    std::vector<SyncRow> rows;
    std::vector<bool> onMaster(DataList.size());
    for (const ListedFile &master : SyncList) {
        // The reference holds only until the next row is added, so it must not be used beyond this
        // pass.
        SyncRow &row = rows.emplace_back(SyncRow{.master = master, .mark = SyncMark::Update});
        const auto found = placeOf.constFind(master.FileName.toCaseFolded());
        if (found == placeOf.cend())
            continue;
        onMaster[*found] = true;
        row.local = DataList[*found];
        if (areAlike(*row.local, master))
            row.mark = SyncMark::None;
    }
    for (size_t place = 0; place < DataList.size(); ++place) {
        if (!onMaster[place])
            rows.push_back({.local = DataList[place], .mark = SyncMark::Removed});
    }
    return rows;
}

int rowForKey(const std::vector<SyncRow> &rows, int current, QChar key)
{
    const auto count = int(rows.size());
    int nearest = 0;
    // Starts below the current row, wraps round and tries the current row last, so pressing a key
    // repeatedly walks through all files with that letter. Without a match, the last row whose
    // letter comes before the key is returned: for files A, C and F, "D" gives row 1. No rows give
    // 0.
    for (int step = 1; step <= count; ++step) {
        const int row = (current + step) % count;
        if (!rows[row].local)
            continue;
        const QChar first = rows[row].local->FileName.front().toUpper();
        if (first == key.toUpper())
            return row;
        if (first < key.toUpper())
            nearest = std::max(nearest, row);
    }
    return nearest;
}

int FolderPair::removals() const
{
    return int(std::ranges::count(rows, SyncMark::Removed, &SyncRow::mark));
}

Result<void> FolderPair::synchronize(SyncRow &row) const
{
    // A file that the master lacks is deleted here. The row is then emptied, so calling this again
    // for it does nothing.
    if (!row.master) {
        if (!row.local)
            return {};
        return platform::removeFile(pathIn(local, row.local->FileName)).map([&] { row = {}; });
    }
    if (!platform::folderExists(local))
        return failure("Cannot find " + local);
    // The local spelling of the name wins, so a master file that differs only in case goes to the
    // name that is already here.
    const QString name = row.local.value_or(*row.master).FileName;
    if (row.mark == SyncMark::Update && row.local && row.local->TimeStamp > row.master->TimeStamp) {
        // It was edited here, and nothing else holds that work.
        if (const auto kept = platform::copyFile(pathIn(local, name), pathIn(local, name + ".OLD")); !kept)
            return kept;
    }
    // The row changes only after a successful copy. After a failure it keeps its mark and can be
    // tried again.
    return platform::copyFile(pathIn(master, row.master->FileName), pathIn(local, name)).map([&] {
        row.local = row.master;
        row.local->FileName = name;
        row.mark = SyncMark::None;
    });
}

Result<void> FolderPair::synchronizeMarked()
{
    // MarkUpdates puts the removals last, so going backwards carries them out before the copies.
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        if (row->mark == SyncMark::None)
            continue;
        if (const auto done = synchronize(*row); !done)
            return done;
    }
    return {};
}

int MasterComparison::companionRemovals() const
{
    return std::transform_reduce(companions.begin(), companions.end(), 0, std::plus(),
                                 std::mem_fn(&FolderPair::removals));
}

Result<void> MasterComparison::synchronizeAll()
{
    Result<void> done = procedures.synchronizeMarked();
    for (FolderPair &place : companions) {
        // synchronize refuses to copy into a missing folder, so it is made first, but only if
        // there are rows to handle. After a failure the remaining companions are skipped.
        if (done && !place.rows.empty())
            done = platform::makeFolders(place.local).and_then([&] { return place.synchronizeMarked(); });
    }
    return done;
}

TProcData listLocalProcedures()
{
    TProcData files;
    // Only name and description are filled in. Times and sizes aren't read, so this list is not
    // one for MarkUpdates.
    for (const QString &name : ListProcedureFiles())
        files.push_back({name, formats::ReadProcDescFast(pathIn(systemSettings().ProcPath, name))});
    return files;
}

TProcData listProcedures(const QString &folder, const ListingProgress &progress)
{
    const QStringList names = namesIn(folder, procedureMasks);
    TProcData files;
    for (const QString &name : names) {
        // Progress is reported before each file is read: four files give 0, 0.25, 0.5 and 0.75. If
        // the callback returns false, the files listed so far are returned.
        if (progress && !progress(double(files.size()) / double(names.size())))
            break;
        files.emplace_back(listed(folder, name)).FileDesc = formats::ReadProcDescFast(pathIn(folder, name));
    }
    return files;
}

// An unreachable or empty master is a failure and not an empty list, which in MarkUpdates would
// mark every local file as Removed.
Result<TProcData> listMasterProcedures(const QString &folder, const ListingProgress &progress)
{
    if (!platform::folderExists(folder))
        return failure(QString("The master folder %1 cannot be reached.").arg(folder));
    TProcData files = listProcedures(folder, progress);
    if (files.empty())
        return failure(QString("The master folder %1 holds no procedures.").arg(folder));
    return files;
}

bool holdsProcedures(const QString &folder)
{
    return !namesIn(folder, procedureMasks).isEmpty();
}

std::vector<FolderPair> compareCompanions(const QString &localProcedures, const QString &masterProcedures)
{
    std::vector pairs = {
        compare(pathIn(localProcedures, "RegimeFiles"), pathIn(masterProcedures, "RegimeFiles"), {"*.QRF"})};
    // The regime files lie inside the procedure folder and are compared in any case. The other
    // folders lie beside it and are left out unless both roots can be found.
    const auto local = rootOf(localProcedures), master = rootOf(masterProcedures);
    if (local && master) {
        pairs.push_back(compare(*local + "CAN", *master + "CAN", {"*.CAN", "*.dbc"}));
        pairs.push_back(compare(*local + "FRA", *master + "FRA", {"*.EDA", "*.FRA", "*.modulab"}));
        pairs.push_back(compare(*local + "Waveforms", *master + "Waveforms", {"*.QWF"}));
    }
    return pairs;
}

} // namespace editor
