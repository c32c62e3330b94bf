#pragma once

#include "platform/messages.h"

// Message boxes for which the caller waits.
namespace datamgmt {

using platform::confirm;
using platform::confirmCarefully; // before something is lost
using platform::succeeded;
using platform::tell;

// One to a line, and no more than fit into a box.
inline QString listedLines(const QStringList &lines)
{
    constexpr qsizetype most = 10;
    const qsizetype more = lines.size() - most;
    return lines.first(std::min(most, lines.size())).join(u'\n')
           + (more > 0 ? QString("\nand %1 more").arg(more) : QString());
}

} // namespace datamgmt
