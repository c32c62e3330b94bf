/*
 * Lets the operator join the shown channel with those that follow it, or part them again.
 * FillCombineList() offers the groups and choose() carries out the choice. A change has two
 * phases: the box turns busy and reports it, then, once m_steps are through, it reports again,
 * sends the members to the boards and reminds the operator.
 */
#include "engine/calibration/windows/check/combinebox.h"

#include "engine/base/events/notices.h"
#include "engine/base/state/combinations.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/calibration/channel/recordchange.h"
#include "engine/calibration/check/combining.h"
#include "engine/calibration/windows/fields.h"
#include "engine/link/wire/boardtable.h"
#include "engine/prompts/rights.h"
#include "formats/config/combinedsupplies.h"
#include "platform/messages.h"
#include "records/channel.h"
#include "records/system.h"

#include <QBoxLayout>
#include <QPointer>

namespace engine::calibration {

using base::shared;

CombineBox::CombineBox(std::function<bool()> mayChange, std::function<void()> changed)
    : QGroupBox("Combined Channels"),
      m_mayChange(std::move(mayChange)),
      m_changed(std::move(changed)),
      m_boardLimits(formats::LoadCombinedSupplies(shared().paths.SysPath, base::settings().SystemType,
                                                  shared().boards.count())),
      m_list(new widgets::ChoiceList("CombinedComboBox"))
{
    (new QVBoxLayout(this))->addWidget(m_list);
    m_list->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    m_list->setOpenedByKeys(); // an entry that is only passed would join channels and raise their limits
    if (!base::ReadSystemIniBool(u"System_Settings", u"Combined_Channels", false))
        hide();
    // Qt emits `activated` only for a choice of the operator, so refilling the list doesn't lead
    // into choose().
    connect(m_list, &QComboBox::activated, this, [this] { choose(m_list->currentData().toInt()); });
}

void CombineBox::FillCombineList(int channel)
{
    m_channel = channel;
    const std::vector<int> groups = groupsOffered(channel, m_boardLimits.at(link::boardNumberOf(channel)));
    m_list->clear();
    m_list->addItem("This channel only", 0);
    for (const int followers : groups) {
        if (followers != 0)
            m_list->addItem(QString("This channel + %1").arg(followers), followers);
    }
    // NumBlocked is the number of followers, 0 for a channel on its own.
    m_list->setCurrentIndex(shared().combinedChannels[channel].NumBlocked != 0 ? 1 : 0);
    m_list->setEnabled(!groups.empty());
}

void CombineBox::choose(int followers)
{
    if (followers == shared().combinedChannels[m_channel].NumBlocked)
        return;
    const QPointer stillThere(this);
    if (!prompts::requireRight(records::Right::Combine) || !m_mayChange()) {
        // The list already shows the refused choice, so it is filled again from the records.
        if (stillThere)
            FillCombineList(m_channel);
        return;
    }
    const auto members =
        followers > 0 ? combineChannels(m_channel, followers) : UncombineChannels(m_channel, m_steps);
    if (!base::orWarn(members))
        return FillCombineList(m_channel);
    // The form reads isBusy() inside m_changed(), so the busy mark is set before the first call
    // and removed before the second.
    m_hourglass.emplace();
    m_changed();
    // The members are copied into the step because the local result is gone by the time it runs.
    m_steps.then([this, members = *members] {
        m_hourglass.reset();
        m_changed();
        base::orWarn(sendToBoards(members));
        platform::notify({base::combinationReminder});
    });
}

} // namespace engine::calibration
