#pragma once

#include "utilities/sysevents/core/eventtable.h"
#include "widgets/windows/dialog.h"

class QLineEdit;

namespace sysevents {

// Stays open from one find to the next.
class TFindDialog : public widgets::Dialog
{
    Q_OBJECT

public:
    TFindDialog(const FindData &last, QWidget *parent);

Q_SIGNALS:
    void asked(const FindData &wanted, Direction direction);

private:
    FindData wanted() const;

    QLineEdit *m_board, *m_channel, *m_type, *m_code;
};

} // namespace sysevents
