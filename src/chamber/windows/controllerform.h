#pragma once

#include "chamber/core/controller.h"
#include "widgets/views/coloredlog.h"
#include "widgets/views/table.h"

#include <QLabel>
#include <QMainWindow>
#include <QTimer>

namespace chamber {

// The controller's window: its chambers, and what it has to say.
class TTrevikEVcontrollerForm : public QMainWindow
{
    Q_OBJECT

public:
    explicit TTrevikEVcontrollerForm(std::unique_ptr<Controller> controller);

    Controller &controller() const { return *m_controller; }

    // For the controls of a single type, see typecontrols.h.
    void addPanel(QWidget *panel);                     // between the chambers and the list
    void setConfig(const std::function<void()> &open); // the menu "Config"
    std::function<void(int chamber)> onDoubleClick;
    std::function<bool()> mayClose = [] { return true; };

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    std::vector<widgets::Column> columns();
    void refresh();

    std::unique_ptr<Controller> m_controller;
    std::vector<Chamber::Status> m_chambers;
    int m_firstChamber = 1;
    widgets::TableModel *m_model;
    QTableView *m_grid;
    QLabel *m_lamp, *m_queueStatus;
    widgets::ColoredLog *m_lines;
    QTimer m_timer;
};

} // namespace chamber
