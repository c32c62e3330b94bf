#pragma once

#include "widgets/windows/dialog.h"

#include <optional>

class QListWidget;

namespace datawindows {

// A list to choose one line from: a data file, or a section of one.
class TDataFilePickerDlg : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TDataFilePickerDlg(const QStringList &lines, const QString &caption = "Select a data file",
                                QWidget *parent = nullptr);

    // Nothing when it is cancelled, -1 for OK without a line. A single line is chosen without asking.
    std::optional<int> pick(int proposed = -1);

private:
    QListWidget *DataFileListBox;
};

} // namespace datawindows
