#pragma once

#include "engine/dialogs/firing/firing.h"

#include <QWidget>

class QLabel;
class QLineEdit;

namespace engine::dialogs::firing {

// The lamp of the fire button, the column of states and the pulse that was measured.
class StatusPanel : public QWidget
{
public:
    StatusPanel();

    void display(const Firing &firing);

private:
    QString groundOf(int row, const Firing &firing) const;

    QLabel *m_lamp;
    std::vector<QLabel *> m_rows;
    QWidget *m_actualPulse;
    QLineEdit *m_voltage, *m_current, *m_time;
    bool FlashON = false;
};

} // namespace engine::dialogs::firing
