#pragma once

#include "platform/result.h"

#include <QStringList>

#include <span>
#include <vector>

// The prepared starts that wait for the operator, as the texts that he may still change.
namespace engine::dialogs {

struct StartRow {
    int channel = 0;
    QString preparedName; // tells this start from a later one on the same channel
    QString initCycle, numCycles, testName, cRate, gain, comment, parallelR;

    bool operator==(const StartRow &) const = default;
};

struct SheetColumn {
    QString title;
    QString StartRow::*text; // null: the channel's number
};

struct StartSheet {
    std::vector<SheetColumn> columns;
    std::vector<StartRow> rows;
    std::vector<StartRow> prepared; // the same, as they were before anybody changed them

    bool has(QString StartRow::*text) const;
    QString cell(int row, int column) const;
    bool holdsBack(int channel) const;
};

enum class Leads { Ignore, Two, Four };

struct NameSeries {
    QString stem;
    int first = 1;
    int digits = 3;
    Leads leads = Leads::Ignore;
    int conditioningDay = 0; // 0: none
};

QStringList gainTexts();

// Those that are left to the operator.
StartSheet sheetOfWaitingStarts(bool withParallelR);
// Whatever has been entered in an earlier sheet for starts that still wait as they were.
void keepEntries(StartSheet &sheet, const StartSheet &earlier);

void nameRow(StartRow &row, const QString &baseName);
void nameRows(std::span<StartRow> rows, const NameSeries &series);

// Stores the rows and lets the starts go on. After a refusal nothing has changed.
Result<void> confirmStarts(const StartSheet &sheet);
void cancelStarts(const StartSheet &sheet);

} // namespace engine::dialogs
