#pragma once

#include "nettools/installation/systemmode.h"
#include "records/forward.h"

#include <QStringList>

#include <optional>

namespace nettest {

// What a box says about a reply; nothing for one that is shown elsewhere or not at all.
std::optional<QString> messageAbout(const records::remote::TUDPData &reply, nettools::SystemMode mode);

// The same for the replies to commands.
std::optional<QString> resultOfCommand(const records::remote::TUDPData &reply);

// In capitals, behind "0x".
QString hex(quint64 value, int digits = 2);

// "NAME: 12"
inline QString line(const QString &name, qint64 value)
{
    return name + ": " + QString::number(value);
}

} // namespace nettest
