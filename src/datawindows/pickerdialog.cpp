#include "datawindows/pickerdialog.h"

#include "widgets/fields/controls.h"

#include <QListWidget>

namespace datawindows {

TDataFilePickerDlg::TDataFilePickerDlg(const QStringList &lines, const QString &caption, QWidget *parent)
    : Dialog("DataFilePickerDlg", caption, parent), DataFileListBox(new QListWidget)
{
    add(widgets::label("Label1", caption));
    add(DataFileListBox, 1)->setObjectName("DataFileListBox");
    DataFileListBox->addItems(lines);
    connect(DataFileListBox, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
    addOkCancel();
    resize(fontMetrics().averageCharWidth() * 110, fontMetrics().height() * 17);
}

std::optional<int> TDataFilePickerDlg::pick(int proposed)
{
    if (DataFileListBox->count() == 1)
        return 0;
    DataFileListBox->setCurrentRow(proposed);
    return widgets::runModal(*this) ? std::optional(DataFileListBox->currentRow()) : std::nullopt;
}

} // namespace datawindows
