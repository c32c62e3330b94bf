/*
 * Presents the steps of a procedure as table cells. The model keeps only the layout, which maps
 * rows to steps and slots, and the loop level of each step; data reads the rest from the procedure
 * on request. Since it holds a reference and isn't told of changes, UpdateGrid has to be called
 * after each one, or the layout no longer fits the steps.
 */
#include "procedure_editor/windows/grid/gridmodel.h"

#include "procedure_editor/editing/celleditor.h"
#include "procedure_editor/windows/settings/fonts.h"
#include "widgets/fields/controls.h"

#include <QGuiApplication>
#include <QPalette>

namespace editor {

GridModel::GridModel(const Procedure &procedure, QObject *parent)
    : QAbstractTableModel(parent), m_procedure(procedure)
{
    UpdateGrid();
}

void GridModel::UpdateGrid()
{
    constexpr int leastRows = 48, spareRows = 16;
    // The former layout is kept for moveMarks, which needs it to find out what a marked row used
    // to show.
    const GridLayout before = std::exchange(m_layout, GridLayout(m_procedure.StepInfo));
    m_loopLevels = StepFont(m_procedure.StepInfo);
    // There are at least 48 rows and 16 spare ones: 20 used rows give 48, 40 give 56. The number
    // only grows, so rows are never removed from the view.
    if (const int rows = std::max(leastRows, m_layout.rows() + spareRows); rows > m_rows) {
        beginInsertRows({}, m_rows, rows - 1);
        m_rows = rows;
        endInsertRows();
    }
    moveMarks(before);
    Q_EMIT dataChanged(index(0, 0), index(m_rows - 1, columnCount() - 1));
}

// What is marked moves with its lines.
void GridModel::moveMarks(const GridLayout &before)
{
    // Views keep their selection and current cell as persistent indexes. Each is translated from
    // its old row to a place and from there to the new row; marks on blank rows stay where they
    // are.
    Q_EMIT layoutAboutToBeChanged({}, VerticalSortHint);
    const QModelIndexList marks = persistentIndexList();
    QModelIndexList moved;
    for (const QModelIndex &mark : marks) {
        const CellPlace place = before.placeAt(mark.row(), Column(mark.column()));
        moved << (place.isInStep() ? indexOf(place) : mark);
    }
    changePersistentIndexList(marks, moved);
    Q_EMIT layoutChanged({}, VerticalSortHint);
}

CellPlace GridModel::placeOf(const QModelIndex &index) const
{
    // An invalid index has column -1, which is no Column, so 0 is taken instead.
    return m_layout.placeAt(index.row(), Column(std::max(index.column(), 0)));
}

QModelIndex GridModel::indexOf(CellPlace place) const
{
    return index(m_layout.rowOf(place), int(place.column));
}

int GridModel::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : editor::columnCount;
}

QVariant GridModel::data(const QModelIndex &index, int role) const
{
    const CellPlace place = placeOf(index);
    const auto font = [&]() -> const FontSetting & {
        // Blank rows have no step, so the lookups by step below must not be reached for them.
        if (!place.isInStep())
            return gridSettings().CellFont;
        return cellFont(m_loopLevels[place.step],
                        CellHasError(m_procedure.StepError[place.step], place.slot, place.column));
    };
    switch (role) {
    case Qt::DisplayRole:
        return shownText(m_procedure.StepInfo, place);
    case Qt::FontRole:
        return screenFont(font());
    case Qt::ForegroundRole:
        return colorOf(font());
    case Qt::BackgroundRole:
        return QColor(isChannelSafety(m_procedure.StepInfo, place) ? Qt::cyan : Qt::white);
    case Qt::TextAlignmentRole: {
        const bool isLeft = place.column == Column::Step || place.column == Column::Note;
        return int(Qt::AlignVCenter | (isLeft ? Qt::AlignLeft : Qt::AlignHCenter));
    }
    case Qt::ToolTipRole:
        return columnHint(place.column);
    default:
        return {};
    }
}

QVariant GridModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation == Qt::Vertical)
        return {};
    switch (role) {
    case Qt::DisplayRole:
        return columnTitle(Column(section));
    case Qt::ToolTipRole:
        return columnHint(Column(section));
    case Qt::FontRole:
        return screenFont(gridSettings().HeaderFont);
    case Qt::ForegroundRole:
        return widgets::readableOn(QGuiApplication::palette().color(QPalette::Button),
                                   colorOf(gridSettings().HeaderFont));
    default:
        return {};
    }
}

} // namespace editor
