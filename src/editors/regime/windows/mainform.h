/*
 * Declares the window of the regime editor, which keeps the edited list, its modified flag and the
 * file it was loaded from or last saved to side by side.
 */
#pragma once

#include "editors/regime/core/regimefile.h"
#include "editors/regime/windows/fileform.h"
#include "widgets/windows/openedfile.h"

namespace widgets {
class TableModel;
}

namespace regime {

// The window of `RegimePad`.
class Tb : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit Tb(Folders folders);

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void clear();
    void open() override;
    void save();
    void deleteFile();
    void insertProcedure();
    void removeProcedure();
    void moveProcedure(int by);

    bool mayLose(const QString &whenDoing) const;
    std::vector<FileEntry> regimes() const;
    std::vector<FileEntry> procedures() const;
    FileEntry procedureOf(const QString &name) const;
    void changed();
    int currentRow() const;
    void select(int row);

    const Folders m_folders;
    // In the order of the regime file; the index is also the table row.
    std::vector<FileEntry> m_procedures;
    // Set by changed(), and reset after a completed clear, open or save.
    bool Modified = false;
    widgets::OpenedFile m_opened;

    QLineEdit *NameEdit;
    widgets::TableModel *m_model;
    QTableView *RegimeGrid;
};

} // namespace regime
