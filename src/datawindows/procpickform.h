#pragma once

#include "widgets/windows/dialog.h"

class QTableView;

namespace datawindows {

struct ProcedureFile {
    QString name;
    QString description;
};

// The list of procedures from which the operator picks one, or several.
class TProcPickForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TProcPickForm(std::vector<ProcedureFile> procedures, QWidget *parent = nullptr);

    // Their file names; none when the dialog is cancelled.
    QString pickOne();
    QStringList pickSeveral();

private:
    QStringList pick(bool several);

    const std::vector<ProcedureFile> m_procedures;
    bool MultiSelect = false;
    QTableView *ProcStringGrid;
};

} // namespace datawindows
