/*
 * Turns keys and clicks into marked and opened cells of a procedure, and leaves the editing itself
 * to OpenCell. Its signals lead back here: left() ends the editing and may move on, stored()
 * refreshes the model and widens the columns. A mouse button acts on release, with m_click
 * carrying the kind of click from the press. m_isTypedInVain lasts from the first key that a cell
 * doesn't take until the cell changes, Tab is pressed or the grid is refreshed.
 */
#include "procedure_editor/windows/grid/proceduregrid.h"

#include "procedure_editor/windows/settings/fonts.h"

#include <QHeaderView>

namespace editor {
namespace {

// In pixels, and only to start with: applySettings() and widenColumns() make a column wider, but
// neither makes it narrower.
constexpr std::array<int, columnCount> firstWidths = {32, 64, 64, 64, 64, 64, 64,
                                                      42, 64, 42, 64, 64, 45, 180};

// The texts of a CAN message and of CAN limits are read in their dialogs.
bool widensItsColumn(const Steps &steps, CellPlace place)
{
    if (place.column == Column::ReportValue)
        return steps[place.step].Reports[place.slot].RptType != ReportKind::SendCan;
    return place.column != Column::LimitValue || steps[place.step].Limits[place.slot].Limit != LimitKind::Can;
}

bool isMultiple(const QRect &block)
{
    // An empty block has the width and height 0, so that nothing marked counts as a single cell.
    return block.width() > 1 || block.height() > 1;
}

bool isCharacter(const QKeyEvent &key)
{
    // Ctrl with a letter gives a control character, which isn't printable, so shortcuts go on to
    // the base class.
    return !key.text().isEmpty() && key.text().front().isPrint()
           && !key.modifiers().testFlag(Qt::AltModifier);
}

// An end that has got another type may have lost it.
bool lacksOper(const Steps &steps, CellPlace place)
{
    // Asked first, since place.step is used as an index below.
    if (!place.isInStep() || place.column != Column::EndValue)
        return false;
    const EndSlot &end = steps[place.step].Ends[place.slot];
    return end.EndType != noEnd && end.EndOp == Oper::None;
}

std::optional<OpenCell::Way> openedBy(const QKeyEvent &key)
{
    switch (key.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        return OpenCell::Whole;
    case Qt::Key_Down:
        return key.modifiers().testFlag(Qt::AltModifier) ? std::optional(OpenCell::Whole) : std::nullopt;
    case Qt::Key_F2:
        return OpenCell::GoingOn;
    default:
        return {};
    }
}

} // namespace

// m_open is made before the body runs, because the overrides for scrolling and geometry use it
// without asking whether it is there.
ProcedureGrid::ProcedureGrid(Procedure &procedure)
    : m_procedure(procedure),
      m_model(new GridModel(procedure, this)),
      m_open(new OpenCell(procedure, *m_model, *this))
{
    setObjectName("ProcedureGrid");
    setModel(m_model);
    // Keeps Qt's own cell editors closed; OpenCell opens its own.
    setEditTriggers(NoEditTriggers);
    setSelectionMode(ContiguousSelection);
    setTabKeyNavigation(false); // see focusNextPrevChild()
    setWordWrap(false);
    setHorizontalScrollMode(ScrollPerPixel);
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setSectionsClickable(false);
    for (int column = 0; column < columnCount; ++column)
        setColumnWidth(column, firstWidths[column]);
    connect(m_open, &OpenCell::left, this, &ProcedureGrid::endEditing);
    connect(m_open, &OpenCell::stored, this, &ProcedureGrid::UpdateGrid);
    connect(m_open, &OpenCell::refused, this, &ProcedureGrid::entryRefused);
    connect(m_open, &OpenCell::tip, this, &ProcedureGrid::tip);
    applySettings();
}

// Columns 2 to 3 of the rows 5 to 7 give QRect(2, 5, 2, 3). Without a marking the block is empty.
QRect ProcedureGrid::selectedBlock() const
{
    QRect block;
    for (const QItemSelectionRange &range : selectionModel()->selection())
        block |= QRect(range.left(), range.top(), range.width(), range.height());
    return block;
}

// Whatever keys are held down: Ctrl would extend the marking.
void ProcedureGrid::mark(QRect block)
{
    const QModelIndex first = m_model->index(block.top(), block.left());
    const QModelIndex last = m_model->index(block.bottom(), block.right());
    // For a moment this cell is marked alone, so selectionChanged() keeps it in m_firstMarked. The
    // next call extends the marking and leaves that as it is.
    selectionModel()->setCurrentIndex(first, QItemSelectionModel::ClearAndSelect);
    selectionModel()->select({first, last}, QItemSelectionModel::ClearAndSelect);
}

void ProcedureGrid::UpdateGrid()
{
    m_isTypedInVain = false;
    // The model comes before the widening, which measures the texts that it gives.
    m_model->UpdateGrid();
    widenVisibleColumns();
    Q_EMIT updated();
}

void ProcedureGrid::applySettings()
{
    setFont(screenFont(gridSettings().CellFont));
    setColumnHidden(int(Column::Note), shownColumns() < columnCount);
    // Needs the font set above: lineHeight() measures the list in the font of the grid.
    verticalHeader()->setDefaultSectionSize(m_open->lineHeight());
    for (int column = 0; column < shownColumns(); ++column)
        setColumnWidth(column, std::max(columnWidth(column), horizontalHeader()->sectionSizeHint(column)));
    horizontalHeader()->viewport()->update();
    UpdateGrid();
}

// Also widens the columns on the screen, and they stay that wide. A hidden column is not in the
// result.
QList<int> ProcedureGrid::fittedColumnWidths()
{
    widenColumns(0, m_model->layout().rows() - 1);
    QList<int> widths;
    for (int column = 0; column < shownColumns(); ++column)
        widths << columnWidth(column);
    return widths;
}

void ProcedureGrid::keyPressEvent(QKeyEvent *event)
{
    // A blank may belong to what is typed in vain.
    const auto way = m_isTypedInVain && event->key() == Qt::Key_Space ? std::nullopt : openedBy(*event);
    // A blank after a character typed in vain gets here without a way. It is printable, so it goes
    // to typeOver(), which stays silent then.
    if (!way && !isCharacter(*event))
        return QTableView::keyPressEvent(event);
    // Makes the cell from which the block was marked the active one, so that activeCell() below
    // means it.
    if (isMultiple(selectedBlock()))
        markOnly({m_firstMarked.column(), m_firstMarked.row()});
    if (way)
        m_open->open(activeCell(), *way);
    else
        typeOver(*event);
}

void ProcedureGrid::typeOver(QKeyEvent &first)
{
    const CellPlace place = activeCell();
    if (canBeTypedOver(m_procedure.StepInfo, place))
        return m_open->typeOver(place, first);
    // One message is enough for all that is typed in vain in this cell; the keys after the first
    // are swallowed.
    if (std::exchange(m_isTypedInVain, true))
        return;
    // Counts from 1 for the user: column 3 in row 0 is called "Column: 4, Row: 1".
    const QString cell =
        QString("this cell (Column: %1, Row: %2). ").arg(int(place.column) + 1).arg(currentIndex().row() + 1);
    const char inVain[] = "What is typed here is not in the procedure.";
    Q_EMIT entryRefused(
        hasEditor(place) ? "[Error]: Nothing can be typed in " + cell + "Press Enter to open its dialog."
        : lacksOper(m_procedure.StepInfo, place) ? "[Error]: Choose the operator in front of " + cell + inVain
                                                 : "[Error]: Nothing can be entered in " + cell + inVain);
}

bool ProcedureGrid::hasEditor(CellPlace place) const
{
    return editorFor(m_procedure.StepInfo, place) != CellEditor::None;
}

// Tab leads from cell to cell, and leaves the grid behind the last one. Who has typed in vain where nothing
// can be entered means the next text for this cell, too.
bool ProcedureGrid::focusNextPrevChild(bool next)
{
    // The flag is cleared here, so only the first Tab is swallowed and the next one moves on.
    if (std::exchange(m_isTypedInVain, false) && !hasEditor(activeCell()))
        return true;
    const QModelIndex cell = currentIndex();
    // Numbers the cells row by row. With 14 columns shown, Tab in row 2, column 13 gives 2 * 14 +
    // 13 + 1 = 42, which is row 3, column 0.
    const int place = cell.row() * shownColumns() + cell.column() + (next ? 1 : -1);
    if (!cell.isValid() || place < 0 || place >= m_model->rowCount() * shownColumns())
        return QTableView::focusNextPrevChild(next);
    setCurrentIndex(m_model->index(place / shownColumns(), place % shownColumns()));
    return true;
}

// What is open is stored by the release only: lines may move then, and a press means the cell that is seen.
void ProcedureGrid::mousePressEvent(QMouseEvent *event)
{
    m_click = event->button() == Qt::LeftButton ? Click::Single : Click::None;
    QTableView::mousePressEvent(event);
}

// Means the cell that the first click has marked. Another one may lie there by now.
void ProcedureGrid::mouseDoubleClickEvent(QMouseEvent *event)
{
    // The base class isn't called, so it can't mark the cell that is under the mouse now.
    m_click = event->button() == Qt::LeftButton ? Click::Double : Click::None;
}

void ProcedureGrid::mouseReleaseEvent(QMouseEvent *event)
{
    QTableView::mouseReleaseEvent(event);
    const Click click = std::exchange(m_click, Click::None);
    if (click == Click::None)
        return;
    // A single click counts only if it is released on the current cell, a double click wherever it
    // ends. After dragging over several cells nothing opens, but what was open is still stored.
    const bool isOnCell =
        !isMultiple(selectedBlock()) && (click == Click::Double || indexAt(event->pos()) == currentIndex());
    // Asked before commitEditor(), which would close the list. So the first click on a list cell
    // shows the arrow and the second one the names.
    if (isOnCell && m_open->hasArrowAt(activeCell()))
        m_open->showNames();
    else if (commitEditor() && isOnCell)
        m_open->open(activeCell(), click == Click::Double ? OpenCell::Whole : OpenCell::Clicked);
}

void ProcedureGrid::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTableView::currentChanged(current, previous);
    // The next cell gets a message of its own.
    m_isTypedInVain = false;
    Q_EMIT activeCellChanged();
}

