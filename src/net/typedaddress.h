#pragma once

#include "platform/texts/numbers.h"

#include <QStringList>

namespace net {

// "127.000.000.001" gives "127.0.0.1". A part that is no number becomes 0, and an empty one ends the address.
inline QString TrimIPaddr(const QString &typed)
{
    QString address;
    const QStringList parts = typed.split(u'.');
    for (qsizetype index = 0; index < parts.size() && !parts[index].isEmpty(); ++index) {
        address += QString::number(platform::parseInt(parts[index]).value_or(0));
        if (index + 1 < parts.size())
            address += u'.';
    }
    return address;
}

} // namespace net
