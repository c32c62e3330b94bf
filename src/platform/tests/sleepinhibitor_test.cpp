#include "platform/processes/sleepinhibitor.h"
#include "testing/support.h"

#include <QProcess>
#include <QScopeGuard>
#include <QTemporaryDir>

namespace {

using platform::SleepInhibitor;

TEST(SleepInhibitor, IsListedByLogindForAsLongAsItLives)
{
    const QTemporaryDir folder;
    const QString address = "unix:path=" + folder.filePath("bus");
    qputenv("DBUS_SYSTEM_BUS_ADDRESS", address.toLocal8Bit());
    QProcess bus, logind;
    const QScopeGuard cleanUp([&] {
        qunsetenv("DBUS_SYSTEM_BUS_ADDRESS");
        for (QProcess *process : {&logind, &bus}) {
            process->kill();
            process->waitForFinished();
        }
    });
    EXPECT_FALSE(SleepInhibitor::acquire("Tester", "Cells are cycling."));

    bus.start("dbus-daemon", {"--session", "--nofork", "--print-address", "--address=" + address});
    ASSERT_TRUE(bus.waitForReadyRead());
    logind.start("/usr/bin/python3", {"-m", "dbusmock", "--system", "--template", "logind"});
    Result<SleepInhibitor> held;
    ASSERT_TRUE(test::eventually(
        [&] { return bool(held = SleepInhibitor::acquire("Tester", "Cells are cycling.")); }));

    const auto inhibitors = [] {
        QProcess query;
        query.start("dbus-send",
                    {"--system", "--print-reply", "--dest=org.freedesktop.login1", "/org/freedesktop/login1",
                     "org.freedesktop.login1.Manager.ListInhibitors"});
        query.waitForFinished();
        return query.readAll().simplified();
    };
    EXPECT_THAT(inhibitors().toStdString(),
                testing::HasSubstr(R"("sleep" string "Tester" string "Cells are cycling." string "block")"));
    held = SleepInhibitor();
    EXPECT_TRUE(test::eventually([&] { return inhibitors().endsWith("array [ ]"); }));
}

} // namespace
