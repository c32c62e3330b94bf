#pragma once

#include "testing/windows/windows.h"

#include <QTableView>

namespace test {

// Its cells, joined by "|".
inline QString rowText(const QWidget &window, const QString &table, int row)
{
    const QAbstractItemModel &model = *child<QTableView>(window, table).model();
    QStringList cells;
    for (int column = 0; column < model.columnCount(); ++column)
        cells << model.index(row, column).data().toString();
    return cells.join(u'|');
}

// Moves to the cell and enters the text. Whether it was taken.
inline bool enterCell(const QWidget &window, const QString &table, int row, int column, const QString &text)
{
    QTableView &view = child<QTableView>(window, table);
    view.setCurrentIndex(view.model()->index(row, column));
    return view.model()->setData(view.currentIndex(), text);
}

} // namespace test
