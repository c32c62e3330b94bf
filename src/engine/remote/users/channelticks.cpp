/*
 * Builds a wrapping list of check items in which the row is the channel index, so ticks are read
 * and set by row. Changing the tick of a selected item copies it to the rest of the selection.
 * tick() sets the rows one by one and has to clear the selection first.
 */
#include "engine/remote/users/channelticks.h"
#include "engine/base/state/channelnumbers.h"

#include <QScrollBar>

namespace engine::remote {

constexpr int rowsInColumn = 8;

ChannelTicks::ChannelTicks(const QString &name, int channels)
{
    setObjectName(name);
    setSelectionMode(ExtendedSelection);
    setWrapping(true);
    setUniformItemSizes(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    const QSize cell(fontMetrics().horizontalAdvance("00000") + 2 * fontMetrics().height(),
                     fontMetrics().height() + 4);
    for (int channel = 0; channel < channels; ++channel) {
        auto *added = new QListWidgetItem(QString::number(base::shownNumber(channel)), this);
        added->setCheckState(Qt::Unchecked);
        added->setSizeHint(cell);
    }
    // Leaves room for eight rows and half a row to spare, plus the scroll bar and the frame. A
    // cell 20 high gives 160 + 10 before those two.
    setFixedHeight(rowsInColumn * cell.height() + cell.height() / 2
                   + horizontalScrollBar()->sizeHint().height() + 2 * frameWidth());
    connect(this, &QListWidget::itemChanged, this, [this](QListWidgetItem *changed) {
        // Each setCheckState below would emit itemChanged again and re-enter this handler.
        const QSignalBlocker once(this);
        for (QListWidgetItem *each : changed->isSelected() ? selectedItems() : QList<QListWidgetItem *>())
            each->setCheckState(changed->checkState());
    });
}

bool ChannelTicks::hasTicks() const
{
    for (int channel = 0; channel < count(); ++channel) {
        if (isTicked(channel))
            return true;
    }
    return false;
}

void ChannelTicks::tick(const std::function<bool(int)> &isWanted)
{
    // With a selection left, setting one selected row would overwrite the others, even those
    // already done.
    clearSelection();
    for (int channel = 0; channel < count(); ++channel)
        item(channel)->setCheckState(isWanted(channel) ? Qt::Checked : Qt::Unchecked);
}

QSize ChannelTicks::sizeHint() const
{
    constexpr int fewestColumns = 2, mostColumns = 5;
    // Rounds up to whole columns: 20 channels give 27 / 8 = 3. Beyond five columns the list
    // scrolls.
    const int columns = std::clamp((count() + rowsInColumn - 1) / rowsInColumn, fewestColumns, mostColumns);
    return {columns * sizeHintForColumn(0) + 4 * frameWidth(), height()};
}

} // namespace engine::remote
