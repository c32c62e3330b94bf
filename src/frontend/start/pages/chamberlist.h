#pragma once

#include "widgets/fields/choicelist.h"

namespace frontend::start {

// The chambers that no channel holds. Locked until a procedure needs one, or the test that goes on.
class ChamberList : public widgets::ChoiceList
{
public:
    explicit ChamberList(const QString &name);

    void LoadEVCombo();
    void setNeeded(bool byProcedure);
    // An archived test may go on in a subroutine that leaves the chamber to its caller.
    void setNeededByCaller(bool needed);
    bool isNeeded() const { return m_isNeeded; }
    // Chosen once it is needed: that in which the cell lies already, or none if it isn't free. Without a
    // number the only one that is.
    void propose(std::optional<int> number = {});
    // For a test that has its chamber already.
    void setKept(bool kept);

    int number() const { return currentData().toInt(); } // 0: none is chosen

private:
    void follow();
    void showState();

    int m_proposed = -1;
    bool m_byProcedure = false, m_byCaller = false;
    bool m_isNeeded = false;
    bool m_kept = false;
};

} // namespace frontend::start
