/*
 * Shows graded verifications in three tables, for all, passing and failed channels, and a summary
 * in a fourth. show() takes over the records, and each Rows model keeps pointers to those that
 * belong to its grid, making a cell's text when a view asks for it. The records must therefore
 * stay in place until the next show() has given every model new ones. Columns are fitted for the
 * open page alone, and for another when it is opened.
 */
#include "calibration/windows/verification/verifygrids.h"

#include "widgets/views/table.h"

#include <QHeaderView>

namespace calibration {

class VerifyGrids::Rows final : public QAbstractTableModel
{
public:
    explicit Rows(VerifyGrid grid) : m_grid(grid) {}

    void show(const VerifyDisplay &display, const std::vector<GradedRecord> &graded)
    {
        beginResetModel();
        m_display = display;
        m_titles = titlesOf(display, m_grid);
        m_rows.clear();
        for (const GradedRecord &each : graded) {
            if (belongsTo(m_grid, each))
                m_rows.push_back(&each);
        }
        endResetModel();
    }

    int rowCount(const QModelIndex &parent = {}) const override
    {
        // An empty grid still reports one row, which holds the placeholder; show() below spreads
        // it over the full width.
        return parent.isValid() ? 0 : std::max(1, int(m_rows.size()));
    }
    int columnCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() ? 0 : int(m_titles.size());
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation == Qt::Horizontal && role == Qt::DisplayRole)
            return m_titles.value(section);
        return {};
    }
    QVariant data(const QModelIndex &index, int role) const override
    {
        if (role != Qt::DisplayRole)
            return {};
        // This test must come before the lookup: the placeholder's row 0 has no record behind it.
        if (m_rows.empty())
            return index.column() == 0 ? placeholderOf(m_grid) : QVariant();
        return cellOf(m_display, m_grid, *m_rows[std::size_t(index.row())], index.column());
    }
    bool isEmpty() const { return m_rows.empty(); }

private:
    const VerifyGrid m_grid;
    VerifyDisplay m_display;
    QStringList m_titles;
    std::vector<const GradedRecord *> m_rows;
};

class VerifyGrids::Summary final : public QAbstractTableModel
{
public:
    void show(std::vector<QStringList> rows)
    {
        beginResetModel();
        m_rows = std::move(rows);
        endResetModel();
    }

    int rowCount(const QModelIndex &parent = {}) const override
    {
        // The stored titles don't count as a row: 5 stored rows give 4 in the table. The test for
        // empty keeps the count from becoming -1 before the first show().
        return parent.isValid() || m_rows.empty() ? 0 : int(m_rows.size()) - 1;
    }
    int columnCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() || m_rows.empty() ? 0 : int(m_rows.front().size());
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        return orientation == Qt::Horizontal && role == Qt::DisplayRole && !m_rows.empty()
                   ? m_rows.front().value(section)
                   : QVariant();
    }
    QVariant data(const QModelIndex &index, int role) const override
    {
        // Steps over the titles, so table row 0 is stored row 1. The column count comes from the
        // titles, so every row must have at least as many cells as they do.
        return role == Qt::DisplayRole ? m_rows[std::size_t(index.row() + 1)][index.column()] : QVariant();
    }

private:
    std::vector<QStringList> m_rows; // the titles first
};

VerifyGrids::VerifyGrids() : m_summary(new Summary)
{
    setObjectName("PageControl2");
    for (const auto &[grid, name, title] : {std::tuple(VerifyGrid::All, "VerifyGrid", "All Channels"),
                                            {VerifyGrid::Passing, "PassingChsGrid", "Passing Channels"},
                                            {VerifyGrid::Failed, "FailedChsGrid", "Failed Channels"}}) {
        m_grids.push_back(new Rows(grid));
        m_views.push_back(widgets::tableView(name, m_grids.back()));
        m_views.back()->horizontalHeader()->setResizeContentsPrecision(0); // only what is seen
        addTab(m_views.back(), title);
    }
    addTab(widgets::tableView("SummaryGrid", m_summary), "Summary");
    connect(this, &QTabWidget::currentChanged, this, [this] { fitColumns(); });
}

void VerifyGrids::show(const VerifyDisplay &display, std::vector<GradedRecord> graded,
                       std::vector<QStringList> summary)
{
    std::swap(m_graded, graded); // the old ones live until no grid refers to them
    for (std::size_t index = 0; index < m_grids.size(); ++index) {
        m_grids[index]->show(display, m_graded);
        // A span left from an earlier empty result would stretch the first cell of a real record
        // across its whole row.
        m_views[index]->clearSpans();
        if (m_grids[index]->isEmpty())
            m_views[index]->setSpan(0, 0, 1, m_grids[index]->columnCount());
    }
    m_summary->show(std::move(summary));
    fitColumns();
}

void VerifyGrids::fitColumns()
{
    // Measuring columns costs time, so hidden pages wait for currentChanged. The cast gives null
    // while there is no page.
    if (auto *view = qobject_cast<QTableView *>(currentWidget()))
        view->resizeColumnsToContents();
}

} // namespace calibration
