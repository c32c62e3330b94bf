/*
 * Registers the program with GNOME's session manager on a thread of its own, then stays on the
 * user's bus to agree whenever the session ends. The steps share one outcome: the first that fails
 * skips the rest, and the thread ends without a word.
 */
#include "platform/processes/logout.h"

#include "platform/patience.h"

#include <QCoreApplication>
#include <QScopeGuard>

#include <systemd/sd-bus.h>

namespace platform {
namespace {

constexpr auto manager = "org.gnome.SessionManager", managerPath = "/org/gnome/SessionManager",
               clientInterface = "org.gnome.SessionManager.ClientPrivate";

// Answers at the object path that the signal came from, which is our own client's. Without a
// callback, no reply is awaited.
int agreeToEnd(sd_bus_message *question, void *, sd_bus_error *)
{
    return sd_bus_call_method_async(sd_bus_message_get_bus(question), nullptr, manager,
                                    sd_bus_message_get_path(question), clientInterface, "EndSessionResponse",
                                    nullptr, nullptr, "bs", true, "");
}

// Whether the session may end is left to the program's window. Once it does end, nobody has to wait.
void answerManager(const QByteArray &who)
{
    sd_bus *bus = nullptr;
    sd_bus_message *registration = nullptr;
    // Both calls accept null, so this holds after a failure at any step. `client` points into the
    // registration, which therefore has to stay until the match is made.
    const QScopeGuard release([&] {
        sd_bus_message_unref(registration);
        sd_bus_close_unref(bus);
    });
    const char *client = nullptr;
    int outcome = sd_bus_open_user(&bus);
    if (outcome >= 0)
        outcome = sd_bus_call_method(bus, manager, managerPath, manager, "RegisterClient", nullptr,
                                     &registration, "ss", who.data(), "");
    if (outcome >= 0)
        outcome = sd_bus_message_read(registration, "o", &client);
    if (outcome >= 0)
        outcome = sd_bus_match_signal(bus, nullptr, manager, client, clientInterface, "EndSession",
                                      agreeToEnd, nullptr);
    // A positive outcome means that something was processed and more may be queued, so the wait
    // comes only after a 0.
    while (outcome >= 0 || outcome == -EINTR) {
        outcome = sd_bus_process(bus, nullptr);
        if (outcome == 0)
            outcome = sd_bus_wait(bus, UINT64_MAX);
    }
}

} // namespace

void delayLogout()
{
    if (!qEnvironmentVariableIsEmpty("SESSION_MANAGER")) // or nobody asks the program's window
        runDetached([who = QCoreApplication::applicationName().toUtf8()] { answerManager(who); });
}

} // namespace platform
