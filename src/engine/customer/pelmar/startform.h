#pragma once

#include "widgets/windows/dialog.h"

class QLineEdit;

namespace engine::customer {

// Starts one channel with a procedure, a serial number and a comment.
class TPelmarStartForm : public widgets::Dialog
{
public:
    // `LastProcedure` outlives the window.
    TPelmarStartForm(int ChannelToStart, QString &LastProcedure, QWidget *parent);

private:
    bool StartTestPelmar();

    int m_channel;
    QString &m_lastProcedure;
    QLineEdit *m_procedure, *m_serial, *m_comment;
};

} // namespace engine::customer
