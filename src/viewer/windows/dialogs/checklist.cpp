#include "viewer/windows/dialogs/checklist.h"

#include "widgets/views/table.h"

#include <QHeaderView>
#include <QPushButton>

namespace viewer {

// There may be a line for every record, so each is made when it is shown.
class TUnitTestForm::Lines : public QAbstractListModel
{
public:
    GridPtr grid;

    void setGrid(GridPtr given)
    {
        beginResetModel();
        grid = std::move(given);
        endResetModel();
    }
    int rowCount(const QModelIndex &parent) const override
    {
        return grid && !parent.isValid() ? int(grid->findingCount()) : 0;
    }
    QVariant data(const QModelIndex &index, int role) const override
    {
        return role == Qt::DisplayRole ? grid->findingText(index.row()) : QVariant();
    }
};

TUnitTestForm::TUnitTestForm(QWidget *parent)
    : Dialog("UnitTestForm", "Trevik Unit Test", parent), m_lines(new Lines)
{
    QTableView *Memo1 = add(widgets::tableView("Memo1", m_lines), 1);
    Memo1->horizontalHeader()->hide();
    Memo1->horizontalHeader()->setStretchLastSection(true);
    Memo1->setShowGrid(false);
    const auto Memo1Click = [this](const QModelIndex &line) {
        if (const auto row = line.isValid() ? m_lines->grid->flaggedRow(line.row()) : std::nullopt)
            Q_EMIT rowChosen(*row);
    };
    connect(Memo1, &QTableView::clicked, this, Memo1Click);
    connect(Memo1, &QTableView::activated, this, Memo1Click);
    const auto CloseBtnClick = [this] {
        setGrid(nullptr);
        close();
    };
    setEscapeButton(addButton("CloseBtn", "Close", CloseBtnClick, QDialogButtonBox::RejectRole));
    resize(fontMetrics().averageCharWidth() * 100, fontMetrics().height() * 22);
}

void TUnitTestForm::setGrid(GridPtr grid)
{
    m_lines->setGrid(std::move(grid));
}

} // namespace viewer
