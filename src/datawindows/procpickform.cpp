#include "datawindows/procpickform.h"

#include "widgets/fields/lettersearch.h"
#include "widgets/views/table.h"

namespace datawindows {

TProcPickForm::TProcPickForm(std::vector<ProcedureFile> procedures, QWidget *parent)
    : Dialog("ProcPickForm", "Select procedure", parent), m_procedures(std::move(procedures))
{
    auto *model = new widgets::TableModel(
        {{.title = "Procedure",
          .cell = [this](int row) { return widgets::Cell(m_procedures[size_t(row)].name); },
          .widest = QString(20, u'0')},
         {.title = "Description",
          .cell = [this](int row) { return widgets::Cell(m_procedures[size_t(row)].description); },
          .widest = QString(50, u'0')}});
    model->refresh(int(m_procedures.size()));
    ProcStringGrid = add(widgets::tableView("ProcStringGrid", model), 1);
    ProcStringGrid->setSelectionBehavior(QAbstractItemView::SelectRows);
    widgets::showAllColumns(*ProcStringGrid, 16);
    widgets::searchByTyping(*ProcStringGrid);
    connect(ProcStringGrid, &QTableView::doubleClicked, this, [this] {
        if (!MultiSelect)
            accept();
    });
    addOkCancel();
}

QString TProcPickForm::pickOne()
{
    return pick(false).value(0);
}

QStringList TProcPickForm::pickSeveral()
{
    return pick(true);
}

QStringList TProcPickForm::pick(bool several)
{
    MultiSelect = several;
    ProcStringGrid->setSelectionMode(several ? QAbstractItemView::ExtendedSelection
                                             : QAbstractItemView::SingleSelection);
    ProcStringGrid->clearSelection();
    if (!widgets::runModal(*this))
        return {};
    QModelIndexList rows = ProcStringGrid->selectionModel()->selectedRows(); // in the order of the clicks
    std::ranges::sort(rows, {}, &QModelIndex::row);
    QStringList names;
    for (const QModelIndex &row : rows)
        names += m_procedures[size_t(row.row())].name;
    return names;
}

} // namespace datawindows