void ProcedureGrid::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    QTableView::selectionChanged(selected, deselected);
    // A growing block leaves m_firstMarked at the cell where it began.
    if (const QModelIndexList marked = selectedIndexes(); marked.size() == 1)
        m_firstMarked = marked.front();
    Q_EMIT blockChanged();
}

void ProcedureGrid::scrollContentsBy(int dx, int dy)
{
    QTableView::scrollContentsBy(dx, dy);
    // Only scrolling up or down brings in rows that were not measured yet.
    if (dy != 0)
        widenVisibleColumns();
    m_open->follow();
}

void ProcedureGrid::updateGeometries()
{
    QTableView::updateGeometries();
    m_open->follow();
}

void ProcedureGrid::resizeEvent(QResizeEvent *event)
{
    QTableView::resizeEvent(event);
    widenVisibleColumns();
}

bool ProcedureGrid::endEditing(QKeyCombination key)
{
    if (!m_open->close(key.key() == Qt::Key_Escape)) {
        // place() still names the cell that was edited, even if its editor is closed by now.
        const QModelIndex cell = m_model->indexOf(m_open->place());
        markOnly({cell.column(), cell.row()});
        return false;
    }
    if (key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab) {
        // With an empty key, as from commitEditor(), neither branch applies and the marking stays.
        focusNextPrevChild(key.key() == Qt::Key_Tab);
    } else if (key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown) {
        // Qt numbers Home, End, the four arrows, PageUp and PageDown in a row. The key goes to
        // QTableView directly, as Alt+Down would open the cell again in keyPressEvent().
        QKeyEvent move(QEvent::KeyPress, key.key(), key.keyboardModifiers());
        QTableView::keyPressEvent(&move);
    }
    return true;
}

