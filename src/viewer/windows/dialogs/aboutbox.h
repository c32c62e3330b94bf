#pragma once

#include "widgets/windows/dialog.h"

namespace viewer {

class TAboutBox : public widgets::Dialog
{
public:
    explicit TAboutBox(QWidget *parent);
};

} // namespace viewer
