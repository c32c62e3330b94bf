#pragma once

#include "formation/core/files/commandfiles.h"
#include "formation/core/formationsystem.h"
#include "formats/formation/formationfile.h"

namespace formation {

// A formation file is active while its tray runs, then unprocessed until its cells are graded, then archived.
QString activeFormationFolder(const QString &systemFolder);
QString unprocessedFormationFolder(const QString &systemFolder);
QString archivedFormationFolder(const QString &systemFolder);
// Copies of the data files of stopped channels, for the grading.
QString stoppedDataFolder(const QString &systemFolder);

bool hasActiveTrays(const QString &systemFolder);
bool hasFormationFile(const QString &systemFolder, const QString &fileName); // in whichever of them

struct ChannelRange {
    int first = 0, end = 0; // `end` is behind the last one
};
// Of the tests that the tester holds, and of the trays that run, as their formation files say. For one that
// can't be read the layout tells, or else any channel may be in use.
std::vector<ChannelRange> channelsInUse(const TShellSettings &settings, const formats::TSystemLayout &layout);

// The formation file of a tray that is about to start, whole but for the states of its cells. Without a grade
// profile that can be read the cells get no grade, and `warning` says so.
struct ComposedTray {
    formats::FormationFile file;
    std::vector<int> cells; // from the layout row by row: the channels in the order in which they start
    QString warning;
};
Result<ComposedTray> composeTray(const TShellSettings &settings, const formats::TTrayPos &place,
                                 const TrayStart &start);

// Refuses a name that was ever used. `cells` are kept until their command files are written.
StartOutcome storeNewTray(const TShellSettings &settings, const formats::FormationFile &file,
                          const QString &testName, const std::vector<CellStart> &cells);

// A tray that was running before the shell knew its place: when the last shell ended, or without a layout.
struct ActiveTray {
    TrayPlace place;
    TrayRun run;                     // only TestName when the file can't be read
    std::optional<quint16> Combined; // of its place, which a damaged tray layout no longer tells
    int firstChannel = 0;            // 0 when the file doesn't say
    std::vector<formats::TFormCellStatus> cells;
    std::vector<CellStart> unstarted;
    QString problem;
};
std::vector<ActiveTray> findActiveTrays(const TShellSettings &settings, const formats::TSystemLayout &layout);

// Hands the formation file over to be graded.
Result<void> finishFormationFile(const QString &systemFolder, const QString &fileName,
                                 const std::vector<formats::TFormCellStatus> &cells);

// A channel without data has nothing to copy. Those of its tray's test may be in the archive already.
Result<void> copyChannelData(const TShellSettings &settings, int channel, const QString &testName);

} // namespace formation
