#pragma once

#include "calibration/core/session.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

class QLabel;

namespace calibration {

// "Activity": what the run has done, and how long it will still take.
class TCalRunningSummary : public widgets::Dialog
{
    Q_OBJECT

public:
    TCalRunningSummary(Session &session, QWidget *parent);

    void UpdateStats();

private:
    Session &m_session;
    widgets::TableModel *m_model;
    QTableView *m_view;
    QLabel *m_stats, *m_remaining;
};

} // namespace calibration
