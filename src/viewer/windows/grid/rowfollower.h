#pragma once

#include <QTableView>

namespace viewer {

// Makes a table select whole rows. The selection travels with the scroll bar, ten rows below the top, and
// nothing but the user moves the table sideways.
class RowFollower : public QObject
{
    Q_OBJECT

public:
    explicit RowFollower(QTableView *view);

    int selectedRow() const { return m_view->currentIndex().row(); }
    int topRow() const;
    void select(int row, int topRow);
    void jumpTo(int row);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void follow(int top);
    void setCurrent(int row);
    void reveal(const QModelIndex &current);

    QTableView *m_view;
    bool m_moving = false;
};

} // namespace viewer
