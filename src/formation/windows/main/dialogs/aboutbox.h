/*
 * A box about the program, filled completely by its constructor.
 */
#pragma once

#include "widgets/windows/dialog.h"

namespace formation {

class TAboutBox : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TAboutBox(QWidget *parent);
};

} // namespace formation
