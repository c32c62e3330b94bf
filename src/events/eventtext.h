#pragma once

#include "records/forward.h"

#include <QString>

namespace events {

// The sentence for a record, the same in every program. It ends in " Code [type:code]", and for an unknown
// event that is all of it. People read the channels as the main window shows them, with that tester's offset;
// what programs read has them from 1, without it.
QString SysEventText(const records::TSysEventStruct &record, qint64 channelNumberOffset);
inline constexpr qint64 forPrograms = 0;

// The number of a record's channel as people read it.
qint64 shownChannel(const records::TSysEventStruct &record, qint64 channelNumberOffset);

// ", channel 7" where the sentence of a channel's event doesn't name it, or else nothing. For people.
QString channelLeftOut(const records::TSysEventStruct &record, qint64 channelNumberOffset);

// A record's board or channel, which count from 0, in a list of events: "-" without one.
QString numberFromOne(quint16 index);

} // namespace events
