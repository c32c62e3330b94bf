/*
 * Answers questions about a grid: where a record is shown, what a finding says and which rows it
 * flags. Records and rows have separate indexes, because markers and samples take up rows as well;
 * rowOf leads from a record to its own row. The searches by countUpTo rest on rows and findings
 * being in the order of their records.
 */
#include "viewer/core/grid/grid.h"

#include "viewer/core/grid/endcodes.h"

namespace viewer {

std::optional<qsizetype> Grid::rowOf(quint32 record) const
{
    // A record's own row comes after its markers and samples, so it is the last one counted. For
    // rows of records 0, 1 and 1 the count up to 1 is 3, which gives row 2. If the record has no
    // row, the search ends at an earlier record or at -1, and the tests below reject it.
    const qsizetype row = rows.countUpTo(record, [](const Row &each) { return each.record; }) - 1;
    return row >= 0 && rows[row].record == record && rows[row].kind == Row::Own ? std::optional(row)
                                                                                : std::nullopt;
}

const Finding &Grid::finding(qsizetype line) const
{
    // The abnormal end is the line after the last finding. The line must be below findingCount(),
    // or an empty optional would be read.
    return line < findings.size() ? findings[line] : *abnormalEnd;
}

QString Grid::findingText(qsizetype line) const
{
    const Finding &found = finding(line);
    return found.text(store.records[found.record].RecNum, rowOf(found.subject()));
}

std::optional<qsizetype> Grid::flaggedRow(qsizetype line) const
{
    return finding(line).flagsRow() ? rowOf(finding(line).subject()) : std::nullopt;
}

bool Grid::isFlagged(qsizetype row) const
{
    if (!anyFlagged || rows[row].kind != Row::Own)
        return false;
    const quint32 record = rows[row].record;
    if (abnormalEnd && abnormalEnd->record == record)
        return true;
    // A finding is about the record at which it was made, or about the one before.
    const Findings &all = findings;
    // For record 7 the walk starts at the last finding made at 8 or before, and goes back until
    // one made before 7.
    for (qsizetype line = all.countUpTo(record + 1, &Finding::record) - 1;
         line >= 0 && all[line].record >= record; --line) {
        if (all[line].flagsRow() && all[line].subject() == record)
            return true;
    }
    return false;
}

QString Grid::statusLine() const
{
    const bool any = !store.records.isEmpty();
    return QString("%1 records; %2 data; %3 cycles; %4 columns; ")
        .arg(rows.isEmpty() ? 0 : store.records.last().RecNum)
        .arg(rows.size())
        .arg(any ? store.records.last().cycle() : 1)
        .arg(columns.size());
}

QString Grid::hintAt(qsizetype row, int column) const
{
    if (rows[row].isMarker())
        return {};
    if (columns[column].entry == entry::ESCode)
        return endCodeHint(recordAt(row).EndCode, store.file.header.FileType);
    return columns[column].entry == entry::SubRoutine ? store.sectionOf(rows[row].record).ProcName
                                                      : QString();
}

} // namespace viewer
