/*
 * Declares the dialog part that owns the loaded record and ties it to its widgets. takeFiles comes
 * first, since takeEntries and print work on the record it loads.
 */
#pragma once

#include "datamgmt/reports/dialog/reportpart.h"
#include "datamgmt/reports/endoftest/reportdata.h"

class QComboBox;
class QLabel;
class QLineEdit;
class QTableView;

namespace widgets {
class NumberField;
class TableModel;
} // namespace widgets

namespace datamgmt {

// Shows what was read, and lets the operator edit its header before it is printed.
class EndOfTestPart : public ReportPart
{
public:
    explicit EndOfTestPart(Shell &shell);

    bool takeFiles(const QStringList &files) override;
    bool takeEntries() override;
    void print(bool preview, QWidget *parent) override;

private:
    QWidget *makeHeader();
    QTableView *makeTable();
    std::optional<TReportData> load(std::optional<double> TestEndV = {});
    void UpdateDisplay();
    void showTable();

    // The table's cell functions refer to this object, so it is assigned to as a whole but stays
    // in place.
    TReportData m_data;
    // Each field with the member it shows and fills.
    std::vector<std::pair<QLineEdit *, QString TReportData::*>> m_texts;
    std::vector<std::pair<QLabel *, std::function<QString()>>> m_labels;
    widgets::NumberField *m_testEndV, *m_testTemp;
    QComboBox *m_reportType;
    widgets::TableModel *m_model;
    QTableView *m_table;
};

} // namespace datamgmt
