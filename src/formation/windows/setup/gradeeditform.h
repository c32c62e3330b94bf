#pragma once

#include "formation/windows/common/shell.h"
#include "widgets/windows/dialog.h"

class QLineEdit;
class QTableView;

namespace widgets {
class TableModel;
}

namespace formation {

// Makes and changes the profiles by which cells get their grades.
class TGradeEditForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TGradeEditForm(const QString &folder, QWidget *parent);

    void reject() override;

private:
    struct Limit {
        QString text; // as typed
        double capacity = 0;
    };

    QWidget *makeGrades();
    bool isGrade(const QString &typed) const;
    bool addGrade();
    void removeGrade();
    void openGrades();
    void save();
    void showSaved(const QString &path); // what the window has is now what the file has
    void refreshGrades();

    const QString m_folder;
    std::vector<Limit> m_limits; // in descending order
    bool Modified = false;
    QLineEdit *NameEdit, *DescEdit, *GradeEdit;
    widgets::TableModel *m_grades;
    QTableView *GradeGrid;
};

void editGrades(Shell &shell, QWidget *parent);

} // namespace formation
