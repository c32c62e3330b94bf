#pragma once

#include "viewer/core/grid/grid.h"
#include "widgets/windows/dialog.h"

namespace viewer {

// The findings of the record and tolerance checks. It isn't modal: a click on a line leads to its row.
class TUnitTestForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TUnitTestForm(QWidget *parent);

    void setGrid(GridPtr grid); // null empties the list

Q_SIGNALS:
    void rowChosen(qsizetype row);

private:
    class Lines;

    Lines *m_lines;
};

} // namespace viewer
