#pragma once

#include "boards/windows/boardform.h"

namespace engine::dialogs {

// One controller board at a time. Nothing but "Save Board" changes it.
class BoardSettingsTab : public QWidget
{
public:
    BoardSettingsTab();

    // What the edit permission guards.
    void EnableControls(bool Enabled) { m_form->setEditable(Enabled); }

private:
    void ShowBoard();
    boards::BoardSettings chosenSettings() const;
    void SaveBoardBtnClick();
    void refuse(const boards::TimingRefusal &refusal);

    boards::BoardForm *m_form;
};

} // namespace engine::dialogs
