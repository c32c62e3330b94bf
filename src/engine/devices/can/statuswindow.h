#pragma once

#include "engine/devices/can/frametable.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

class QLabel;
class QLineEdit;
class QSpinBox;

namespace widgets {
class TableModel;
}

namespace engine::devices {

// "CAN Status": what all buses carry, and the signals of one position. Only while the link runs.
class TTvkCANForm : public widgets::Dialog
{
public:
    TTvkCANForm();

private:
    struct RawRow {
        int position;
        TCANRegData frame;
        QString period;
    };

    QWidget *makeRawGrid();
    QWidget *makeDetails();
    void refresh();
    void RefreshCANRawGrid();
    void refreshDetails();
    int chosenPosition() const;

    std::vector<RawRow> m_rows;
    widgets::TableModel *m_raw = nullptr;
    widgets::TableModel *m_details = nullptr;
    QSpinBox *CANPosSE = nullptr;
    QLineEdit *ProfEdit = nullptr;
    QLineEdit *CommentEdit = nullptr;
    QLabel *QLbl = nullptr;
    QPushButton *MsgBtn = nullptr;
    widgets::WindowSlot m_messages;
};

} // namespace engine::devices
