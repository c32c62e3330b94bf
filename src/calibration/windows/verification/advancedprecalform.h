#pragma once

#include "calibration/core/session.h"
#include "widgets/windows/dialog.h"

class QSpinBox;

namespace widgets {
class NumberField;
}

namespace calibration {

// "Advanced Verify Settings": the criteria of each controller board.
class TAdvancedPreCalForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TAdvancedPreCalForm(Session &session, QWidget *parent);

private:
    QWidget *makeCriteria();
    QWidget *makeSwitches();
    bool takeOver(); // what is typed, for the board that is shown
    void showBoard(int board);
    void copyToAll();
    bool save();

    Session &m_session;
    AdvancedVerify m_edited;
    std::size_t m_board = 0;
    QSpinBox *m_boardNr;
    std::vector<std::pair<widgets::NumberField *, double TVerSet::*>> m_fields;
};

} // namespace calibration
