#include "procedure_editor/windows/grid/proceduregrid.h"

#include "platform/messages.h"
#include "procedure_editor/core/vocabulary/names.h"
#include "procedure_editor/dialogs/celldialogs.h"
#include "procedure_editor/editing/entries.h"
#include "procedure_editor/windows/grid/incell.h"
#include "procedure_editor/windows/settings/fonts.h"

namespace editor {
namespace {

constexpr std::array<int, columnCount> firstWidths = {32, 64, 64, 64, 64, 64, 64,
                                                      42, 64, 42, 64, 64, 45, 180};

// The texts of a CAN message and of CAN limits are read in their dialogs.
bool widensItsColumn(const Steps &steps, CellPlace place)
{
    if (place.column == Column::ReportValue)
        return steps[place.step].Reports[place.slot].RptType != ReportKind::SendCan;
    return place.column != Column::LimitValue || steps[place.step].Limits[place.slot].Limit != LimitKind::Can;
}

} // namespace

ProcedureGrid::ProcedureGrid(Procedure &procedure)
    : m_procedure(procedure),
      m_model(new GridModel(procedure, this)),
      m_list(new ListEditor(viewport(), [this](int key) { endEditing(key); })),
      m_text(new TextEditor(viewport(), [this](int key) { endEditing(key); }))
{
    setObjectName("ProcedureGrid");
    setModel(m_model);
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
    connect(m_list, &QComboBox::currentTextChanged, this, [this](const QString &name) {
        if (m_editor && m_edited.column == Column::Type)
            Q_EMIT tip(stepTypeTip(StepTypeIndex(name)));
    });
    applySettings();
}

QRect ProcedureGrid::selectedBlock() const
{
    QRect block;
    for (const QItemSelectionRange &range : selectionModel()->selection())
        block |= QRect(range.left(), range.top(), range.width(), range.height());
    return block;
}

// Whatever keys are held down: Ctrl would extend the marking.
void ProcedureGrid::markOnly(QPoint cell)
{
    selectionModel()->setCurrentIndex(m_model->index(cell.y(), cell.x()),
                                      QItemSelectionModel::ClearAndSelect);
}

void ProcedureGrid::UpdateGrid()
{
    const CellPlace active = activeCell();
    m_model->UpdateGrid();
    if (active.isInStep() && activeCell() != active)
        markOnly({int(active.column), m_model->layout().rowOf(active)});
    widenVisibleColumns();
    Q_EMIT updated();
}

void ProcedureGrid::applySettings()
{
    setFont(screenFont(gridSettings().CellFont));
    setColumnHidden(int(Column::Note), shownColumns() < columnCount);
    verticalHeader()->setDefaultSectionSize(m_list->sizeHint().height());
    for (int column = 0; column < shownColumns(); ++column)
        setColumnWidth(column, std::max(columnWidth(column), horizontalHeader()->sectionSizeHint(column)));
    horizontalHeader()->viewport()->update();
    UpdateGrid();
}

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
    const int key = event->key();
    const bool asksToEdit =
        key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_F2 || key == Qt::Key_Space;
    const bool isCharacter = !event->text().isEmpty() && event->text().front().isPrint();
    if (!asksToEdit && !isCharacter)
        return QTableView::keyPressEvent(event);
    editActiveCell(true);
    if (m_editor && !asksToEdit)
        QApplication::sendEvent(m_editor, event);
}

// Tab leads from cell to cell, and leaves the grid behind the last one.
bool ProcedureGrid::focusNextPrevChild(bool next)
{
    const QModelIndex cell = currentIndex();
    const int place = cell.row() * shownColumns() + cell.column() + (next ? 1 : -1);
    if (!cell.isValid() || place < 0 || place >= m_model->rowCount() * shownColumns())
        return QTableView::focusNextPrevChild(next);
    setCurrentIndex(m_model->index(place / shownColumns(), place % shownColumns()));
    return true;
}

void ProcedureGrid::mousePressEvent(QMouseEvent *event)
{
    commitEditor();
    m_clickedActiveCell = indexAt(event->pos()) == currentIndex();
    QTableView::mousePressEvent(event);
}

void ProcedureGrid::mouseReleaseEvent(QMouseEvent *event)
{
    QTableView::mouseReleaseEvent(event);
    if (event->button() == Qt::LeftButton && !m_editor && indexAt(event->pos()) == currentIndex()
        && selectedBlock().size() == QSize(1, 1))
        editActiveCell(m_clickedActiveCell);
}

void ProcedureGrid::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTableView::currentChanged(current, previous);
    Q_EMIT activeCellChanged();
}

void ProcedureGrid::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    QTableView::selectionChanged(selected, deselected);
    Q_EMIT blockChanged();
}

void ProcedureGrid::scrollContentsBy(int dx, int dy)
{
    QTableView::scrollContentsBy(dx, dy);
    if (dy != 0)
        widenVisibleColumns();
    placeEditor();
}

