/*
 * Shows the steps of a channel's stored procedure as a table, marks one step and opens the lists
 * that are too long for a row. LoadStepGrid opens the data file through StoredProcedure, turns
 * each step into sixteen texts and touches the table just when they differ from the present ones.
 * HighlightStep moves the mark and scrolls to it. A push on a "Yes" cell goes from MoreButtons to
 * showMore, which reads that step from the file again, since the rows keep no more than the first
 * limit, end condition and report.
 */
#include "frontend/status/detailed/stepgrid.h"

#include "formats/procedure/fixedrows.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/operator/alerts.h"
#include "platform/texts/text.h"
#include "records/fields.h"
#include "records/procedures/stepparam.h"
#include "widgets/fields/controls.h"
#include "widgets/views/table.h"

#include <QStyledItemDelegate>

namespace frontend {
namespace {

using platform::fieldText;
using platform::trimmedText;
using records::StepParam;

// Column numbers, counted from 0. They must agree with the order of the titles in the constructor
// and of the texts in rowOf; a column inserted in front of one of them shifts its number.
enum MoreColumn { MoreLimits = 6, MoreEnds = 11, MoreReports = 14 };
constexpr QStringView yes = u"Yes";
constexpr QRgb markColor = 0x00FF00, yesColor = 0x00FF7F;

// The procedure in the last section of the channel's data file; without a data file it has no steps.
class StoredProcedure
{
public:
    // A handle of 0 means that no file was opened: step then returns nothing and the destructor
    // has nothing to close.
    explicit StoredProcedure(int channel) : m_handle(dll::OpenLastProcInDataFileVB(qint16(channel))) {}
    ~StoredProcedure()
    {
        if (m_handle)
            dll::CloseProcFileVB(m_handle);
    }
    // A copy would close the same handle a second time.
    Q_DISABLE_COPY_MOVE(StoredProcedure)

    std::optional<StepParam> step(int number) const
    {
        // Steps count from 1. A failed read gives an empty result, which is how LoadStepGrid
        // recognises the end of the procedure.
        StepParam read{};
        return m_handle && dll::Read000VB(m_handle, qint16(number), &read) ? std::optional(read)
                                                                           : std::nullopt;
    }

private:
    qint32 m_handle;
};

QStringList rowOf(int number, const StepParam &step)
{
    // Compared with its padding: the kind fills eight characters, so the trimmed text would not
    // match. For such a step the value column names the called file, and the "More" of the limits
    // stays "No".
    const bool callsSubroutine = fieldText(step.SType) == u"SubRout ";
    const QString value = callsSubroutine ? formats::fileNameIn(step) : formats::shownValue(step);
    const auto more = [](bool has) { return has ? yes.toString() : QString("No"); };
    const auto holds = [](const auto &field) { return !trimmedText(field).isEmpty(); };
    const records::EndParam &end = step.Ends[0];
    // The first limit, end condition and report have columns of their own, so "More" depends on
    // the second entry of each list. The order here is that of the titles.
    return {QString::number(number),
            trimmedText(step.SType),
            trimmedText(step.Mode),
            value,
            trimmedText(step.Limit[0].Mode),
            trimmedText(step.Limit[0].Value),
            more(!callsSubroutine && holds(step.Limit[1].Mode)),
            trimmedText(end.SType),
            trimmedText(end.Oper),
            trimmedText(end.Value),
            trimmedText(end.Step),
            more(holds(step.Ends[1].SType)),
            trimmedText(step.Report[0].SType),
            trimmedText(step.Report[0].Value),
            more(holds(step.Report[1].SType)),
            trimmedText(std::array{step.Option1, step.Option2, step.Option3, step.Option4})};
}

// Up to the first entry that has no kind.
template<typename Entry, std::size_t Count, typename Rest>
QString listing(const QString &title, const std::array<Entry, Count> &entries, records::Text8<8> Entry::*kind,
                Rest rest)
{
    QString text = title + "\r\n\r\n";
    for (const Entry &entry : entries) {
        // Entries behind a gap are left out: with the first and third filled, the list holds just
        // the first.
        if (trimmedText(entry.*kind).isEmpty())
            break;
        text += trimmedText(entry.*kind) + rest(entry) + "\r\n";
    }
    return text;
}

// Draws "Yes" as a push button, for the mouse and the space bar.
class MoreButtons final : public QStyledItemDelegate
{
public:
    MoreButtons(QObject *parent, std::function<void(const QModelIndex &)> pushed)
        : QStyledItemDelegate(parent), m_pushed(std::move(pushed))
    {}

    void paint(QPainter *painter, const QStyleOptionViewItem &cell, const QModelIndex &index) const override
    {
        // The base class goes first because it paints the cell's ground; the button drawn
        // afterwards would otherwise be covered.
        QStyledItemDelegate::paint(painter, cell, index);
        if (index.data().toString() != yes)
            return;
        QStyleOptionButton button;
        button.rect = cell.rect;
        button.state = QStyle::State_Enabled | (cell.state & QStyle::State_HasFocus);
        button.text = yes.toString();
        button.palette.setColor(QPalette::Button, Qt::white);
        button.palette.setColor(QPalette::ButtonText, widgets::readableOn(Qt::white, yesColor));
        QApplication::style()->drawControl(QStyle::CE_PushButton, &button, painter);
    }

