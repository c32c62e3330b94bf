#pragma once

#include "calibration/core/steps.h"
#include "widgets/windows/dialog.h"

namespace calibration {

// "Auxiliary Save": whether the new values of one input come into force now.
class TAuxSaveForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TAuxSaveForm(const Take<bool> &answered, QWidget *parent);
};

} // namespace calibration
