#pragma once

#include "nettools/installation/systemmode.h"
#include "platform/result.h"

// Replies are handled as text, so that a broken one can be looked at too.
namespace jsonprobe {

// Cut to what the box shows, and with the step counted from 1.
QString shownReply(const QByteArray &block, nettools::SystemMode mode);
// A line for each member.
QString reindented(const QString &reply);
// The whole number of the first member of that name.
Result<int> valueInReply(const QString &reply, const QString &member);

} // namespace jsonprobe
