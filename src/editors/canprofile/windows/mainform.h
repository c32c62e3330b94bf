#pragma once

#include "editors/canprofile/core/signalrows.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/openedfile.h"

class QLineEdit;
class QModelIndex;
class QTableView;

namespace widgets {
class TableModel;
}

namespace canedit {

class TTvkCANEditForm : public widgets::Dialog
{
    Q_OBJECT

public:
    // `path` is opened when it is a profile.
    explicit TTvkCANEditForm(const QString &path = {});

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    QWidget *rowButtons();

    void open() override;
    void importDBC();
    void save();
    void ReadProfile(const QString &path);
    bool mayLose(const QString &whenDoing) const;
    bool runTest();
    bool mayLeaveOut(std::optional<size_t> row) const;

    void insertRow(size_t row);
    void deleteRow();
    void moveRow(int by);
    void order();
    void enterCell(const QModelIndex &cell);
    void editWriteData(const QModelIndex &cell);

    void showRows(SignalRows rows);
    void changed();
    void select(size_t row, Column column);
    size_t currentRow() const;

    QString m_rootFolder;
    SignalRows m_rows = SignalRows(1);
    bool Modified = false;
    widgets::OpenedFile m_opened;

    QLineEdit *m_name;
    QLineEdit *m_description;
    widgets::TableModel *m_model;
    QTableView *CANGrid;
};

} // namespace canedit
