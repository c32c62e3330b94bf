#pragma once

#include <QWidget>

class QPushButton;

namespace widgets {
class TableModel;
}

namespace frontend {

// The technician's buttons, shown with ShowDebugButtons in Debug.ini. None asks for a right.
class ServicePanel : public QWidget
{
    Q_OBJECT

public:
    ServicePanel();

    // The fixtures have reported their buttons.
    void showDisplayButtons();

private:
    QWidget *makeButtonFrame();
    void toggleButtonFrame();

    QPushButton *m_toggle;
    widgets::TableModel *m_buttons = nullptr;
    QWidget *m_buttonFrame;
};

} // namespace frontend
