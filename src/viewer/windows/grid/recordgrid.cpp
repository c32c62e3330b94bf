/*
 * Shows a grid in a table view whose hidden column 0 is repeated by the row headers, so that it
 * stays in sight when the rest moves sideways. A new grid goes to the model first, then the
 * columns are fitted, and only then are selection and scroll position set, unless the model
 * reported that rows were merely added. Widths come from the column itself, from sampled texts or
 * from the user's last drag.
 */
#include "viewer/windows/grid/recordgrid.h"

#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

#include <QHeaderView>
#include <QProxyStyle>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QVBoxLayout>

namespace viewer {
namespace {

constexpr int hintPauseMs = 200, hintTimeMs = 7500;

// Answers the question for the wake-up delay itself and passes the others on to the base style.
class QuickHints final : public QProxyStyle
{
public:
    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                  QStyleHintReturn *data) const override
    {
        return hint == SH_ToolTip_WakeUpDelay ? hintPauseMs
                                              : QProxyStyle::styleHint(hint, option, widget, data);
    }
};

} // namespace

RecordGrid::RecordGrid()
    : m_model(new GridModel),
      VDataStringGrid(widgets::tableView("VDataStringGrid", m_model)),
      m_follower(new RowFollower(VDataStringGrid)),
      m_firstHeading(widgets::label("FirstHeading"))
{
    const auto fill = [](QWidget *frame, QWidget *content) {
        auto *layout = new QVBoxLayout(frame);
        layout->setContentsMargins({});
        layout->addWidget(content);
    };
    fill(this, VDataStringGrid);
    // The button is the one above the row headers, so the label laid into it heads column 0.
    fill(VDataStringGrid->findChild<QAbstractButton *>(), m_firstHeading); // the corner
    m_firstHeading->setAlignment(Qt::AlignCenter);

    auto *hints = new QuickHints;
    // A widget doesn't own the style set on it, so the parent has to keep this one alive and
    // delete it.
    hints->setParent(this);
    VDataStringGrid->viewport()->setStyle(hints);
    VDataStringGrid->setToolTipDuration(hintTimeMs);

    QHeaderView *rows = VDataStringGrid->verticalHeader();
    // A larger minimum could stretch the rows beyond the font height plus 3 set next.
    rows->setMinimumSectionSize(0);
    rows->setDefaultSectionSize(fontMetrics().height() + 3);
    rows->setHighlightSections(false);
    rows->setResizeContentsPrecision(0);
    VDataStringGrid->horizontalHeader()->setSectionsClickable(false);
    connect(VDataStringGrid->horizontalHeader(), &QHeaderView::sectionResized, this,
            [this](int column, int, int width) { noteDrag(column, width); });
}

void RecordGrid::setGrid(GridPtr grid, bool keepsPlace)
{
    // Fitting resizes sections, which also calls noteDrag; the flag keeps those widths from
    // counting as drags, and falls on the early return too.
    const QScopedValueRollback fitting(m_fitting, true);
    // Read before the model changes, which may lose the selection and the scroll position.
    const int row = m_follower->selectedRow(), top = m_follower->topRow();
    const int left = VDataStringGrid->horizontalScrollBar()->value();
    const bool grew = m_model->setGrid(std::move(grid));
    VDataStringGrid->verticalHeader()->setVisible(m_model->grid() != nullptr);
    if (!m_model->grid())
        return;
    VDataStringGrid->setColumnHidden(0, true);
    m_firstHeading->setText(m_model->headerData(0, Qt::Horizontal).toString());
    fitColumns(grew);
    VDataStringGrid->viewport()->update(); // a check may have flagged an older row
    if (!grew) {
        // Without a selection the row was -1 and becomes 0. A row past the new end is cut to the
        // last one by the follower.
        m_follower->select(keepsPlace ? std::max(row, 0) : 0, keepsPlace ? top : 0);
        VDataStringGrid->horizontalScrollBar()->setValue(left);
    }
}

std::optional<qsizetype> RecordGrid::selectedRow() const
{
    const int row = m_follower->selectedRow();
    return grid() && row >= 0 && row < grid()->rows.size() ? std::optional<qsizetype>(row) : std::nullopt;
}

// By rows spread over the whole grid, and by its last ones, where the counters are highest.
int RecordGrid::neededWidth(int column) const
{
    // With 1000 rows and 100 samples, sample 3 measures rows 30 and 996. Over 50 columns, 10
    // samples limit the work to 20 texts a column. The product is 64 bits wide, as a large count
    // times the sample could overflow an int.
    const int samples = m_model->columnCount() > 50 ? 10 : 100, count = m_model->rowCount();
    const QFontMetrics metrics = fontMetrics();
    int widest = 0;
    for (int sample = 0; sample < std::min(samples, count); ++sample) {
        for (const int row : {int(qint64(count) * sample / std::min(samples, count)), count - 1 - sample})
            widest =
                std::max(widest, metrics.horizontalAdvance(m_model->index(row, column).data().toString()));
    }
    const QString heading = m_model->headerData(column, Qt::Horizontal).toString();
    return std::max(widest, metrics.horizontalAdvance(heading)) + metrics.height() * 2 / 3;
}

void RecordGrid::fitColumns(bool onlyWiden)
{
    const GridColumns &columns = grid()->columns;
    const bool fitsAll = m_model->foundNothing(); // what says so needs more room than most columns
    for (int index = 0; index < m_model->columnCount(); ++index) {
        // The model may have more columns than the grid lists; these get a stand-by description,
        // and noteDrag ignores them.
        const GridColumn column =
            index < std::ssize(columns) ? columns[index] : GridColumn{.entry = entry::Count};
        const int present =
            index == 0 ? VDataStringGrid->verticalHeader()->width() : VDataStringGrid->columnWidth(index);
        const bool fitsTexts = fitsAll || index == 0 || !column.hasChosenWidth;
        // With an own width of 40, texts that need 70 and a present width of 90, the column stays
        // at 90 when only widening and becomes 70 otherwise. A chosen width is taken as it is.
        const int width =
            fitsTexts ? std::max({column.width, neededWidth(index), onlyWiden ? present : 0}) : column.width;
        const auto dragged = fitsAll ? m_dragged.end() : m_dragged.find({column.entry, column.part});
        if (index == 0)
            VDataStringGrid->verticalHeader()->setFixedWidth(width);
        else
            VDataStringGrid->setColumnWidth(index, dragged == m_dragged.end() ? width : dragged->second);
    }
    // Brings the scroll ranges up to date with the new widths, before setGrid restores the
    // horizontal position.
    VDataStringGrid->doItemsLayout();
}

void RecordGrid::noteDrag(int index, int width)
{
    if (m_fitting || !grid() || index >= std::ssize(grid()->columns))
        return;
    const GridColumn &column = grid()->columns[index];
    // Keyed by entry and part instead of index, so that the width follows its column when others
    // come or go.
    m_dragged[{column.entry, column.part}] = width;
    Q_EMIT columnDragged(column, width);
}

} // namespace viewer
