#include "widgets/views/table.h"

#include "widgets/fields/choicelist.h"
#include "widgets/fields/controls.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QStyledItemDelegate>

namespace widgets {
namespace {

// Keys only go through its entries, so that more than the first letter can be typed. What they leave is taken
// when the focus goes on, and at once what is chosen from the open list.
class CellList final : public ChoiceList
{
public:
    CellList() : ChoiceList("cellChoice", LetterSearch::Cell) {}
    bool isSearching() const { return m_isSearching; }

protected:
    bool event(QEvent *event) override
    {
        if (event->type() == QEvent::DeferredDelete) // there is no list afterwards
            return ChoiceList::event(event);
        const QScopedValueRollback searching(m_isSearching, true);
        return ChoiceList::event(event);
    }

private:
    bool m_isSearching = false;
};

class CellEditors final : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option,
                          const QModelIndex &index) const override
    {
        const QVariant choices = index.data(TableModel::ChoicesRole);
        if (!choices.isValid())
            return QStyledItemDelegate::createEditor(parent, option, index);
        auto *editor = new CellList;
        editor->addItems(choices.toStringList());
        editor->setParent(parent);
        auto *self = const_cast<CellEditors *>(this);
        connect(editor, &QComboBox::activated, self, [self, editor] {
            if (editor->isSearching())
                return;
            Q_EMIT self->commitData(editor);
            Q_EMIT self->closeEditor(editor);
        });
        return editor;
    }

    // Left to itself, a list would be as narrow as the text that it covers.
    void updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option,
                              const QModelIndex &index) const override
    {
        if (qobject_cast<QComboBox *>(editor))
            editor->setGeometry(option.rect);
        else
            QStyledItemDelegate::updateEditorGeometry(editor, option, index);
    }

    // A text that the list doesn't offer stays until something is chosen.
    void setEditorData(QWidget *editor, const QModelIndex &index) const override
    {
        if (auto *list = qobject_cast<QComboBox *>(editor))
            list->setCurrentIndex(list->findText(index.data(Qt::EditRole).toString()));
        else
            QStyledItemDelegate::setEditorData(editor, index);
    }

    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override
    {
        const auto *list = qobject_cast<QComboBox *>(editor);
        if (!list || list->currentIndex() >= 0)
            QStyledItemDelegate::setModelData(editor, model, index);
    }

protected:
    // Alt and a button's letter press it without taking the focus from here.
    bool eventFilter(QObject *editor, QEvent *event) override
    {
        if (event->type() == QEvent::ShortcutOverride
            && static_cast<QKeyEvent *>(event)->modifiers().testFlag(Qt::AltModifier))
            Q_EMIT commitData(qobject_cast<QWidget *>(editor));
        return QStyledItemDelegate::eventFilter(editor, event);
    }
};

QVariant colorOrNothing(const QColor &color)
{
    return color.isValid() ? QVariant(color) : QVariant();
}

// The Tab key in an editor goes on to the next cell that can be edited.
class TableView : public QTableView
{
protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override
    {
        const QModelIndex current = currentIndex();
        if (!current.isValid() || (action != MoveNext && action != MovePrevious))
            return QTableView::moveCursor(action, modifiers);
        const int columns = model()->columnCount();
        const int step = action == MoveNext ? 1 : -1;
        for (int cell = current.row() * columns + current.column() + step;
             cell >= 0 && cell < model()->rowCount() * columns; cell += step) {
            const QModelIndex next = model()->index(cell / columns, cell % columns);
            if (next.flags().testFlag(Qt::ItemIsEditable) && !isColumnHidden(next.column()))
                return next;
        }
        return current;
    }
};

} // namespace

TableModel::TableModel(std::vector<Column> columns, QObject *parent)
    : QAbstractTableModel(parent), m_columns(std::move(columns))
{}

void TableModel::refresh(int rows)
{
    const int before = rowCount();
    if (rows < before) {
        beginRemoveRows({}, rows, before - 1);
        m_rows.resize(rows);
        endRemoveRows();
    } else if (rows > before) {
        beginInsertRows({}, before, rows - 1);
        for (int row = before; row < rows; ++row) {
            std::vector<Cell> &cells = m_rows.emplace_back();
            for (const Column &column : m_columns)
                cells.push_back(column.cell(row));
        }
        endInsertRows();
    }
    for (int row = 0; row < std::min(rows, before); ++row)
        refreshRow(row);
}

