#pragma once

#include "records/forward.h"

#include <QTableView>

namespace widgets {
class TableModel;
}

namespace frontend {

// The texts of the three "More" boxes.
QString stepLimitsText(const records::StepParam &step);
QString stepEndsText(const records::StepParam &step);
QString stepReportsText(const records::StepParam &step);

// The steps of the procedure that a channel runs, as its data file holds them.
class StepGrid : public QWidget
{
    Q_OBJECT

public:
    StepGrid();

    void LoadStepGrid(int channel);
    void clear();
    void HighlightStep(int step); // from 1

private:
    void showMore(const QModelIndex &cell);

    int m_channel = 0;
    int m_step = 0;
    std::vector<QStringList> m_rows;
    widgets::TableModel *m_model;
    QTableView *m_view;
};

} // namespace frontend
