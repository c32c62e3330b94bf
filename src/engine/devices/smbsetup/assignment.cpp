/*
 * Maps test channels to smart-battery positions and back, on top of the wiring held in the shared
 * position records. An editor takes the rows from currentAssignments, changes them with the help
 * of channelChoices or assignDefaults, and hands them to saveAssignments, which writes the wiring
 * and stores it. Until that last step the shared records stay as they were. Channels that aren't
 * available keep their wiring throughout.
 */
#include "engine/devices/smbsetup/assignment.h"

#include "engine/api/base.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/stores/positions.h"
#include "platform/texts/text.h"
#include "records/position.h"

#include <QRegularExpression>

namespace engine::devices::smb {

using records::smbPositionsPerBoard;

QString Assignment::text() const
{
    return channel ? QString(isInUse ? "In use (%1)" : "%1").arg(base::shownNumber(*channel))
                   : QString("Not assigned");
}

// SMBbrd counts from 1, with 0 for no board, while SMBpos counts from 0: SMBbrd 2 with SMBpos 3 is
// Place{1, 3}. Wiring to a board beyond `boards` counts as none.
std::optional<Place> wiredPlace(int channel, int boards)
{
    const records::VBPositionData &wiring = base::shared().positions[channel];
    if (wiring.SMBbrd < 1 || wiring.SMBbrd > boards || wiring.SMBpos >= smbPositionsPerBoard)
        return std::nullopt;
    return Place{wiring.SMBbrd - 1, wiring.SMBpos};
}

std::vector<int> channelsOn(Place place)
{
    std::vector<int> channels;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        // The limit of board + 1 just admits the board asked for. For board -1 the limit is 0, so
        // no channel matches and the list is empty.
        if (wiredPlace(channel, place.board + 1) == place)
            channels.push_back(channel);
    }
    return channels;
}

Assignments currentAssignments(int boards)
{
    Assignments rows(boards * smbPositionsPerBoard);
    // Going down makes the lowest channel win where several share a position, since it is written
    // last.
    for (int channel = base::channelCount() - 1; channel >= 0; --channel) {
        if (const std::optional<Place> place = wiredPlace(channel, boards))
            rows[place->board * smbPositionsPerBoard + place->position] = {channel,
                                                                           !base::isAvailable(channel)};
    }
    return rows;
}

QStringList channelChoices(const Assignments &rows, int row)
{
    QStringList choices = {Assignment().text()};
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        // Rows are told apart by address, so the row's own channel remains among its choices.
        const bool isTaken = std::ranges::any_of(
            rows, [&](const Assignment &other) { return other.channel == channel && &other != &rows[row]; });
        if (base::isAvailable(channel) && !isTaken)
            choices << Assignment{channel}.text();
    }
    return choices;
}

// Whether a row gets its own channel depends on nothing that the loop changes, so the order of
// rows doesn't matter. A row that can't have its own number gives up a channel that another row is
// about to get: if row 3 holds channel 7 and row 7 gets its own, row 3 is cleared, and channel 7
// doesn't appear twice.
void assignDefaults(Assignments &rows)
{
    const auto getsItsOwn = [&rows](int row) {
        return row < std::min<int>(base::channelCount(), rows.size()) && !rows[row].isInUse
               && base::isAvailable(row);
    };
    for (int row = 0; row < std::ssize(rows); ++row) {
        std::optional<int> &channel = rows[row].channel;
        if (getsItsOwn(row))
            channel = row;
        else if (!rows[row].isInUse && channel && getsItsOwn(*channel))
            channel.reset();
    }
}

std::vector<Place> saveAssignments(const Assignments &rows)
{
    std::vector<Place> released;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        // Has to be read before the wiring is overwritten below, as it is what a released channel
        // is reported with.
        const std::optional<Place> before = wiredPlace(channel, int(rows.size()) / smbPositionsPerBoard);
        const auto row = std::ranges::find(rows, channel, &Assignment::channel);
        // A channel found in no row gets board -1, which checkIsFree lets pass and which is stored
        // as SMBbrd 0, meaning unassigned.
        const Place place = row != rows.end() ? placeOfRow(int(row - rows.begin())) : Place{.board = -1};
        if (!base::isAvailable(channel) || !checkIsFree(place))
            continue;
        records::VBPositionData &position = base::shared().positions[channel];
        position.SMBbrd = quint8(place.board + 1);
        position.SMBpos = quint8(place.position);
        if (before && row == rows.end())
            released.push_back(*before);
    }
    StorePosXX(base::allRecords);
    return released;
}

Result<void> checkIsFree(Place place)
{
    for (const int channel : channelsOn(place)) {
        if (!base::isAvailable(channel))
            return failure(
                QString("SB Module %1 SB Position %2 is in use by channel %3. The position setup is "
                        "not saved.")
                    .arg(place.board + 1)
                    .arg(place.position + 1)
                    .arg(base::shownNumber(channel)));
    }
    return {};
}

bool ValueInRangeList(const QString &text, int value)
{
    // Refuses a number of ten or more digits before IsInRange has to convert it, even one like
    // 1000000000 that would still fit 32 bits. Nine digits always fit.
    const bool overflows = text.contains(QRegularExpression("[1-9][0-9]{9}"));
    if (text.isEmpty() || (overflows && !text.contains(u"all", Qt::CaseInsensitive)))
        return false;
    return IsInRange(platform::toAnsi(text).constData(), &value) != 0;
}

} // namespace engine::devices::smb
