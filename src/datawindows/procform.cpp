#include "datawindows/procform.h"

#include "datastore/headertexts.h"
#include "datawindows/pickerdialog.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/windows/filedialogs.h"
#include "widgets/windows/longwork.h"

#include <QHeaderView>

namespace datawindows {

using namespace widgets;

namespace {

constexpr int defaultColumn = 64; // pixels

void tellFailure(const Result<void> &outcome)
{
    if (!outcome)
        platform::ask({.text = outcome.error(), .severity = platform::Severity::Error});
}

} // namespace

TProcForm::TProcForm(formats::TReadDataFile &ReadDataFile, int SelStep, const QString &ProcFolder,
                     QWidget *parent)
    : Dialog("ProcForm", "Test Procedure", parent),
      m_reader(ReadDataFile),
      m_selStep(SelStep),
      m_procFolder(ProcFolder)
{
    auto *form = add(new Form);
    DataFileNameEdit = form->add("Data File Name", readOnlyField("DataFileNameEdit"));
    ProcNameEdit = form->add("Test Procedure", readOnlyField("ProcNameEdit"));
    ProcDescEdit = form->add("Test Procedure Description", readOnlyField("ProcDescEdit"));
    ProcStringGrid = add(SetUpProcGrid(), 1);
    SaveBtn = addButton("SaveBtn", "&Save", [this] { SaveBtnClick(); });
    addButton("PrintBtn", "&Print", [this] { tellFailure(printProcedure(m_table)); });
    setEscapeButton(addButton(
        "CloseBtn", "&Close", [this] { accept(); }, QDialogButtonBox::RejectRole));

    resize(defaultColumn * 17, fontMetrics().height() * 36);
    showVersion(ProcType::Regular);
    ProcStringGrid->setFocus();
}

QTableView *TProcForm::SetUpProcGrid()
{
    std::vector<Column> columns;
    for (int column = 0; column < ProcedureTable::ColumnCount; ++column) {
        columns.push_back({.title = ProcedureTable::headings[column].text,
                           .cell = [this, column](int row) { return Cell(m_table.rows[row][column]); }});
    }
    m_model = new TableModel(std::move(columns));
    QTableView *grid = tableView("ProcStringGrid", m_model);
    grid->setSelectionBehavior(QAbstractItemView::SelectRows);
    grid->horizontalHeader()->setStretchLastSection(true);
    grid->verticalHeader()->setMinimumSectionSize(0);
    grid->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 2);
    if (m_reader.FileType() != formats::IndexedFile) {
        grid->setContextMenuPolicy(Qt::ActionsContextMenu);
        grid->addAction(
            action(this, {"Regularversion1", "Regular version"}, [this] { showVersion(ProcType::Regular); }));
        grid->addAction(action(this, {"Controllerboardversion1", "Controller board version"},
                               [this] { showVersion(ProcType::ControllerBoard); }));
    }
    return grid;
}

void TProcForm::showVersion(ProcType type)
{
    m_table = FillProcGrid(m_reader, type);
    DataFileNameEdit->setText(m_table.dataFileName);
    ProcNameEdit->setText(m_table.procName);
    ProcDescEdit->setText(m_table.procDesc);
    SaveBtn->setVisible(type == ProcType::Regular);
    m_model->refresh(int(m_table.rows.size()));
    ProcStringGrid->resizeColumnsToContents();
    for (int column = 0; column < ProcedureTable::ColumnCount; ++column) {
        const int least = qRound(defaultColumn * ProcedureTable::headings[column].width);
        ProcStringGrid->setColumnWidth(column, std::max(ProcStringGrid->columnWidth(column), least));
    }
    const auto selected = std::ranges::find_if(m_table.rows, [&](const auto &row) {
        return row[ProcedureTable::Step] == QString::number(m_selStep);
    });
    ProcStringGrid->selectRow(selected == m_table.rows.end() ? 0 : int(selected - m_table.rows.begin()));
}

void TProcForm::SaveBtnClick()
{
    // The name comes from the data file, and must not lead out of the folder.
    const QString name = platform::fileNameOf(m_table.procName);
    const std::optional<QString> path =
        chooseFileToSave(this, {.start = m_procFolder + '\\' + name,
                                .filters = {"Test procedure (*.000)", "All files (*)"},
                                .defaultSuffix = "000"});
    if (path)
        tellFailure(m_reader.SaveProcedureToFile(*path));
}

void pickProcedure(formats::TReadDataFile &reader, int SelStep, const QString &ProcFolder, QWidget *parent,
                   datastore::SectionLine lineOf)
{
    const auto lines = runLongWork(parent, "Reading File, Please Wait . . .",
                                   [&](Progress &) { return datastore::sectionLines(reader, lineOf); });
    if (!lines)
        return;
    if (const auto picked = TDataFilePickerDlg(*lines, "Select a test procedure", parent).pick()) {
        datastore::goToSection(reader, *picked);
        TProcForm form(reader, SelStep, ProcFolder, parent);
        runModal(form);
    }
}

} // namespace datawindows
