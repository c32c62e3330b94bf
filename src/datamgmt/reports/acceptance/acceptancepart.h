#pragma once

#include "datamgmt/reports/acceptance/acceptancedata.h"
#include "datamgmt/reports/dialog/reportpart.h"

class QLabel;
class QLineEdit;

namespace widgets {
class TableModel;
}

namespace datamgmt {

// Shows what was read, and lets the operator edit the texts before they are printed.
class AcceptancePart : public ReportPart
{
public:
    explicit AcceptancePart(Shell &shell);

    bool takeFiles(const QStringList &files) override;
    bool takeEntries() override;
    void print(bool preview, QWidget *parent) override;

private:
    QWidget *makeHeader();
    QWidget *makeResults();
    void UpdateRpt8Data();

    THdrData m_data;
    std::vector<std::pair<QLineEdit *, QString THdrData::*>> m_texts;
    std::vector<std::pair<QLabel *, std::function<QString()>>> m_labels;
    widgets::TableModel *m_model;
};

} // namespace datamgmt
