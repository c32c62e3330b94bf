#pragma once

#include "widgets/fields/controls.h"
#include "widgets/windows/dialog.h"

#include <QProgressBar>

namespace viewer {

// Beside the main window while a file is read. It takes no focus: the rows that are there can be read
// meanwhile.
class TProgressForm : public widgets::Dialog
{
public:
    explicit TProgressForm(QWidget *parent)
        : Dialog("ProgressForm", "Progress", parent),
          ProgressLabel(add(widgets::label("ProgressLabel", "Reading File, Please Wait . . ."))),
          ProgressBar(add(new QProgressBar))
    {
        setAttribute(Qt::WA_ShowWithoutActivating);
        setWindowFlag(Qt::WindowDoesNotAcceptFocus);
        ProgressBar->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
    }

    QLabel *const ProgressLabel;
    QProgressBar *const ProgressBar;
};

} // namespace viewer
