#pragma once

#include "widgets/windows/dialog.h"

#include <optional>
#include <vector>

class QLineEdit;
class QTableView;

namespace regime {

struct FileEntry {
    QString name;
    QString description; // of a procedure
};

class TFileForm : public widgets::Dialog
{
    Q_OBJECT

public:
    enum class Use { OpenRegime, SaveRegime, DeleteRegime, InsertProcedure };

    // `name` is proposed for saving.
    TFileForm(Use use, std::vector<FileEntry> files, const QString &name, QWidget *parent);

    // Nothing when it is cancelled, or there was nothing to choose. The name to save under is as it was
    // typed.
    std::optional<FileEntry> choose();

private:
    const std::vector<FileEntry> m_files;
    QTableView *FileGrid;
    QLineEdit *FNameEdit = nullptr; // only for saving
};

} // namespace regime
