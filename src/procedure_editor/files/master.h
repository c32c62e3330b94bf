#pragma once

#include "platform/result.h"
#include "platform/time/moment.h"

#include <functional>
#include <optional>
#include <vector>

// Keeps the local procedures, and the files that they refer to, equal to the laboratory's approved copies.
namespace editor {

struct ListedFile {
    QString FileName;
    QString FileDesc;
    platform::DateTime TimeStamp = 0;
    qint64 Size = 0;
};
using TProcData = std::vector<ListedFile>;

enum class SyncMark { None, Update, Removed };

struct SyncRow {
    std::optional<ListedFile> local, master;
    SyncMark mark = SyncMark::None;
};

// The master's files in their order, then those that only the local folder has.
std::vector<SyncRow> MarkUpdates(const TProcData &DataList, const TProcData &SyncList);

// For a typed character: the next row behind `current` whose local name begins with it, or else the place
// where such a name would stand.
int rowForKey(const std::vector<SyncRow> &rows, int current, QChar key);

struct FolderPair {
    QString local, master;
    std::vector<SyncRow> rows;

    int removals() const;
    Result<void> synchronize(SyncRow &row) const; // marked or not; a deleted file leaves an empty row
    Result<void> synchronizeMarked();             // stops at the first failure
};

struct MasterComparison {
    FolderPair procedures;
    std::vector<FolderPair> companions;

    int companionRemovals() const;
    Result<void> synchronizeAll();
};

// Told the share that is done; false gives up.
using ListingProgress = std::function<bool(double done)>;

// Names and descriptions only, of ListProcedureFiles().
TProcData listLocalProcedures();
// The ".000" and ".999" files, sorted.
TProcData listProcedures(const QString &folder, const ListingProgress &progress = {});
// A folder without procedures is a failure too: that is how a share looks while it isn't mounted.
Result<TProcData> listMasterProcedures(const QString &folder, const ListingProgress &progress = {});
bool holdsProcedures(const QString &folder);

// Regimes, CAN profiles, FRA set-ups and waveforms: a pair for each place that both sides know.
std::vector<FolderPair> compareCompanions(const QString &localProcedures, const QString &masterProcedures);

} // namespace editor
