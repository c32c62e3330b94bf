#pragma once

#include "widgets/windows/dialog.h"

class QPlainTextEdit;

namespace widgets {
class TableModel;
}

namespace frontend {

// A row for each channel in a chamber, refreshed every second while it is shown. Not modal.
class EVMonitorForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit EVMonitorForm(QWidget *parent = nullptr);

    void refresh();

protected:
    void showEvent(QShowEvent *event) override;

private:
    void showComms(bool shown);

    std::vector<int> m_channels; // of the rows
    widgets::TableModel *m_model;
    QPlainTextEdit *m_comms;
    QPushButton *m_detailButton;
};

} // namespace frontend