void TableModel::refreshRow(int row)
{
    if (row < 0 || row >= rowCount())
        return;
    for (int column = 0; column < columnCount(); ++column) {
        Cell cell = m_columns[column].cell(row);
        if (cell == m_rows[row][column])
            continue;
        m_rows[row][column] = std::move(cell);
        Q_EMIT dataChanged(index(row, column), index(row, column));
    }
}

void TableModel::setTitle(int column, const QString &title)
{
    if (std::exchange(m_columns[column].title, title) != title)
        Q_EMIT headerDataChanged(Qt::Horizontal, column, column);
}

int TableModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(m_rows.size());
}

int TableModel::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : int(m_columns.size());
}

QVariant TableModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    const Column &column = m_columns[index.column()];
    const Cell &cell = m_rows[index.row()][index.column()];
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return cell.text;
    case Qt::ForegroundRole:
        if (cell.ground.isValid())
            return readableOn(cell.ground, cell.textColor.isValid() ? cell.textColor : Qt::black);
        return colorOrNothing(cell.textColor);
    case Qt::BackgroundRole:
        return colorOrNothing(cell.ground);
    case Qt::ToolTipRole:
        return cell.hint;
    case Qt::TextAlignmentRole:
        return int(column.alignment | Qt::AlignVCenter);
    case ChoicesRole:
        if (!column.choices || (column.hasChoices && !column.hasChoices(index.row())))
            return {};
        return column.choices(index.row());
    default:
        return {};
    }
}

QVariant TableModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation == Qt::Vertical || section < 0 || section >= columnCount())
        return QAbstractTableModel::headerData(section, orientation, role);
    if (role == Qt::DisplayRole)
        return m_columns[section].title;
    return role == WidestRole ? QVariant(m_columns[section].widest) : QVariant();
}

Qt::ItemFlags TableModel::flags(const QModelIndex &index) const
{
    const Column *column = index.isValid() ? &m_columns[index.column()] : nullptr;
    const bool editable = column && column->store && (!column->isEditable || column->isEditable(index.row()));
    return QAbstractTableModel::flags(index).setFlag(Qt::ItemIsEditable, editable);
}

bool TableModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (role != Qt::EditRole || !flags(index).testFlag(Qt::ItemIsEditable))
        return false;
    // Who only passes through a cell, such as with the Tab key, enters nothing.
    if (value.toString() == m_rows[index.row()][index.column()].text)
        return true;
    const bool stored = m_columns[index.column()].store(index.row(), value.toString());
    refreshRow(index.row());
    return stored;
}

QTableView *tableView(const QString &name, QAbstractItemModel *model)
{
    auto *view = new TableView;
    view->setObjectName(name);
    if (!model->parent())
        model->setParent(view);
    view->setModel(model);
    view->setItemDelegate(new CellEditors(view));
    view->setTabKeyNavigation(false);
    view->setWordWrap(false);
    view->setSelectionMode(QAbstractItemView::SingleSelection);
    view->setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);

    const QFontMetrics metrics = view->fontMetrics();
    const int padding = metrics.height() / 2;
    view->verticalHeader()->hide();
    view->verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    view->verticalHeader()->setDefaultSectionSize(metrics.height() + padding);
    view->horizontalHeader()->setHighlightSections(false);
    view->resizeColumnsToContents();
    for (int column = 0; column < model->columnCount(); ++column) {
        const QString widest = model->headerData(column, Qt::Horizontal, TableModel::WidestRole).toString();
        view->setColumnWidth(
            column, std::max(view->columnWidth(column), metrics.horizontalAdvance(widest) + 2 * padding));
    }
    return view;
}

void showAllColumns(QTableView &view, int rows)
{
    const int frame = 2 * view.frameWidth();
    view.setMinimumSize(view.horizontalHeader()->length() + view.verticalScrollBar()->sizeHint().width()
                            + frame,
                        view.horizontalHeader()->sizeHint().height()
                            + rows * view.verticalHeader()->defaultSectionSize() + frame);
    view.horizontalHeader()->setStretchLastSection(true);
}

} // namespace widgets
