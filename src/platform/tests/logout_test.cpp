#include "platform/processes/logout.h"
#include "testing/support.h"

#include <QProcess>
#include <QScopeGuard>
#include <QTemporaryDir>

namespace {

// Or GNOME's "Log Out" would cover the window's own question. Whoever never answers holds a logout up for a
// minute and a half.
TEST(Logout, WaitsForTheWindowsRefusalAndIsNotHeldUpWhenTheSessionEnds)
{
    const QTemporaryDir folder;
    const QString address = "unix:path=" + folder.filePath("bus");
    qputenv("DBUS_SESSION_BUS_ADDRESS", address.toLocal8Bit());
    qputenv("SESSION_MANAGER", "none");
    QProcess bus, desktop;
    const QScopeGuard cleanUp([&] {
        qunsetenv("SESSION_MANAGER");
        qunsetenv("DBUS_SESSION_BUS_ADDRESS");
        for (QProcess *process : {&desktop, &bus}) {
            process->kill();
            process->waitForFinished();
        }
    });
    bus.start("dbus-daemon", {"--session", "--nofork", "--print-address", "--address=" + address});
    ASSERT_TRUE(bus.waitForReadyRead());
    desktop.start("/usr/bin/python3", {"-c", R"(
import dbus, dbus.mainloop.glib, dbus.service
from gi.repository import GLib
dbus.mainloop.glib.DBusGMainLoop(set_as_default=True)
manager, path, client = 'org.gnome.SessionManager', '/org/gnome/SessionManager', '/org/gnome/SessionManager/Client1'
bus = dbus.SessionBus()
class Manager(dbus.service.Object):
    @dbus.service.method(manager, in_signature='ss', out_signature='o')
    def RegisterClient(self, name, startup):
        GLib.timeout_add(100, session.ask)
        return client
class Session(dbus.service.Object):
    asked = 0
    def ask(self):
        self.asked += 1
        (self.QueryEndSession if self.asked < 6 else self.EndSession)(0)
        return True
    @dbus.service.signal(manager + '.ClientPrivate', signature='u')
    def QueryEndSession(self, flags):
        self.question = 'May it end?'
    @dbus.service.signal(manager + '.ClientPrivate', signature='u')
    def EndSession(self, flags):
        self.question = 'It ends.'
    @dbus.service.method(manager + '.ClientPrivate', in_signature='bs')
    def EndSessionResponse(self, agrees, reason):
        print(self.question, bool(agrees), flush=True)
        loop.quit()
owned = dbus.service.BusName(manager, bus)
answering, session, loop = Manager(bus, path), Session(bus, client), GLib.MainLoop()
print('ready', flush=True)
loop.run()
)"});
    ASSERT_TRUE(desktop.waitForReadyRead());
    platform::delayLogout();
    EXPECT_TRUE(desktop.waitForFinished());
    EXPECT_EQ(desktop.readAll(), "ready\nIt ends. True\n");
}

} // namespace
