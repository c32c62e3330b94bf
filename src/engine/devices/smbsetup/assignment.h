#pragma once

#include "engine/devices/smbsetup/place.h"
#include "platform/result.h"

#include <QStringList>

// Which channel reads which battery.
namespace engine::devices::smb {

// One for each position of each board, in order.
struct Assignment {
    std::optional<int> channel;
    bool isInUse = false;

    QString text() const;
    bool operator==(const Assignment &) const = default;
};
using Assignments = std::vector<Assignment>;

std::optional<Place> wiredPlace(int channel, int boards);
std::vector<int> channelsOn(Place place);

Assignments currentAssignments(int boards);
// "Not assigned" and the free channels that no other row has.
QStringList channelChoices(const Assignments &rows, int row);
// Each position gets the channel of its own number, where neither holds a test: a neighbour's would be
// charged by the readings of another battery.
void assignDefaults(Assignments &rows);
// Channels that hold a test keep what they have, and nobody joins them. Returns the places of the channels
// that now have none.
std::vector<Place> saveAssignments(const Assignments &rows);

// The data file of a test describes the fields as they were at its start, so they must stay.
Result<void> checkIsFree(Place place);

// "1-4,7" or "all"; an empty text holds nothing.
bool ValueInRangeList(const QString &text, int value);

} // namespace engine::devices::smb
