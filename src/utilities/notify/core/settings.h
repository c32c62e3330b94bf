#pragma once

#include "platform/result.h"
#include "utilities/notify/core/rabbitmq.h"

#include <span>
#include <vector>

namespace notify {

struct EventKind {
    int SysEventType = 0, SysEventID = 0;
    bool operator==(const EventKind &) const = default;
};

std::span<const EventKind> defaultEvents();
// Whatever is chosen: a stored choice may be older than these events.
bool isAlwaysReported(const EventKind &event);

struct Settings {
    QString SystemID, SystemPath;
    QString SMTPHost; // empty: no mail
    int SMTPPort = 25;
    QStringList EmailAdresses;
    QString FromAddress;
    bool UseSSL = false;
    QString SMTPUserName, SMTPPassword; // only with UseSSL
    Broker RabbitMQ;
    std::vector<EventKind> Events; // to be reported besides
};

// From the section [TvkNotify] of the system's System.ini. What can't be read there is left out and named in
// `remarks`.
Result<Settings> LoadSettings(QStringList &remarks);
// True if this is what makes the tester open the notifier, which it does from its next start on.
Result<bool> SaveSettings(const Settings &settings);

} // namespace notify
