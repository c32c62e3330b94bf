/*
 * Maps the steps and their slots to the rows of a grid and supplies the texts for it. GridLayout
 * works the rows out once from filledRows(), so it has to be built anew after an edit that changes
 * them; gridTexts() goes through such a layout cell by cell. countEntries() works on the slots
 * themselves, without a layout.
 */
#include "procedure_editor/editing/gridlayout.h"

#include "platform/texts/text.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/steps/procedure.h"
#include "procedure_editor/core/vocabulary/allowed.h"
#include "procedure_editor/core/vocabulary/ends.h"

namespace editor {
namespace {

struct Heading {
    const char *title, *hint;
};

// Looked up by the number of the column, so the order must be that of Column.
constexpr std::array<Heading, columnCount> headings = {{
    {"Step", "Step Number"},
    {"Type", "Step TYPE"},
    {"Mode", "Primary Control\nMode TYPE"},
    {"Value", "Primary Control\nMode VALUE"},
    {"Limit", "Secondary Control\nLimit TYPE"},
    {"Value", "Secondary Control\nLimit VALUE"},
    {"End Type", "Test Step End\nEnd TYPE"},
    {"Op", "Test Step End\nEnd Operand"},
    {"Value", "Step End\nEnd VALUE"},
    {"Goto", "Step End Condition\nGOTO Step if End Condition met"},
    {"Report Type", "Step Report\nReport TYPE"},
    {"Value", "Step Report\nReport VALUE"},
    {"Options", "Step Options\nRANGE (A, 1, 2, 3, or 4)\nInhibit Step Time Reset (Y/N)\n"
                "Inhibit Ahr/Whr reset (Y/N)\nCountdown Ahr/Wht (Y/N)"},
    {"Step Note (80 character maximum)", ""},
}};

bool isFilled(const TStepInfo &step, int slot)
{
    for (int column = int(Column::Type); column < int(Column::Note); ++column) {
        if (!platform::trim(CellText(step, 0, slot, Column(column))).isEmpty())
            return true;
    }
    return false;
}

} // namespace

int shownColumns()
{
    // The note is the last column, so its index is the count of those before it.
    return isFormationSystem() ? int(Column::Note) : columnCount;
}

QString columnTitle(Column column)
{
    return headings[size_t(column)].title;
}

QString columnHint(Column column)
{
    return headings[size_t(column)].hint;
}

QString shownText(const Steps &steps, CellPlace place)
{
    if (!place.isInStep())
        return {};
    const TStepInfo &step = steps[place.step];
    if (step.StepType == StepKind::None && place.column != Column::Step && place.column != Column::Note)
        return {};
    return platform::trim(CellText(step, place.step, place.slot, place.column));
}

int filledRows(const TStepInfo &step)
{
    // Searches from the bottom, so that gaps stay: with entries in slots 0 and 2 there are 3 rows.
    int rows = step.StepType == StepKind::None ? 1 : shownEnds;
    while (rows > 1 && !isFilled(step, rows - 1))
        --rows;
    return rows;
}

GridLayout::GridLayout(const Steps &steps)
{
    // In a full procedure there is no further step to offer, and the cap keeps the index inside
    // `steps`.
    const int newStep = std::min(ProcedureSteps(steps) + 1, MaxStepIndex(steps));
    for (int step = 0; step <= newStep; ++step) {
        m_firstRows.push_back(rows());
        // `<=` adds the empty row: 2 filled rows give the slots 0, 1 and 2.
        for (int slot = 0, filled = filledRows(steps[step]); slot <= filled; ++slot)
            m_places.push_back({step, slot});
    }
    // The closing entry lets rowOf() find the end of the last step, too.
    m_firstRows.push_back(rows());
}

CellPlace GridLayout::placeAt(int row, Column column) const
{
    CellPlace place = row >= 0 && row < rows() ? m_places[row] : CellPlace();
    place.column = column;
    return place;
}

int GridLayout::rowOf(CellPlace place) const
{
    // Needs a layout built from steps. The last entry of m_firstRows isn't a step, hence the 2.
    const int step = std::clamp(place.step, 0, int(m_firstRows.size()) - 2);
    // If a step has rows 4 to 6, slot 5 would be row 9, in a later step; it becomes 6.
    return std::min(m_firstRows[step] + place.slot, m_firstRows[step + 1] - 1);
}

QList<QStringList> gridTexts(const Steps &steps)
{
    const GridLayout layout(steps);
    QList<QStringList> texts(layout.rows() + 1);
    for (int column = 0; column < shownColumns(); ++column) {
        texts[0] << columnTitle(Column(column));
        for (int row = 0; row < layout.rows(); ++row)
            texts[row + 1] << shownText(steps, layout.placeAt(row, Column(column)));
    }
    return texts;
}

EntryCounts countEntries(const Steps &steps, int lastStep, int lastSlot)
{
    EntryCounts counts;
    for (int index = 0; index <= lastStep; ++index) {
        const TStepInfo &step = steps[index];
        int ends = 0;
        for (int slot = 0; slot <= (index == lastStep ? lastSlot : endSlots - 1); ++slot) {
            ends += boardEnds.contains(step.Ends[slot].EndType);
            counts.reports += slot < reportSlots && step.Reports[slot].RptType != ReportKind::None;
        }
        // A step that may have ends takes room for one even when it has none that counts: 0
        // becomes 1, while 3 stay 3.
        counts.ends += ends == 0 && !AllowedEndTypes(index, step.StepType).empty() ? 1 : ends;
    }
    return counts;
}

} // namespace editor
