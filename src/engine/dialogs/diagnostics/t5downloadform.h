#pragma once

#include "widgets/windows/dialog.h"

class QLineEdit;
class QProgressBar;

namespace engine::dialogs {

// Shows how far the reprogramming of a communication processor has come. Whoever does that fills it.
class TT5DownloadForm : public widgets::Dialog
{
public:
    TT5DownloadForm();

    QProgressBar *CommProgressBar, *ControlProgressBar; // 0 to 100
    QLineEdit *ActionEdit;
};

} // namespace engine::dialogs
