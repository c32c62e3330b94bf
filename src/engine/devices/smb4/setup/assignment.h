#pragma once

#include "engine/devices/smb4/setup/draft.h"

// Which channel reads which battery, and the saving of what the operator has edited.
namespace engine::devices::smb4 {

// One for each position of each board, in order.
struct Assignment {
    std::optional<int> channel;
    bool isInUse = false;

    QString text() const;
};
using Assignments = std::vector<Assignment>;

Place placeOfRow(int row);
bool isFree(int channel);

Assignments currentAssignments();
// "Not assigned" and the free channels that no other row has.
QStringList channelChoices(const Assignments &rows, int row);
void assignDefaults(Assignments &rows);
// Channels that hold a test keep what they have.
void saveAssignments(const Assignments &rows);

// The data file of a test describes the fields as they were at its start, so they must stay.
Result<void> checkIsFree(Place place);
// Into the tables and to the module; the caller stores the files.
Result<void> applyPosition(Place place, const PositionDraft &draft);
Result<void> SavePos(Place place, const PositionDraft &draft); // with the files

// "1-4,7" or "all"; an empty text holds nothing.
bool ValueInRangeList(const QString &text, int value);

} // namespace engine::devices::smb4
