#pragma once

#include "calibration/core/session.h"
#include "widgets/windows/dialog.h"

class QLabel;

namespace calibration {

// Asks every board, and stays open while those that want their firmware get it.
class TDLForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TDLForm(Session &session, QWidget *parent);

    void reject() override;

protected:
    void showEvent(QShowEvent *event) override;

private:
    void serve(int board);

    Session &m_session;
    QLabel *m_status;
    QStringList m_faults;
};

} // namespace calibration