    bool editorEvent(QEvent *event, QAbstractItemModel *, const QStyleOptionViewItem &,
                     const QModelIndex &index) override
    {
        // Reacts to the release and not to the press as well, so that one click opens one box.
        // Returning false leaves other events to the view.
        const bool pushes =
            (event->type() == QEvent::MouseButtonRelease
             && static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton)
            || (event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Space);
        if (!pushes || index.data().toString() != yes)
            return false;
        m_pushed(index);
        return true;
    }

private:
    std::function<void(const QModelIndex &)> m_pushed;
};

} // namespace

QString stepLimitsText(const StepParam &step)
{
    return listing("Limits", step.Limit, &records::LimitParam::Mode,
                   [](const auto &limit) { return " : " + fieldText(limit.Value); });
}

QString stepEndsText(const StepParam &step)
{
    // An end of kind "Voltage" with ">=", "4.2" and step "005" becomes "Voltage >= 4.2 : GOTO
    // 005".
    return listing("End conditions", step.Ends, &records::EndParam::SType, [](const auto &end) {
        return QString(" %1 %2 : GOTO %3")
            .arg(trimmedText(end.Oper), trimmedText(end.Value), trimmedText(end.Step));
    });
}

QString stepReportsText(const StepParam &step)
{
    return listing("Reports", step.Report, &records::ReportParam::SType,
                   [](const auto &report) { return " : " + fieldText(report.Value); });
}

StepGrid::StepGrid()
{
    std::vector<widgets::Column> columns;
    for (const char *title : {"Step", "Type", "Mode", "Val", "Limit Mode", "Limit Val", "More", "End Type",
                              "Op", "End Val", "Goto", "More", "Rpt Type", "Rpt Val", "More", "Opt"}) {
        // The capture takes the size before the column is appended, so "Step" gets 0 and "Type" 1,
        // matching the indexes in a row. The cells compare with m_step at each drawing; as rows
        // count from 0 and steps from 1, step 3 colours row 2, and 0 marks none.
        columns.push_back({.title = title, .cell = [this, column = columns.size()](int row) {
                               return widgets::Cell(m_rows[row][column], Qt::black,
                                                    row + 1 == m_step ? QColor(markColor) : Qt::white);
                           }});
    }
    m_model = new widgets::TableModel(std::move(columns));
    m_view = widgets::tableView("ProcGrid", m_model);
    m_view->setAccessibleName("Steps");
    m_view->setSelectionMode(QAbstractItemView::NoSelection);
    // The view doesn't take ownership of a column's delegate, so the grid is its parent. One
    // object serves the three columns; showMore tells them apart by the cell's column.
    auto *buttons = new MoreButtons(this, [this](const QModelIndex &cell) { showMore(cell); });
    for (const int column : {MoreLimits, MoreEnds, MoreReports})
        m_view->setItemDelegateForColumn(column, buttons);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_view);
}

void StepGrid::LoadStepGrid(int channel)
{
    // Set ahead of the early return below: two channels may run equal procedures, and showMore
    // must still open the file of the present one.
    m_channel = channel;
    const StoredProcedure procedure(channel);
    std::vector<QStringList> rows;
    // With three rows read, the next request is for step 4; the first failed read ends the loop.
    while (const std::optional<StepParam> step = procedure.step(int(rows.size()) + 1))
        rows.push_back(rowOf(int(rows.size()) + 1, *step));
    // Unchanged steps leave the model and the column widths alone, which keeps repeated loading
    // cheap.
    if (rows == m_rows)
        return;
    m_rows = std::move(rows);
    m_model->refresh(int(m_rows.size()));

    // By the longest text: measuring every cell would hold up the polling.
    for (int column = 0; column < m_model->columnCount(); ++column) {
        QString longest;
        for (const QStringList &row : m_rows)
            longest = row[column].size() > longest.size() ? row[column] : longest;
        // Room for two wide letters beyond the text that has the most characters, but never
        // narrower than the heading asks for.
        m_view->setColumnWidth(column, std::max(m_view->horizontalHeader()->sectionSizeHint(column),
                                                fontMetrics().horizontalAdvance(longest + "WW")));
    }
}

void StepGrid::clear()
{
    // The marked step is kept, so rows loaded later show it until HighlightStep names another.
    m_rows.clear();
    m_model->refresh(0);
}

void StepGrid::HighlightStep(int step)
{
    constexpr int firstScrolledStep = 4;
    // The new step has to be stored before either row is refreshed, as the cells take their colour
    // from m_step. The exchange hands back the former step, whose row loses the mark.
    m_model->refreshRow(std::exchange(m_step, step) - 1);
    m_model->refreshRow(step - 1);
    // Keeps the preceding step in sight: step 10 puts row 8, which is step 9, at the top, while
    // steps 1 to 3 show the table from its start.
    const int topRow = step < firstScrolledStep ? 0 : step - 2;
    // Aiming at the leftmost visible column keeps the sideways scroll position. columnAt gives -1
    // where there is no column, hence the lower bound.
    m_view->scrollTo(m_model->index(topRow, std::max(0, m_view->columnAt(0))),
                     QAbstractItemView::PositionAtTop);
}

void StepGrid::showMore(const QModelIndex &cell)
{
    // The temporary reader closes the file at the end of this statement, before the alert appears.
    // If the step can't be read, a value-initialised one takes its place.
    const StepParam step = StoredProcedure(m_channel).step(cell.row() + 1).value_or(StepParam{});
    postAlert(cell.column() == MoreLimits ? stepLimitsText(step)
              : cell.column() == MoreEnds ? stepEndsText(step)
                                          : stepReportsText(step));
}

} // namespace frontend
