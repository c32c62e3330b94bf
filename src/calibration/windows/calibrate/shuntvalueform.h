#pragma once

#include "calibration/core/session.h"
#include "widgets/windows/dialog.h"

class QLineEdit;

namespace calibration {

// "Get Shunt Value"
class TShuntValueForm final : public widgets::Dialog
{
    Q_OBJECT

public:
    TShuntValueForm(Session &session, QWidget *parent);

    // 0 for what is no number.
    double FastShuntValue() const;

private:
    void measure();

    Session &m_session;
    QLineEdit *m_value;
    QPushButton *m_measure;
    Sequence m_steps;
};

} // namespace calibration
