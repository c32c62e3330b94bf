/*
 * Builds a modal list from which the user picks one file, in variants decided by the Use given at
 * construction. The constructor fills the table from m_files and adds either a name field with a
 * save button or a single confirming button. choose() then runs the dialog and turns its end state
 * into a result; whether FNameEdit exists tells it which kind of dialog it was.
 */
#include "editors/regime/windows/fileform.h"

#include "platform/texts/text.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/lettersearch.h"
#include "widgets/views/table.h"

namespace regime {

TFileForm::TFileForm(Use use, std::vector<FileEntry> files, const QString &name, QWidget *parent)
    : Dialog("FileForm", "Select file", parent), m_files(std::move(files))
{
    const bool listsProcedures = use == Use::InsertProcedure;
    std::vector<widgets::Column> columns{
        {.title = listsProcedures ? "Procedure" : "Regime",
         .cell = [this](int row) { return widgets::Cell(m_files[size_t(row)].name); },
         .widest = QString(25, u'0')}};
    if (listsProcedures)
        columns.push_back(
            {.title = "Description",
             .cell = [this](int row) { return widgets::Cell(m_files[size_t(row)].description); },
             .widest = QString(50, u'0')});
    auto *model = new widgets::TableModel(std::move(columns));
    model->refresh(int(m_files.size()));
    FileGrid = add(widgets::tableView("FileGrid", model), 1);
    FileGrid->setSelectionBehavior(QAbstractItemView::SelectRows);
    // With no files this index is invalid, so no row becomes current and choose() later finds row
    // -1.
    FileGrid->setCurrentIndex(model->index(0, 0));
    widgets::showAllColumns(*FileGrid, 14);
    widgets::searchByTyping(*FileGrid);
    connect(FileGrid, &QTableView::doubleClicked, this, &QDialog::accept);

    if (use == Use::SaveRegime) {
        auto *form = new widgets::Form;
        FNameEdit = form->add("File name:", widgets::textField("FNameEdit", name));
        add(form);
        // The first click of a double click also arrives here, so a double click accepts with the
        // name of its row already in the field.
        connect(FileGrid, &QTableView::clicked, this,
                [this](const QModelIndex &cell) { FNameEdit->setText(m_files[size_t(cell.row())].name); });
        FNameEdit->setFocus();
        setEnterButton(addButton("SaveBtn", "&Save", [this] {
            if (!platform::trim(FNameEdit->text()).isEmpty())
                accept();
        }));
    } else {
        const bool deletes = use == Use::DeleteRegime;
        setEnterButton(
            addButton(deletes ? "DeleteBtn" : "SelectBtn", deletes ? "&Delete" : "&Select", [this] {
                // With an empty list the button still closes the dialog, and choose() then yields
                // nothing.
                if (FileGrid->currentIndex().isValid() || m_files.empty())
                    accept();
            }));
    }
    setEscapeButton(addButton("CancelBtn", "Cancel", [this] { reject(); }));
}

std::optional<FileEntry> TFileForm::choose()
{
    if (!widgets::runModal(*this))
        return std::nullopt;
    if (FNameEdit)
        return FileEntry{FNameEdit->text(), {}};
    const int row = FileGrid->currentIndex().row();
    return row < 0 ? std::nullopt : std::optional(m_files[size_t(row)]);
}

} // namespace regime
