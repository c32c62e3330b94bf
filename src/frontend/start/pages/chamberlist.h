#pragma once

#include "widgets/fields/choicelist.h"

namespace frontend::start {

// The chambers that no channel holds. Locked until a procedure needs one.
class ChamberList : public widgets::ChoiceList
{
public:
    explicit ChamberList(const QString &name);

    void LoadEVCombo();
    void setNeeded(bool needed);
    // For a test that has its chamber already.
    void setKept(bool kept);

    int number() const { return currentData().toInt(); } // 0: none is chosen

private:
    void showState();

    bool m_needed = false;
    bool m_kept = false;
};

} // namespace frontend::start
