#pragma once

#include "widgets/windows/dialog.h"

class QLabel;

namespace datamgmt {

// The operator chooses the bitmap that stands in the head of a report.
class TImageForm : public widgets::Dialog
{
public:
    explicit TImageForm(QWidget *parent);

    // Kept while the program runs, however the window is closed.
    static inline QString ImagePath;

private:
    void BrowseBtnClick();
    void showImage();

    QLabel *m_image;
    QPushButton *m_ok;
};

} // namespace datamgmt
