#pragma once

#include "utilities/problemreport/core/report.h"
#include "widgets/windows/dialog.h"

#include <atomic>
#include <thread>

class QLabel;
class QLineEdit;
class QPlainTextEdit;
class QProgressBar;
class QTableView;

namespace widgets {
class TableModel;
} // namespace widgets

namespace problemreport {

// Collects what the maker's support needs to judge a problem, and packs it into one file.
class TReportProblemForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TReportProblemForm(TesterSystem system);
    ~TReportProblemForm() override;

    void bringUp(); // above all other windows, until the mouse comes
    void reject() override;

protected:
    void enterEvent(QEnterEvent *event) override;

private:
    QWidget *makeFileTable();
    QWidget *makePeople();
    void addFile();
    void removeFile();
    void showFiles();
    void showRemovable();
    void ClearForm();
    Problem enteredProblem() const;
    bool ValidateUserInputs(const Problem &problem);
    void refuse(const Fault &fault);
    void createReport();
    void finishReport(const Result<std::optional<QString>> &outcome, const QString &contact);
    void showBuilding(bool building);
    void locateReport();
    void close();

    const TesterSystem m_system;
    std::vector<DataFile> m_files;
    QString m_startFolder;
    QString ReportFileName;
    std::atomic<bool> Cancel = false;
    bool m_isBuilding = false;

    QPlainTextEdit *DescMemo;
    QLineEdit *TvkContactEdit;
    widgets::TableModel *m_table;
    QTableView *Grid;
    QLabel *SizeLbl;
    QPushButton *RemoveBtn;
    QLineEdit *CustNameEdit, *SerialNumEdit, *JobNumEdit;
    QLineEdit *RptNameEdit, *RptPhoneEdit, *RptEmailEdit;
    QLabel *StatLbl;
    QProgressBar *Progress;
    QPushButton *RptBtn, *LocFileBtn, *CloseBtn;
    std::jthread m_worker; // the last member: it ends before the others go
};

} // namespace problemreport
