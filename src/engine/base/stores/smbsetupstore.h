#pragma once

#include "records/smartbattery/scans.h"

// Where the fields of a smart battery's scan list lie. Loading and storing the lists is in configstores.h.
namespace engine::base {

// Of the position's first field, in its board's memory.
int smbReplyAddress(int position);

// BoardAddress, ReplyOffset and RawOffset of the fields in use.
void computeSmbOffsets(records::TSMBPosSettings &setup, int position);

// Puts the field's InvalidMarker in place of its data.
void markSmbFieldUnread(const records::TSMBField &field, records::TSMBhdr &raw);

} // namespace engine::base
