#include "platform/processes/sleepinhibitor.h"

#include "platform/posix.h"

#include <QScopeGuard>

#include <fcntl.h>
#include <systemd/sd-bus.h>

namespace platform {

Result<SleepInhibitor> SleepInhibitor::acquire(const QString &who, const QString &why)
{
    constexpr quint64 patienceUs = 2'000'000;
    sd_bus *bus = nullptr;
    sd_bus_message *reply = nullptr;
    const QScopeGuard release([&] {
        sd_bus_message_unref(reply);
        sd_bus_close_unref(bus);
    });

    int lock = -1; // belongs to the reply
    int outcome = sd_bus_open_system(&bus);
    if (outcome >= 0)
        outcome = sd_bus_set_method_call_timeout(bus, patienceUs);
    if (outcome >= 0)
        outcome = sd_bus_call_method(bus, "org.freedesktop.login1", "/org/freedesktop/login1",
                                     "org.freedesktop.login1.Manager", "Inhibit", nullptr, &reply, "ssss",
                                     "sleep", qUtf8Printable(who), qUtf8Printable(why), "block");
    if (outcome >= 0)
        outcome = sd_bus_message_read(reply, "h", &lock);
    if (outcome >= 0 && (lock = ::fcntl(lock, F_DUPFD_CLOEXEC, 0)) < 0)
        outcome = -errno;
    if (outcome < 0)
        return failure(QString("Cannot keep the computer from suspending: %1.").arg(posix::reason(-outcome)));

    SleepInhibitor inhibitor;
    inhibitor.m_lock = std::make_shared<posix::Descriptor>(lock);
    return inhibitor;
}

} // namespace platform
