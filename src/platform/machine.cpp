#include "platform/machine.h"

#include "platform/files/inifile.h"
#include "platform/processes/screensaverinhibitor.h"

#include <QCoreApplication>
#include <QFile>
#include <QProcess>
#include <QSysInfo>
#include <QVersionNumber>

namespace platform {
namespace {

constexpr quint64 userAddressSpace = quint64(1) << 47;
constexpr int displayPatienceMs = 2000;

QByteArray kernelReport(const char *path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// From a line such as "MemTotal:   16314208 kB".
quint64 bytesIn(const QByteArray &report, QByteArrayView label)
{
    const qsizetype line = report.indexOf(label);
    if (line < 0)
        return 0;
    const qsizetype start = line + label.size();
    return report.mid(start, report.indexOf("kB", start) - start).trimmed().toULongLong() * 1024;
}

} // namespace

SystemVersion systemVersion()
{
    const auto number = QVersionNumber::fromString(QSysInfo::kernelVersion());
    const QString kernel = QSysInfo::kernelType() + u' ' + QSysInfo::kernelVersion();
    return {quint32(number.majorVersion()), quint32(number.minorVersion()), quint32(number.microVersion()),
            kernel, QSysInfo::prettyProductName() + ", " + kernel};
}

MemoryStatus memoryStatus()
{
    const QByteArray system = kernelReport("/proc/meminfo");
    return {.total = bytesIn(system, "MemTotal:"),
            .available = bytesIn(system, "MemAvailable:"),
            .swapTotal = bytesIn(system, "SwapTotal:"),
            .swapFree = bytesIn(system, "SwapFree:"),
            .addressSpace = userAddressSpace,
            .addressSpaceFree = userAddressSpace - bytesIn(kernelReport("/proc/self/status"), "VmSize:")};
}

QString screenSaverProgram()
{
    const auto store = IniFile::load(userStorePath("Control Panel"));
    return store ? store->readString(u"Desktop", u"SCRNSAVE.EXE") : QString();
}

Result<void> setScreenSaverActive(bool active)
{
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
        return {};
    // A desktop has a saver of its own, and doesn't heed the display's.
    static std::optional<ScreenSaverInhibitor> inhibitor;
    if (active)
        inhibitor.reset();
    else if (!inhibitor)
        inhibitor.emplace(QCoreApplication::applicationName(), "What it shows must stay in sight.");

    const auto cannotSwitch = [](const QString &reason) {
        return failure(QString("Cannot switch the screen saver: %1.").arg(reason));
    };
    QProcess xset;
    xset.start("xset", {"s", active ? "on" : "off"});
    if (!xset.waitForStarted())
        return cannotSwitch("install the program \"xset\"");
    if (!xset.waitForFinished(displayPatienceMs)) {
        xset.kill();
        xset.waitForFinished();
        return cannotSwitch("the display does not answer");
    }
    if (xset.exitStatus() != QProcess::NormalExit || xset.exitCode() != 0)
        return cannotSwitch(QString::fromLocal8Bit(xset.readAllStandardError()).simplified());
    return {};
}

} // namespace platform
