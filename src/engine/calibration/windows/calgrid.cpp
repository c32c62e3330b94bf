/*
 * Shows a channel's constants in a table, the present ones beside the new, with the last
 * calibration stamps below. The table keeps no values itself: its columns read the sheet and the
 * processor through references, and an edit goes straight into the sheet's new values. Both
 * objects must therefore outlive the grid, and refresh() has to be called after either has
 * changed.
 */
#include "engine/calibration/windows/calgrid.h"

#include "engine/base/state/shared.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "widgets/fields/controls.h"

#include <QBoxLayout>
#include <QKeyEvent>
#include <QStyledItemDelegate>

namespace engine::calibration {
namespace {

constexpr int newValuesColumn = 2;

// The outputs' rows take neither a sign nor a point from the keyboard.
class NewValueEditor final : public QStyledItemDelegate
{
public:
    explicit NewValueEditor(QTableView *view) : QStyledItemDelegate(view), m_view(view) {}

private:
    bool eventFilter(QObject *editor, QEvent *event) override
    {
        // CalRow counts from 1 and the model from 0. Returning true swallows the key before the
        // editor sees it.
        const int row = m_view->currentIndex().row() + 1;
        if (event->type() == QEvent::KeyPress && row >= CalRow::firstOutput && row <= CalRow::lastConstant) {
            if (const QString typed = static_cast<QKeyEvent *>(event)->text(); typed == "-" || typed == ".")
                return true;
        }
        return QStyledItemDelegate::eventFilter(editor, event);
    }

    QTableView *m_view;
};

std::vector<widgets::Column> columnsOf(CalSheet &sheet, const AuxProcessor &processor)
{
    const auto present = [&](int index) {
        // Rows up to lastConstant come from the sheet. Those after it are the processor's words,
        // counted from vsense, and stay empty until its calibration is known.
        const int row = index + 1;
        return directedCell(row <= CalRow::lastConstant ? sheet.presentValue(row)
                            : processor.calibrated
                                ? AuxProcessor::textsOf(*processor.calibrated)[row - CalRow::vsense]
                                : QString(),
                            sheet.direction);
    };
    return {{.title = "Parameter",
             .cell = [&](int index) { return sheet.label(index + 1); },
             .widest = "R4 DAC offset "},
            {.title = "Present Values", .cell = present, .alignment = Qt::AlignRight},
            {.title = "New Values",
             .cell = [&](int index) { return directedCell(sheet.newValues[index + 1], sheet.direction); },
             .store =
                 [&](int index, const QString &text) {
                     sheet.newValues[index + 1] = text;
                     return true;
                 },
             .alignment = Qt::AlignRight}};
}

} // namespace

CalGrid::CalGrid(CalSheet &sheet, const AuxProcessor &processor)
    : m_sheet(sheet),
      m_model(new widgets::TableModel(columnsOf(sheet, processor))),
      m_stamps{display("IdtEdit", 24), display("VdtEdit", 24), display("ExtdtEdit", 24)}
{
    // Gives the model its rows before the view is sized by their number below.
    refresh();
    QTableView *view = widgets::tableView("CalGrid", m_model);
    // A view does not own its delegates, so this one gets the view as its parent and is deleted
    // with it.
    view->setItemDelegateForColumn(newValuesColumn, new NewValueEditor(view));
    // One click opens the editor; the check avoids asking for a second one in a cell that already
    // has it.
    connect(view, &QTableView::clicked, view, [view](const QModelIndex &cell) {
        if (cell.column() == newValuesColumn && !view->indexWidget(cell))
            view->edit(cell);
    });
    widgets::showAllColumns(*view, m_model->rowCount());
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(view, 1);
    layout->addWidget(
        widgets::group("Last calibration", widgets::column({m_stamps[0], m_stamps[1], m_stamps[2]})));
}

void CalGrid::refresh()
{
    const records::TVBExtParam &ext = base::shared().extParams[m_sheet.channel];
    m_stamps[0]->setText("I:   " + platform::trimmedText(ext.Idt));
    m_stamps[1]->setText("V:   " + platform::trimmedText(ext.Vdt));
    m_stamps[2]->setText("EXT: " + platform::trimmedText(ext.extdt));
    // Without auxiliary processors the table ends at lastConstant, so the processor's rows are
    // never asked for.
    m_model->refresh(hasAuxProcessors() ? CalRow::last : CalRow::lastConstant);
}

} // namespace engine::calibration
