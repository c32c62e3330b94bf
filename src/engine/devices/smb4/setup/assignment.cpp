#include "engine/devices/smb4/setup/assignment.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/positions.h"
#include "engine/devices/smb4/smb4link.h"
#include "platform/text.h"

#include <QRegularExpression>

namespace engine::devices::smb4 {
namespace {

void sendModuleList(Place place)
{
    SendScanList(place.board, place.position, setupOf(place).moduleList());
}

} // namespace

QString Assignment::text() const
{
    return channel ? QString(isInUse ? "In use (%1)" : "%1").arg(*channel + 1) : QString("Not assigned");
}

Place placeOfRow(int row)
{
    return {row / positionsPerBoard, row % positionsPerBoard};
}

bool isFree(int channel)
{
    return base::shared().positions[channel].Stat == records::ChannelState::Available;
}

Assignments currentAssignments()
{
    Assignments rows(boardCount() * positionsPerBoard);
    for (int channel = base::channelCount() - 1; channel >= 0; --channel) {
        if (const std::optional<Place> place = placeOfChannel(channel))
            rows[place->board * positionsPerBoard + place->position] = {channel, !isFree(channel)};
    }
    return rows;
}

QStringList channelChoices(const Assignments &rows, int row)
{
    QStringList choices = {Assignment().text()};
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const bool isTaken = std::ranges::any_of(
            rows, [&](const Assignment &other) { return other.channel == channel && &other != &rows[row]; });
        if (isFree(channel) && !isTaken)
            choices << Assignment{channel}.text();
    }
    return choices;
}

void assignDefaults(Assignments &rows)
{
    for (int row = 0; row < std::ssize(rows); ++row) {
        int channel = row;
        while (channel < base::channelCount() && !isFree(channel))
            ++channel;
        if (!rows[row].isInUse && channel < base::channelCount())
            rows[row].channel = channel;
    }
}

void saveAssignments(const Assignments &rows)
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (!isFree(channel))
            continue;
        const std::optional<Place> before = placeOfChannel(channel);
        const auto row = std::ranges::find(rows, channel, &Assignment::channel);
        const Place place = row != rows.end() ? placeOfRow(int(row - rows.begin())) : Place{.board = -1};
        records::VBPositionData &position = base::shared().positions[channel];
        position.SMBbrd = quint8(place.board + 1);
        position.SMBpos = quint8(place.position);
        if (before && row == rows.end())
            sendModuleList(*before);
    }
    StorePosXX(base::allRecords);
}

Result<void> checkIsFree(Place place)
{
    for (const int channel : channelsOn(place)) {
        if (!isFree(channel))
            return failure(
                QString("SB Module %1 SB Position %2 is in use by channel %3. The position setup is "
                        "not saved.")
                    .arg(place.board + 1)
                    .arg(place.position + 1)
                    .arg(channel + 1));
    }
    return {};
}

Result<void> applyPosition(Place place, const PositionDraft &draft)
{
    Result<void> applied = checkIsFree(place);
    if (applied)
        changeSetup(place, [&](PositionSetup &setup) { applied = applyDraft(draft, setup); });
    return applied.map([&] { sendModuleList(place); });
}

Result<void> SavePos(Place place, const PositionDraft &draft)
{
    return applyPosition(place, draft).map([] { StoreSMB4Setup(true); });
}

bool ValueInRangeList(const QString &text, int value)
{
    const bool overflows = text.contains(QRegularExpression("[1-9][0-9]{9}"));
    if (text.isEmpty() || (overflows && !text.contains(u"all", Qt::CaseInsensitive)))
        return false;
    return IsInRange(platform::toAnsi(text).constData(), &value) != 0;
}

} // namespace engine::devices::smb4
