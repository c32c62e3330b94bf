#pragma once

#include "viewer/core/files/survey.h"
#include "widgets/views/table.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/filedialogs.h"

namespace viewer {

class RowFollower;

// A row for each of many files.
class TSearchFilesForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TSearchFilesForm(widgets::FileRequest request, QWidget *parent);

    // Asks for files and reads them; false when there is none.
    bool Add1Click();

Q_SIGNALS:
    void fileChosen(const QString &path);
    void procedureAsked(const QString &path);

private:
    void makeGrid();
    void makeMenus();
    void sortBy(int column);
    const survey::Line &selected() const;
    bool checkValid() const;
    void Openfilelocation1Click();

    const widgets::FileRequest m_request;
    std::vector<survey::Line> m_lines;
    bool LoHigh = false; // the last sort ascended
    widgets::TableModel *m_model = nullptr;
    QTableView *m_grid = nullptr;
    RowFollower *m_follower = nullptr;
};

} // namespace viewer
