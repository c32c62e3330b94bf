/*
 * Shows the draft of the wiring as a table and applies it when OK is pressed. The table's
 * callbacks read and change m_draft by row number, so the draft decides which cells can be edited
 * and which channels are offered. A context menu request on the unit column opens the window for
 * switching that row's mux by hand, which also asks the draft for permission.
 */
#include "engine/instruments/mux/assignmentform.h"
#include "engine/base/state/channelnumbers.h"

#include "engine/base/events/safemessage.h"
#include "engine/instruments/mux/manualmuxform.h"
#include "platform/texts/numbers.h"
#include "widgets/views/table.h"

#include <QHideEvent>
#include <QPushButton>

namespace engine::instruments {
namespace {

constexpr int unitColumn = 0, rowsShown = 16;

QString channelText(int channel)
{
    return channel == notAssigned ? "Not assigned" : QString::number(base::shownNumber(channel));
}

std::vector<widgets::Column> columnsOf(AssignmentDraft &draft)
{
    return {
        {.title = "FRA Num", .cell = [&](int row) { return QString::number(draft.rows()[row].FRANum); }},
        {.title = "MUX Chan",
         .cell = [&](int row) { return QString::number(draft.rows()[row].MuxChan + 1); }},
        {.title = "MUX Addr", .cell = [&](int row) { return draft.controllerText(row); }},
        {.title = "Test Chan",
         .cell = [&](int row) { return channelText(draft.rows()[row].TestChan); },
         .store =
             [&](int row, const QString &text) {
                 // Text that is no number, such as "Not assigned", takes the channel away from the
                 // row. A number is the one shown to the user and has to be turned back into a
                 // channel index.
                 const std::optional<int> number = platform::parseInt(text);
                 return draft.change(row, number ? int(base::channelOfShown(*number)) : notAssigned);
             },
         .choices =
             [&](int row) {
                 // Taking the channel away is offered first, even if no channel is free.
                 QStringList texts{channelText(notAssigned)};
                 std::ranges::transform(draft.channelsFor(row), std::back_inserter(texts), channelText);
                 return texts;
             },
         .widest = channelText(notAssigned) + "MM",
         .isEditable = [&](int row) { return draft.mayChange(row); }},
    };
}

} // namespace

AssignmentForm::AssignmentForm() : Dialog("FRAMUXForm", "Assign FRA MUX channels")
{
    auto *model = new widgets::TableModel(columnsOf(m_draft));
    model->refresh(int(m_draft.rows().size()));
    QTableView *grid = add(widgets::tableView("Grid", model), 1);
    widgets::showAllColumns(*grid, rowsShown);
    // The current cell is set before the trigger below is added, and in a column without an
    // editor, so no list opens along with the dialog.
    grid->setCurrentIndex(model->index(0, unitColumn));
    // A cell now opens its editor as soon as it becomes the current one.
    grid->setEditTriggers(grid->editTriggers() | QAbstractItemView::CurrentChanged);
    grid->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(grid, &QWidget::customContextMenuRequested, this, [this, grid](QPoint place) {
        if (const QModelIndex cell = grid->indexAt(place); cell.column() == unitColumn)
            openManualMux(cell.row());
    });
    addOkCancel([this] {
        const Result<void> applied = m_draft.apply();
        if (!applied)
            base::ShowSafeMessage(applied.error());
        // The dialog learns from this whether the changes went through.
        return applied.has_value();
    });
    findChild<QPushButton *>("CancelBtn")->setFocus();
}

void AssignmentForm::openManualMux(int row)
{
    // A copy, so that the callbacks below don't depend on the row in the draft.
    const AssignmentDraft::Row place = m_draft.rows()[row];
    if (m_manualMux.isVisible())
        return;
    // The manual window keeps this check and repeats it later, as a test may start while it is
    // open.
    const auto mayOperate = [this, unit = place.FRANum] { return m_draft.mayOperateByHand(unit); };
    if (!mayOperate())
        return base::ShowSafeMessage("To access \"Manual-Mux\", all channels must be available.");
    m_manualMux.open([&] { return new TManualMuxForm(place.FRANum, place.MuxChan, mayOperate, this); },
                     Qt::NonModal);
}

void AssignmentForm::hideEvent(QHideEvent *event)
{
    // Hiding by the window system, such as minimising, is spontaneous and leaves the manual window
    // open.
    if (!event->spontaneous())
        m_manualMux.close();
    Dialog::hideEvent(event);
}

} // namespace engine::instruments
