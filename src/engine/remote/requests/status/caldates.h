#pragma once

#include "records/forward.h"

#include <QString>

#include <map>

namespace engine::remote {

// The latest calibration of each kind by channel, from the two verification logs in that folder.
std::map<int, records::remote::TCalDates> GetCalDates(const QString &systemFolder);

// 1 to 12 by the beginning of a name in one of several languages; 0 for none.
int MonthFromName(const QString &name);

} // namespace engine::remote
