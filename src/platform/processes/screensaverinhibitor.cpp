#include "platform/processes/screensaverinhibitor.h"

#include "platform/patience.h"

#include <condition_variable>
#include <memory>
#include <mutex>

#include <systemd/sd-bus.h>

namespace platform {
namespace {

constexpr std::chrono::seconds lookInterval(2);
constexpr quint64 patienceUs = 2'000'000;

using Bus = std::unique_ptr<sd_bus, decltype([](sd_bus *bus) { sd_bus_close_unref(bus); })>;

Bus openSessionBus()
{
    sd_bus *bus = nullptr;
    if (sd_bus_open_user(&bus) >= 0)
        sd_bus_set_method_call_timeout(bus, patienceUs);
    return Bus(bus);
}

// The request ends with the connection on which it was made.
class Request
{
public:
    Request(const QString &who, const QString &why) : m_who(who.toUtf8()), m_why(why.toUtf8()) {}

    void uphold()
    {
        if (!m_bus || sd_bus_is_open(m_bus.get()) <= 0) {
            m_bus = openSessionBus();
            m_keeper.clear();
        }
        const bool isHeld =
            !m_keeper.isEmpty() && sd_bus_get_name_creds(m_bus.get(), m_keeper.data(), 0, nullptr) >= 0;
        if (!m_bus || isHeld)
            return;
        constexpr quint32 noWindow = 0, idleness = 8;
        m_keeper = inhibit("org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver", "ss", m_who.data(),
                           m_why.data());
        if (m_keeper.isEmpty())
            m_keeper = inhibit("org.gnome.SessionManager", "/org/gnome/SessionManager", "susu", m_who.data(),
                               noWindow, m_why.data(), idleness);
    }

private:
    // Who grants it, by the name that nobody else on the bus ever gets.
    template<typename... Arguments>
    QByteArray inhibit(const char *service, const char *path, const char *types, Arguments... arguments)
    {
        sd_bus_message *reply = nullptr;
        const int outcome = sd_bus_call_method(m_bus.get(), service, path, service, "Inhibit", nullptr,
                                               &reply, types, arguments...);
        const QByteArray keeper = outcome < 0 ? nullptr : sd_bus_message_get_sender(reply);
        sd_bus_message_unref(reply);
        return keeper;
    }

    QByteArray m_who, m_why;
    Bus m_bus;
    QByteArray m_keeper;
};

} // namespace

ScreenSaverInhibitor::ScreenSaverInhibitor(const QString &who, const QString &why)
{
    runDetached([who, why, end = m_end.get_token()] {
        Request request(who, why);
        std::mutex unshared;
        std::condition_variable_any pause;
        std::unique_lock lock(unshared);
        while (!end.stop_requested()) {
            request.uphold();
            pause.wait_for(lock, end, lookInterval, [] { return false; });
        }
    });
}

} // namespace platform
