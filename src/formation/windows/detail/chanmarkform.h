#pragma once

#include "formation/windows/common/shell.h"
#include "formation/windows/detail/cellgrid.h"
#include "formation/windows/openings.h"
#include "widgets/windows/dialog.h"

#include <set>

namespace formation {

// "Mark empty or bad channels": they are not started. An empty one stays out of the next start only, a bad
// one until it is marked well again.
class TChanMarkForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TChanMarkForm(Shell &shell, const TrayData &tray, Openings::Marks marks, CellGrid::Numbers numbers,
                  QWidget *parent);

    std::vector<FormationSystem::Mark> marks() const;

private:
    QWidget *legend() const;
    void mark(bool empty, bool bad);

    std::set<int> m_empty, m_bad; // channels of the tester
    CellGrid *MarkUpGrid;
};

// Tells the operator when the tray's layout can't be read. `numbers`: as its cells are called elsewhere.
void markChannels(Shell &shell, QWidget *parent, TrayPlace place, Openings::Marks marks,
                  CellGrid::Numbers numbers = CellGrid::Scramble);

} // namespace formation
