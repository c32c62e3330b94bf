#pragma once

#include "testing/windows/windows.h"

#include <QLineEdit>
#include <QTableView>
#include <QTest>

namespace test {

// Types into a cell of a table, and leaves it with Enter.
inline void enter(QWidget &form, const QString &grid, int row, int column, const QString &text)
{
    auto &view = child<QTableView>(form, grid);
    const QModelIndex cell = view.model()->index(row, column);
    view.scrollTo(cell);
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, view.visualRect(cell).center());
    press(form, Qt::Key_F2);
    if (auto *editor = qobject_cast<QLineEdit *>(form.focusWidget()))
        editor->selectAll(); // a list would take a key for a search
    if (text.isEmpty())
        press(form, Qt::Key_Delete);
    QTest::keyClicks(form.focusWidget(), text);
    press(form, Qt::Key_Return);
    processEventsFor(std::chrono::milliseconds(1)); // a table may sort itself
}

inline QString cellText(const QWidget &form, const QString &grid, int row, int column)
{
    return child<QTableView>(form, grid).model()->index(row, column).data().toString();
}

} // namespace test