void ProcedureGrid::updateGeometries()
{
    QTableView::updateGeometries();
    placeEditor();
}

void ProcedureGrid::resizeEvent(QResizeEvent *event)
{
    QTableView::resizeEvent(event);
    widenVisibleColumns();
}

void ProcedureGrid::editActiveCell(bool mayType)
{
    const CellPlace place = activeCell();
    if (storeOnlyChoice(m_procedure, place))
        return UpdateGrid();
    const CellEditor editor = editorFor(m_procedure.StepInfo, place);
    m_edited = place;
    m_existingValue = shownText(m_procedure.StepInfo, place);
    if (editor == CellEditor::List) {
        showList();
    } else if (editor == CellEditor::Typing && mayType) {
        m_text->setText(m_existingValue);
        m_text->selectAll();
        showEditor(m_text);
    } else if (editor != CellEditor::Typing && editor != CellEditor::None) {
        if (const auto stored = runCellDialog(window(), m_procedure, place, editor); !stored)
            Q_EMIT entryRefused(stored.error());
        UpdateGrid();
    }
}

void ProcedureGrid::showList()
{
    const EndKind end = m_procedure.StepInfo[m_edited.step].Ends[m_edited.slot].EndType;
    if (m_edited.column == Column::EndType)
        m_existingValue = EndTypeNames(end); // the cell of a CAN end shows its signal
    m_list->clear();
    m_list->addItems(choicesFor(m_procedure.StepInfo, m_edited));
    m_list->setCurrentIndex(m_list->findText(m_existingValue));
    showEditor(m_list);
}

void ProcedureGrid::showEditor(QWidget *editor)
{
    m_editor = editor;
    placeEditor();
    editor->show();
    editor->setFocus();
}

void ProcedureGrid::placeEditor()
{
    if (!m_editor)
        return;
    QRect cell = visualRect(m_model->indexOf(m_edited));
    if (m_editor == m_list) {
        cell.setWidth(std::max(cell.width(), m_list->sizeHint().width())); // the arrow takes room
        m_list->setMinimumWidth(cell.width()); // else it shrinks to its texts after a moment
    }
    m_editor->setGeometry(cell);
}

void ProcedureGrid::endEditing(int key)
{
    QWidget *editor = std::exchange(m_editor, nullptr);
    if (!editor)
        return;
    if (focusWidget() == editor && window()->focusWidget() == editor)
        setFocus();
    editor->hide();
    if (key != Qt::Key_Escape)
        store(editor);
    if (key == Qt::Key_Tab || key == Qt::Key_Backtab) {
        focusNextPrevChild(key == Qt::Key_Tab);
    } else if (key >= Qt::Key_Left && key <= Qt::Key_Down) {
        QKeyEvent arrow(QEvent::KeyPress, key, Qt::NoModifier);
        QTableView::keyPressEvent(&arrow);
    }
}

void ProcedureGrid::store(QWidget *editor)
{
    const QString text = editor == m_list ? m_list->currentText() : m_text->text();
    // What was refused may have become right: its type has changed since.
    const TStepError &errors = m_procedure.StepError[m_edited.step];
    const bool wasRefused = editor == m_text && CellHasError(errors, m_edited.slot, m_edited.column);
    if ((text == m_existingValue && !wasRefused) || (editor == m_list && text.isEmpty()))
        return;
    if (editor == m_text) {
        if (const auto stored = IsValidEntry(m_procedure, m_edited, text); !stored)
            Q_EMIT entryRefused(stored.error());
    } else if (const auto stored = UpdateComboChange(m_procedure, m_edited, text); !stored) {
        platform::notify({.text = stored.error(), .severity = platform::Severity::Warning});
    }
    UpdateGrid();
}

void ProcedureGrid::widenColumns(int firstRow, int lastRow)
{
    const int margins = 2 * style()->pixelMetric(QStyle::PM_FocusFrameHMargin) + 4;
    for (int column = 0; column < shownColumns(); ++column) {
        int width = columnWidth(column);
        for (int row = firstRow; row <= lastRow; ++row) {
            const QModelIndex cell = m_model->index(row, column);
            const QString text = cell.data().toString();
            if (!text.isEmpty() && widensItsColumn(m_procedure.StepInfo, m_model->placeOf(cell))) {
                const QFontMetrics metrics(cell.data(Qt::FontRole).value<QFont>());
                width = std::max(width, metrics.horizontalAdvance(text) + margins);
            }
        }
        setColumnWidth(column, width);
    }
}

void ProcedureGrid::widenVisibleColumns()
{
    const int lastRow = rowAt(viewport()->height() - 1);
    widenColumns(std::max(rowAt(0), 0), lastRow < 0 ? m_model->rowCount() - 1 : lastRow);
}

} // namespace editor
