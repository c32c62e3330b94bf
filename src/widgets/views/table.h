#pragma once

#include <QAbstractTableModel>
#include <QColor>
#include <QTableView>

#include <functional>

namespace widgets {

struct Cell {
    QString text;
    QColor textColor; // invalid: the theme's
    QColor ground;
    QString hint;

    Cell() = default;
    Cell(QString shown, QColor ink = {}, QColor paper = {}, QString tip = {})
        : text(std::move(shown)), textColor(ink), ground(paper), hint(std::move(tip))
    {}
    bool operator==(const Cell &) const = default;
};

struct Column {
    QString title;
    std::function<Cell(int row)> cell;
    // Makes the column editable. False refuses the text, and the cell keeps what it had.
    std::function<bool(int row, const QString &text)> store;
    // With `store`: a list to choose from in place of a text editor.
    std::function<QStringList(int row)> choices;
    std::function<bool(int row)> hasChoices = {}; // with `choices`, when only some of its cells have a list
    Qt::Alignment alignment = Qt::AlignLeft;
    QString widest;                          // the column starts wide enough for this text
    std::function<bool(int row)> isEditable; // with `store`, when only some of its cells are
};

// A table that asks its columns for the cells, and keeps them to know what changed. For a few thousand rows;
// whoever has millions writes a model that formats on demand, and shows it in the same view.
class TableModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    static constexpr int ChoicesRole = Qt::UserRole;    // a QStringList
    static constexpr int WidestRole = Qt::UserRole + 1; // of a column's header

    explicit TableModel(std::vector<Column> columns, QObject *parent = nullptr);

    // Asks for the cells again; the view hears only of those that changed, and keeps selection and place.
    void refresh(int rows);
    void refreshRow(int row);
    void setTitle(int column, const QString &title);

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;

private:
    std::vector<Column> m_columns;
    std::vector<std::vector<Cell>> m_rows;
};

// The look of every table, with the editors that the roles above ask for. Takes over a model without a
// parent.
QTableView *tableView(const QString &name, QAbstractItemModel *model);
// Makes the view at least wide enough for its columns, the last of which takes what is left, and high enough
// for `rows`.
void showAllColumns(QTableView &view, int rows = 8);

} // namespace widgets
