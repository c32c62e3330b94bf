#pragma once

#include "datastore/headertexts.h"
#include "datawindows/proceduretable.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"

class QLineEdit;

namespace datawindows {

// Shows, saves and prints the procedure of the section at which the caller's reader stands.
class TProcForm : public widgets::Dialog
{
    Q_OBJECT

public:
    // `SelStep` 0 selects no step. Saving starts in `ProcFolder`.
    TProcForm(formats::TReadDataFile &ReadDataFile, int SelStep, const QString &ProcFolder,
              QWidget *parent = nullptr);

private:
    QTableView *SetUpProcGrid();
    void showVersion(ProcType type);
    void SaveBtnClick();

    formats::TReadDataFile &m_reader;
    const int m_selStep;
    const QString m_procFolder;
    ProcedureTable m_table;
    QLineEdit *DataFileNameEdit, *ProcNameEdit, *ProcDescEdit;
    widgets::TableModel *m_model = nullptr;
    QTableView *ProcStringGrid;
    QPushButton *SaveBtn;
};

// Shows the procedure of the section that the user picks. Nothing when the reading is cancelled.
void pickProcedure(formats::TReadDataFile &reader, int SelStep, const QString &ProcFolder, QWidget *parent,
                   datastore::SectionLine lineOf = datastore::sectionLine);

} // namespace datawindows
