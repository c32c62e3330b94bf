#pragma once

#include "datamgmt/reports/dialog/reportpart.h"
#include "widgets/windows/dialog.h"

class QCheckBox;
class QComboBox;
class QGridLayout;
class QPushButton;

namespace datamgmt {

// The operator picks one of the reports and its data files, and edits what that report lets him edit.
class TCustomReportDlg : public widgets::Dialog
{
public:
    TCustomReportDlg(Shell &shell, std::vector<ReportKind> kinds, QWidget *parent);

    // Of the report for which "Print" has closed the dialog.
    void print();

private:
    void ReportComboBoxChange();
    void Button1Click();
    void Button2Click();
    void takeFiles(const QStringList &chosen);
    void PrintBtnClick();
    const ReportKind *chosenKind() const;

    Shell &m_shell;
    const std::vector<ReportKind> m_kinds;
    QComboBox *m_reports;
    QPushButton *m_selectFiles, *m_addSelection, *m_print;
    QCheckBox *m_preview;
    QGridLayout *m_room;          // of the parts
    ReportPart *m_part = nullptr; // of the chosen report
};

} // namespace datamgmt
