#pragma once

#include "engine/devices/smbsetup/draft.h"
#include "engine/devices/smbsetup/place.h"

// The setup of the smart-battery boards of the first three generations, to and from the operator's texts.
namespace engine::dialogs {

using devices::smb::FieldRow;
using devices::smb::FieldRows;
using devices::smb::PositionDraft;
using SmbPlace = devices::smb::Place;

int smbBoardCount();
QStringList busTypesOf(int board);

PositionDraft smbDraftOf(SmbPlace place);
// Into the files, and then to the boards, whose polling sends the lists. A failure changes nothing.
Result<void> saveSmbPositions(const std::vector<SmbPlace> &places, const PositionDraft &draft);
// An empty one when no channel reads the position.
void sendSmbList(SmbPlace place);

int pingPeriodOf(int board);
Result<void> savePingPeriod(int board, int milliseconds);

// As enterCell, but a number that is too large is refused, and "Word Flip" keeps the byte count.
bool enterSmbCell(FieldRow &row, int column, const QString &text);
// Of the 512 bytes that the board has for a position.
int smbReplyBytes(int board, const FieldRows &rows);

} // namespace engine::dialogs
