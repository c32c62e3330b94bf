#pragma once

#include "labels/sheets/sheetfields.h"
#include "widgets/windows/dialog.h"

namespace trayloader {

// The labels of new trays.
class TPrintLabelsForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TPrintLabelsForm(QWidget *parent);
};

} // namespace trayloader
