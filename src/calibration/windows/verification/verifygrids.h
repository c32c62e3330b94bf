#pragma once

#include "calibration/core/reports/verifygrades.h"

#include <QAbstractTableModel>
#include <QTabWidget>

class QTableView;

namespace calibration {

// The four reports. A full tester has thousands of records, so a cell gets its text when it is shown.
class VerifyGrids : public QTabWidget
{
    Q_OBJECT

public:
    VerifyGrids();

    void show(const VerifyDisplay &display, std::vector<GradedRecord> graded,
              std::vector<QStringList> summary);
    const std::vector<GradedRecord> &graded() const { return m_graded; }

private:
    class Rows;
    class Summary;

    void fitColumns();

    std::vector<GradedRecord> m_graded;
    std::vector<Rows *> m_grids;
    std::vector<QTableView *> m_views;
    Summary *m_summary;
};

} // namespace calibration
