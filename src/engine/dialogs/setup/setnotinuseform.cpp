/*
 * Lists the channels with a check mark for those out of use and, on OK, passes the marks to
 * changeUse. Row numbers equal channel numbers, which lets marks() serve as the channel-indexed
 * vector that the rules expect. The window is not modal, so a channel may start while it is open;
 * apply() names those that were refused for it.
 */
#include "engine/dialogs/setup/setnotinuseform.h"

#include "engine/api/dialogs.h"
#include "engine/base/events/guard.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/dialogs/places.h"
#include "engine/dialogs/setup/channeluse.h"
#include "platform/messages.h"
#include "widgets/windows/dialog.h"
#include "widgets/windows/windowslot.h"

#include <QListWidget>

namespace engine::dialogs {
namespace {

constinit UnitOf<widgets::WindowSlot> slot;

class TSetNotInUseForm : public widgets::Dialog
{
public:
    TSetNotInUseForm()
        : Dialog("TSetNotInUseForm", "Set channels NOT in use"), m_list(add(new QListWidget, 1))
    {
        setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
        m_list->setObjectName("CheckListBox");
        m_list->setMinimumSize(fontMetrics().averageCharWidth() * 40, fontMetrics().height() * 22);
        for (int channel = 0; channel < base::channelCount(); ++channel) {
            auto *item = new QListWidgetItem(QString("Channel %1").arg(base::shownNumber(channel)), m_list);
            item->setCheckState(isOutOfUse(channel) ? Qt::Checked : Qt::Unchecked);
            // A channel that may not change is disabled but keeps its row, or later rows would no
            // longer match their channel numbers.
            item->setFlags(item->flags().setFlag(Qt::ItemIsEnabled, mayChangeUse(channel)));
        }
        // Connected after the list is filled, so the initial marks don't run the rule. On a
        // high-power board with channels 0 and 1, where 0 is marked, marking 1 would empty the
        // board, so 1 is cleared at once. Clearing signals again, but then the board has a channel
        // in use and nothing more happens.
        connect(m_list, &QListWidget::itemChanged, this, [this](QListWidgetItem *item) {
            if (leavesBoardEmpty(marks(), m_list->row(item)))
                item->setCheckState(Qt::Unchecked);
        });
        addOkCancel([this] { return base::guarded(Place::SetNotInUse, [this] { apply(); }); });
    }

private:
    std::vector<bool> marks() const
    {
        std::vector<bool> checked;
        for (int row = 0; row < m_list->count(); ++row)
            checked.push_back(m_list->item(row)->checkState() == Qt::Checked);
        return checked;
    }

    void apply() const
    {
        QStringList refused;
        for (const int channel : changeUse(marks()))
            refused << QString::number(base::shownNumber(channel));
        if (!refused.isEmpty())
            platform::notify(
                {.text = "Not changed, because the channel or its board is no longer available: channel "
                         + refused.join(", "),
                 .severity = platform::Severity::Warning});
    }

    QListWidget *m_list;
};

} // namespace

Unit &setNotInUseUnit()
{
    return slot;
}

extern "C" void SetNotInUse()
{
    base::guarded(Place::SetNotInUse, [] { slot->open([] { return new TSetNotInUseForm; }, Qt::NonModal); });
}

extern "C" qint16 SetNotInUseVisible()
{
    return records::wordBool(slot.isLoaded() && slot->isVisible());
}

} // namespace engine::dialogs
