#pragma once

#include "procedure_editor/core/values/cells.h"

#include <QStringList>

namespace editor {

struct CellPlace {
    int step = -1; // none below the row for a new step
    int slot = 0;
    Column column = Column::Step;

    bool isInStep() const { return step >= 0; }
    bool operator==(const CellPlace &) const = default;
};

// A formation system has no note column: its notes hold the grade profile.
int shownColumns();
QString columnTitle(Column column);
QString columnHint(Column column);

// As the grid shows it: a step without a type has only its number and its note.
QString shownText(const Steps &steps, CellPlace place);
int filledRows(const TStepInfo &step); // at least one

// Which row of the grid shows which slot. Each step has its filled rows and an empty one for a new entry;
// behind the last step comes the row for a new step. Rows count from 0, without the header.
class GridLayout
{
public:
    GridLayout() = default;
    explicit GridLayout(const Steps &steps);

    int rows() const { return int(m_places.size()); }
    CellPlace placeAt(int row, Column column) const;
    int rowOf(CellPlace place) const; // the nearest row, when that one is gone

private:
    std::vector<CellPlace> m_places;
    std::vector<int> m_firstRows; // of each step, and of what follows the last
};

// The header and every row.
QList<QStringList> gridTexts(const Steps &steps);

struct EntryCounts {
    int ends = 0, reports = 0;
};
// What takes room on the control board, from the first step up to and including the slot.
EntryCounts countEntries(const Steps &steps, int lastStep, int lastSlot = endSlots - 1);

} // namespace editor
