#pragma once

#include "widgets/windows/dialog.h"

class QLineEdit;

namespace formation {

// Asks for a length of time.
class TInputTime : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TInputTime(QWidget *parent);

    // False when the operator cancels; both are then empty.
    bool ask();

    double Hours = 0;
    QString SHours; // as it was typed

private:
    QLineEdit *TimeEdit;
};

} // namespace formation
