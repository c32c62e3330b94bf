#pragma once

#include "records/sysevent.h"

#include <QString>

namespace events {

// The sentence for a record, the same in every program. It ends in " Code [type:code]", and for an unknown
// event that is all of it.
QString SysEventText(const records::TSysEventStruct &record);

} // namespace events