void ProcedureGrid::widenColumns(int firstRow, int lastRow)
{
    // With a frame margin of 3 this is 2 * 3 + 4 = 10, so a text 90 pixels wide needs a column of
    // 100.
    const int margins = 2 * style()->pixelMetric(QStyle::PM_FocusFrameHMargin) + 4;
    for (int column = 0; column < shownColumns(); ++column) {
        int width = columnWidth(column);
        for (int row = firstRow; row <= lastRow; ++row) {
            const QModelIndex cell = m_model->index(row, column);
            const QString text = cell.data().toString();
            if (!text.isEmpty() && widensItsColumn(m_procedure.StepInfo, m_model->placeOf(cell))) {
                // The font of this cell, as the model can give each its own.
                const QFontMetrics metrics(cell.data(Qt::FontRole).value<QFont>());
                width = std::max(width, metrics.horizontalAdvance(text) + margins);
            }
        }
        setColumnWidth(column, width);
    }
}

void ProcedureGrid::widenVisibleColumns()
{
    // rowAt() gives -1 where no row lies. If 10 rows end above the lower edge, the rows 0 to 9 are
    // measured; without any rows the range is empty.
    const int lastRow = rowAt(viewport()->height() - 1);
    widenColumns(std::max(rowAt(0), 0), lastRow < 0 ? m_model->rowCount() - 1 : lastRow);
}

} // namespace editor
