/*
 * Answers questions about one snapshot of the shell's trays and cells: which tray has a place,
 * channel or label, which channels a command reaches, and which cells are suspended or out of use.
 * The lookups lean on `trays` and `places` running in parallel, so an index into one fits the
 * other. They return pointers into `trays`, which hold only until that vector changes. Apart from
 * the two Cell methods nothing here alters the state.
 */
#include "formation/core/model.h"

#include "labels/vocabulary/labeltexts.h"

namespace formation {

void Cell::changeChecks(VoltageCheck from, VoltageCheck to)
{
    for (VoltageCheck *check : {&VSafeMaxCheckState, &VSafeMinCheckState}) {
        if (*check == from)
            *check = to;
    }
}

void Cell::watchAgain()
{
    // A check that is NotArmed or has only Fired stays as it is, since just Handled goes back to
    // Armed.
    changeChecks(VoltageCheck::Handled, VoltageCheck::Armed);
    CellState = 0;
    StateCleared = IsStopped = false;
}

const Tray *SystemState::trayAt(TrayPlace place) const
{
    const auto found = std::ranges::find(places, place);
    return found == places.end() ? nullptr : &trays[size_t(found - places.begin())];
}

const Tray *SystemState::trayOf(int channel) const
{
    const auto found = std::ranges::find_if(trays, [&](const Tray &tray) { return tray.place.has(channel); });
    return found == trays.end() ? nullptr : &*found;
}

const Tray *SystemState::trayLabelled(const QString &label) const
{
    // A wanted label without a payload matches no tray, while a known barcode without one is
    // compared as a whole. Of several matches the latest start wins; at equal times the first
    // stays.
    const auto name = labels::payloadOf(label, labels::trayEnding);
    const Tray *last = nullptr;
    for (const Tray &tray : trays) {
        const QString &known = tray.run.TrayBarcode;
        const bool isIt = name && !known.isEmpty() && tray.isInUse()
                          && name->compare(labels::payloadOf(known, labels::trayEnding).value_or(known),
                                           Qt::CaseInsensitive)
                                 == 0;
        if (isIt && (!last || tray.run.StartDateTime > last->run.StartDateTime))
            last = &tray;
    }
    return last;
}

bool SystemState::isUnknown(int channel, const std::function<ChannelState(int)> &stateOf) const
{
    const Tray *tray = trayOf(channel);
    if (!tray || tray->run.TestName.isEmpty() || stateOf(channel) != ChannelState::Available)
        return false;
    const std::vector<int> channels = channelsOf(Target::of(*GetTrayPos(channel)));
    // One channel in another state, such as Suspended, shows that the tester knows the tray, and
    // the answer is no.
    return std::ranges::all_of(channels, [&](int each) {
        using enum ChannelState;
        const ChannelState state = stateOf(each);
        return state == Available || state == Blocked || state == NotUsed;
    });
}

bool SystemState::isSafetySuspended(int channel) const
{
    const Cell &cell = cells[size_t(channel)];
    const auto stateOf = [this](int each) { return cells[size_t(each)].state; };
    return cell.isSafetySuspended() || (cell.hasFault() && !cell.IsStopped && isUnknown(channel, stateOf));
}

bool SystemState::isOutOfUse(const formats::TTrayPos &place, int channel) const
{
    // The end is exclusive: channel 5 with Combined 1 gives 7 and so looks at cells 5 and 6, cut
    // off at the tray's last channel.
    const int end = std::min({channel + place.Combined + 1, place.endChannel(), int(cells.size())});
    return std::any_of(cells.begin() + channel, cells.begin() + end,
                       [](const Cell &cell) { return cell.state == ChannelState::NotUsed; });
}

int SystemState::interruptedCells(const Tray &tray) const
{
    using enum ChannelState;
    int waiting = 0;
    for (int channel = tray.place.StartChannel; channel < tray.place.endChannel(); ++channel) {
        const Cell cell = channel < std::ssize(cells) ? cells[size_t(channel)] : Cell();
        waiting += (cell.state == Suspended || cell.state == ShutDown) && cell.CellState == 0;
    }
    return waiting;
}

std::optional<TrayPlace> SystemState::GetTrayPos(int ChanNum) const
{
    const Tray *tray = trayOf(ChanNum);
    return tray ? std::optional(places[size_t(tray - trays.data())]) : std::nullopt;
}

std::vector<int> SystemState::channelsOf(const Target &target) const
{
    // The range is half-open. A tray that isn't in use sets first to end, and a channel beyond the
    // cells starts no earlier than end, so both give an empty list.
    int first = 1, end = int(cells.size());
    if (target.kind == Target::OneChannel) {
        first = target.channel;
        end = std::min(end, first + 1);
    } else if (target.kind == Target::OneTray) {
        const Tray *location = trayAt(target.tray);
        first = location ? location->place.StartChannel : end;
        end = location ? std::min(end, location->place.endChannel()) : end;
    }
    std::vector<int> channels;
    for (int channel = std::max(first, 1); channel < end; ++channel)
        channels.push_back(channel);
    return channels;
}

} // namespace formation
