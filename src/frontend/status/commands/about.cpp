/*
 * Gathers the program's version, the build dates, the system mode and the state of the disk into
 * one text, with a line for each. The engine's DLL supplies the dates, the name of Windows and the
 * special firmware, which gets a line only when there is one.
 */
#include "frontend/status/commands/about.h"

#include "frontend/startup/engine/dll.h"
#include "frontend/startup/state/state.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"

#include <QCoreApplication>

namespace frontend {
namespace {

// Neither 10^9 nor 2^30: a total of 512,000,000,000 is shown as 500 GB.
constexpr double gigabyte = 1024 * 1e6;

QString systemModeText(int systemType)
{
    static const QStringList modes = {"Lab tester mode",
                                      "500 ms SR Formation mode",
                                      "500 ms MR High volume primary cell tester",
                                      "50 ms MR High volume cell tester",
                                      "R950 High power mode (Kaltor)",
                                      "R950 High power mode (Trevik)",
                                      "R950 High power mode (Trevik IGBT)",
                                      "R950 High power mode (Trevik IGBT - II)"};
    // An index outside 0 to 7, also a negative one, gets the text with its number.
    return modes.value(systemType, QString::asprintf("Unknown mode % d", systemType));
}

QString specialFirmwareText()
{
    // Zeroed, so that a buffer the DLL leaves untouched reads as no firmware. The length stops at
    // the first zero, or at 256 if there is none.
    char buffer[256] = {};
    dll::GetSpecialBINString(buffer);
    return platform::trim(platform::fromAnsi(QByteArrayView(buffer, qstrnlen(buffer, sizeof buffer))));
}

} // namespace

QString aboutText()
{
    QStringList lines = {"Version: MR 32-bit version "
                             + QCoreApplication::applicationVersion().section(u'.', 0, 2),
                         "EXE date: " + platform::dateTimeText(dll::TvkTest32ExeDT_DLL()),
                         "DLL date: " + platform::dateTimeText(dll::TvkTest32DLLDT_DLL()),
                         systemModeText(settings().SystemType)};
    if (const QString firmware = specialFirmwareText(); !firmware.isEmpty())
        lines << firmware;
    // If the disk can't be read, both sizes are given as 0 and the other lines still appear.
    const platform::DiskSpace disk = platform::diskSpace(paths().TrevikPath).value_or(platform::DiskSpace{});
    lines << ""
          << "Windows version: " + platform::fromAnsi(dll::WinName())
          << "Total space = " + platform::formatFixed(double(disk.total) / gigabyte, 1) + " GB"
          << "Free available disk space = " + platform::formatGeneral(double(disk.available) / gigabyte)
                 + " GB";
    return lines.join("\r\n");
}

} // namespace frontend
