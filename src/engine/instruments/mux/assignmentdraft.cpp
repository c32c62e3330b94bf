/*
 * Edits a copy of the wiring between mux channels and test channels and puts it in force in one
 * go. The constructor copies the scheduler's queues into rows, change() alters a row if
 * mayChange() and channelsFor() permit it, and apply() hands all rows back. The state of the
 * channels is asked for anew in each check, so apply() can refuse what was still allowed during
 * editing.
 */
#include "engine/instruments/mux/assignmentdraft.h"

#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/instruments/mux/multiplexer.h"
#include "engine/instruments/scheduler/scheduler.h"
#include "records/channelstate.h"

namespace engine::instruments {
namespace {

bool hasTest(int channel)
{
    // The value for no channel is sorted out first, so that no state is looked up for it.
    return channel != notAssigned && base::stateOf(channel) != records::ChannelState::Available;
}

bool isInQueue(int channel)
{
    const TFRAForm::Place place = scheduler().GetMuxChan(channel);
    return place && place.entry().Status != QueueStatus::Idle;
}

} // namespace

AssignmentDraft::AssignmentDraft()
{
    for (int FRANum = 0; FRANum < scheduler().MaxFRA(); ++FRANum) {
        for (const TFRAQueue &entry : scheduler().unit(FRANum).queue())
            m_rows.push_back({FRANum, entry.MuxChan, entry.TestChan});
    }
}

QString AssignmentDraft::controllerText(int row) const
{
    const TFRASettings &unit = scheduler().unit(m_rows[row].FRANum).settings();
    if (unit.FRAType == FraType::Eda)
        return "-";
    if (unit.FRAType < FraType::InHouse || unit.FRAType > FraType::ModuLab)
        return {};
    // With a first address of 5 and 8 channels per controller, mux channel 20 is on controller 5 +
    // 20 / 8 = 7.
    return QString::number(unit.MuxFirstAddress
                           + m_rows[row].MuxChan / channelsPerController(scheduler().settings().MuxType));
}

bool AssignmentDraft::mayChange(int row) const
{
    const auto [FRANum, MuxChan, TestChan] = m_rows[row];
    // MuxChan serves as the index into the unit's queue, so each entry must stand at the place of
    // its own number.
    return !hasTest(TestChan) && scheduler().unit(FRANum).queue()[MuxChan].Status == QueueStatus::Idle;
}

std::vector<int> AssignmentDraft::channelsFor(int row) const
{
    std::set<int> taken;
    for (const Row &other : m_rows) {
        // The row itself is left out, so its present channel stays among the choices. Comparing
        // addresses needs `other` to be a reference.
        if (&other != &m_rows[row])
            taken.insert(other.TestChan);
    }
    std::vector<int> channels;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (!hasTest(channel) && !isInQueue(channel) && !taken.contains(channel))
            channels.push_back(channel);
    }
    return channels;
}

bool AssignmentDraft::change(int row, int TestChan)
{
    // Any number of rows may be without a channel, so only a real channel must be among the free
    // ones.
    if (!mayChange(row) || (TestChan != notAssigned && !std::ranges::count(channelsFor(row), TestChan)))
        return false;
    m_rows[row].TestChan = TestChan;
    return true;
}

// By the wiring in force as well: the draft may not show a channel that is being measured.
bool AssignmentDraft::mayOperateByHand(int FRANum) const
{
    return std::ranges::none_of(scheduler().unit(FRANum).queue(), hasTest, &TFRAQueue::TestChan)
           && std::ranges::none_of(
               m_rows, [&](const Row &row) { return row.FRANum == FRANum && hasTest(row.TestChan); });
}

Result<void> AssignmentDraft::apply() const
{
    Assignment assignment = emptyAssignment(scheduler().settings());
    for (const Row &row : m_rows) {
        const int inForce = scheduler().unit(row.FRANum).queue()[row.MuxChan].TestChan;
        for (const int channel : {inForce, row.TestChan}) {
            // A row that changes needs both its old and its new channel free of a test; unchanged
            // rows may go on measuring. The return comes before assign(), so a refusal leaves the
            // whole wiring as it was.
            if (inForce != row.TestChan && hasTest(channel))
                return failure(QString("Channel %1 is no longer available, so nothing was changed. Press "
                                       "Cancel, or wait until its test has been cleared.")
                                   .arg(base::shownNumber(channel)));
        }
        assignment.at(row.FRANum).at(row.MuxChan) = row.TestChan;
    }
    scheduler().assign(assignment);
    // The new wiring is already in force here, so an error from saving doesn't undo it.
    return SaveFRAAssignment(scheduler().assignment());
}

} // namespace engine::instruments
