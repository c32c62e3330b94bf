/*
 * Prepares settings and procedures for the editing tests and reads the result back as text.
 * installSystem replaces the global settings, enter fills a procedure through the functions that
 * handle list choices and typed entries, and rowsOf gives the shown cells in the same "|"
 * notation. cycling is built from calls of enter, so it passes the same checks as any entry.
 */
#pragma once

#include "procedure_editor/core/config/gridsettings.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/editing/celleditor.h"
#include "procedure_editor/editing/entries.h"
#include "testing/support.h"

namespace test {

inline void installSystem(int type = editor::systems::standard)
{
    // The settings are assigned as a whole: a field that isn't named here returns to its default,
    // and nothing set by an earlier test remains.
    editor::systemSettings() = {.TrevikPath = "C:\\Trevik",
                                .SystemPath = "C:\\Trevik\\System\\Lab1",
                                .ProcPath = "C:\\Trevik\\Procedur",
                                .FRAProcPath = "C:\\Trevik\\FRA",
                                .EVtype = 1,
                                .UseCAN = 1,
                                .SystemType = type};
    editor::gridSettings() = {.OpenProcPath = "C:\\Trevik\\Procedur", .SaveProcPath = "C:\\Trevik\\Procedur"};
    putFile("C:\\Trevik\\System\\Lab1\\System.ini", "");
    putFile("C:\\Trevik\\Procedur\\readme.txt", "");
}

// Fills cells from the left as the user would, from their lists or by typing: "Charge|Current|1.5". An empty
// entry passes its cell by. Steps count from 1, as in the grid.
inline void enter(editor::Procedure &procedure, int step, const QString &cells, int slot = 0,
                  editor::Column first = editor::Column::Type)
{
    using namespace editor;
    CellPlace place{step - 1, slot, first};
    for (const QString &text : cells.split(u'|')) {
        // The editor is asked for just before each cell is filled, when the entries to its left
        // are already in the procedure and can decide what this cell offers.
        if (!text.isEmpty() && editorFor(procedure.StepInfo, place) == CellEditor::List) {
            // A failed assertion leaves only this function: the remaining cells stay unfilled and
            // the calling test goes on.
            ASSERT_THAT(choicesFor(procedure.StepInfo, place), testing::Contains(text));
            must(UpdateComboChange(procedure, place, text));
        } else if (!text.isEmpty()) {
            must(IsValidEntry(procedure, place, text));
        }
        // Moves on for an empty entry too, which is how "Rest|||||Step Time" reaches the sixth
        // column from the type.
        place.column = Column(int(place.column) + 1);
    }
}

inline editor::Procedure cycling()
{
    editor::Procedure procedure;
    procedure.Description = "C/2 cycling";
    enter(procedure, 1, "Rest|||||Step Time||::5||Step Time|::1");
    enter(procedure, 2, "Do1");
    enter(procedure, 3, "Charge|Current|0.5C|Voltage|4.2|Current|<=|0.05||Step Time|:1:||CC-CV");
    // Fills the second row of step 3, starting at EndType, so that its first text lands in the end
    // column instead of the type column.
    enter(procedure, 3, "Step Time||3::|6|Voltage|0.01", 1, editor::Column::EndType);
    enter(procedure, 4, "Discharge|Current|1|||Voltage|<=|2.75||Voltage|0.01");
    enter(procedure, 5, "Loop1|||||||100");
    enter(procedure, 6, "End");
    return procedure;
}

// The rows of a step from its type on, without the empty cells at their ends.
inline QStringList rowsOf(const editor::Procedure &procedure, int step)
{
    QStringList rows;
    for (int slot = 0; slot < editor::filledRows(procedure.StepInfo[step - 1]); ++slot) {
        QString row;
        for (int column = 1; column < editor::columnCount; ++column)
            row += editor::shownText(procedure.StepInfo, {step - 1, slot, editor::Column(column)}) + u'|';
        // Only bars at the end go. Empty cells between filled ones keep theirs, so the position of
        // a text still tells its column.
        while (row.endsWith(u'|'))
            row.chop(1);
        rows << row;
    }
    return rows;
}

} // namespace test
