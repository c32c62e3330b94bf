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
    QString unsaved() const; // its name

private:
    void leaveBoard();
    void ShowBoard();
    boards::BoardSettings chosenSettings() const;
    void SaveBoardBtnClick();
    void refuse(const boards::TimingRefusal &refusal);

    boards::BoardForm *m_form;
    int m_board = 0; // the shown one
    boards::BoardSettings m_saved;
};

} // namespace engine::dialogs
