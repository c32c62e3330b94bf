#pragma once

#include "editors/waveform/core/compression.h"

// What the user does to a block of levels. The texts come as they were typed; a failure is what to tell, and
// has changed nothing unless it says so.
namespace waveform {

struct SelectionTexts {
    bool singleLevel = false;
    QString from, to;
};

struct LevelBlock {
    std::size_t begin = 0, end = 0;
};
Result<LevelBlock> selectLevels(const SelectionTexts &texts, std::size_t count);
// The same for the command that sets modes, which words its refusals otherwise.
Result<LevelBlock> selectLevelsForMode(const SelectionTexts &texts, std::size_t count);

// Fails for a block that begins or ends within a row of merged levels: the rest of them would stay unchanged,
// and be a new row. `count` is that of the levels behind the rows.
Result<void> checkWholeRows(LevelBlock block, const ProcessedLevels &shown, std::size_t count);

Result<void> applyNumber(Levels &levels, const QString &number);

struct ModeEdit {
    char mode = 0;
    QString value, increment;
    const SpecTexts *limits =
        nullptr; // on the newer systems: the level that exceeds them and those behind stay
};
Result<void> applyMode(Levels &levels, LevelBlock block, const ModeEdit &edit);
Result<void> clearMode(Levels &levels, LevelBlock block);
Result<void> applyType(Levels &levels, LevelBlock block, char type);
Result<void> applyLimit(Levels &levels, LevelBlock block, char limit, const QString &value);
Result<void> clearLimit(Levels &levels, LevelBlock block);
Result<void> applyDuration(Levels &levels, LevelBlock block, const QString &value, const QString &increment);
Result<void> applyEnd(Levels &levels, LevelBlock block, char type, char oper, const QString &value);
Result<void> clearEnd(Levels &levels, LevelBlock block);

struct ReportEdit {
    char report = 0;
    QString value;
    bool everySeconds = false; // or else every so many levels
    QString interval;
};
Result<void> applyReport(Levels &levels, LevelBlock block, const ReportEdit &edit);
Result<void> clearReport(Levels &levels, LevelBlock block);

Result<void> setRange(Levels &levels, LevelBlock block, quint8 range);
// Stops at a level that isn't whole; those before it have their new range.
Result<void> selectRanges(Levels &levels, LevelBlock block, const TChanSpec &spec);

} // namespace waveform
