#pragma once

#include "platform/messages.h"

// Message boxes for which the caller waits.
namespace datamgmt {

using platform::confirm;
using platform::confirmCarefully; // before something is lost
using platform::orComplain;
using platform::tell;

// Each once, and no more than fit into a box.
inline QString listed(QStringList items, const QString &separator = ", ", const QString &last = " ")
{
    items.removeDuplicates();
    constexpr qsizetype most = 10;
    const qsizetype more = items.size() - most;
    return items.first(std::min(most, items.size())).join(separator)
           + (more > 0 ? last + QString("and %1 more").arg(more) : QString());
}

inline QString listedLines(const QStringList &lines)
{
    return listed(lines, "\n", "\n");
}

} // namespace datamgmt
