#include "platform/machine.h"
#include "testing/support.h"

#include <QProcess>
#include <QScopeGuard>
#include <QTemporaryDir>

namespace {

struct Desktop {
    const char *name, *path;
};

class ScreenSaver : public testing::TestWithParam<Desktop>
{
};

// The desktop may come up behind the tester, and heeds it only for as long as the connection stands.
TEST_P(ScreenSaver, StaysOffOnADesktopWhileTheProgramHoldsItsRequest)
{
    const QTemporaryDir folder;
    const QString address = "unix:path=" + folder.filePath("bus");
    qputenv("DBUS_SESSION_BUS_ADDRESS", address.toLocal8Bit());
    qputenv("DISPLAY", "none");
    QProcess bus, desktop;
    const QScopeGuard cleanUp([&] {
        platform::setScreenSaverActive(true);
        qunsetenv("DISPLAY");
        qunsetenv("DBUS_SESSION_BUS_ADDRESS");
        for (QProcess *process : {&desktop, &bus}) {
            process->kill();
            process->waitForFinished();
        }
    });
    platform::setScreenSaverActive(false);

    bus.start("dbus-daemon", {"--session", "--nofork", "--print-address", "--address=" + address});
    ASSERT_TRUE(bus.waitForReadyRead());
    const auto &[name, path] = GetParam();
    desktop.start("/usr/bin/python3", {"-c", R"(
import dbus, dbus.mainloop.glib, dbus.service, sys
from gi.repository import GLib
dbus.mainloop.glib.DBusGMainLoop(set_as_default=True)
name, path = sys.argv[1:]
bus = dbus.SessionBus()
class Desktop(dbus.service.Object):
    @dbus.service.method(name, sender_keyword='sender')
    def Inhibit(self, who, why, more=None, flags=None, sender=None):
        print('on', flush=True)
        bus.watch_name_owner(sender, lambda owner: owner or print('off', flush=True))
        return dbus.UInt32(1)
owned = dbus.service.BusName(name, bus)
Desktop(bus, path)
GLib.MainLoop().run()
)",
                                       name, path});
    QByteArray said;
    const auto says = [&](const QByteArray &all) {
        return test::eventually([&] { return (said += desktop.readAll()) == all; });
    };
    ASSERT_TRUE(says("on\n"));
    EXPECT_FALSE(desktop.waitForReadyRead(500)) << "GNOME forgets a request whose connection is closed";
    platform::setScreenSaverActive(true);
    EXPECT_TRUE(says("on\noff\n"));
}

INSTANTIATE_TEST_SUITE_P(Desktops, ScreenSaver,
                         testing::Values(Desktop{"org.freedesktop.ScreenSaver",
                                                 "/org/freedesktop/ScreenSaver"},
                                         Desktop{"org.gnome.SessionManager", "/org/gnome/SessionManager"}));

} // namespace
