#pragma once

#include "datamgmt/frame/table/datatable.h"
#include "widgets/windows/dialog.h"

class QMenu;

namespace datamgmt {

// Shows the numbers behind a chart, and saves, copies and prints them.
class TDataScopeC : public widgets::Dialog
{
public:
    // Saving starts in `folder`.
    TDataScopeC(DataTable table, const QString &folder, QWidget *parent);
    ~TDataScopeC() override;

private:
    class Model;

    QWidget *makeHeader();
    std::optional<QString> askName(const QString &ending);
    void SaveAsText();
    void SaveAsZPlot();
    void CopyToClipboard();
    void Print();
    void DeletePartlyEmptyRows();

    const DataTable m_table;
    const QString m_folder;
    std::vector<int> m_rows; // that are left
    Model *m_model;
};

} // namespace datamgmt
