/*
 * Sets up a controller on settings files of the test's own and plays the tester towards it through
 * the shared blocks. Orders and requests go out as flags beside their values, readings come back
 * the same way, and the lines that the controller tells are gathered from its journal. Waiting
 * means asking again until the patience runs out.
 */
#include "chamber/tests/bench/bench.h"

#include "chamber/drivers/registry.h"

namespace test {

using namespace chamber;
using namespace records;

ChamberBench::ChamberBench(Site site)
{
    const QByteArray type = QByteArray::number(site.type);
    const QByteArray address = platform::addressText(firstAddress).toLatin1();
    // The files must be in place before readConfiguration looks for them.
    putFile(systemFolder + "\\System.ini", "[System_Settings]\r\nEnvironmental_Chamber=" + type
                                               + "\r\nEnvironmental_Chamber_IP=" + address + "\r\n"
                                               + site.system);
    if (!site.settings.isEmpty())
        putFile(systemFolder + "\\EVType" + type + ".ini", site.settings);
    const formats::Installation installation{.programFolder = "C:\\Trevik", .systemFolder = systemFolder};
    const auto host =
        std::make_shared<Host>(must(readConfiguration(formats::Tester::TG, installation)), share, site.haste);
    controller = std::make_unique<Controller>(host, site.make ? site.make : makeDriver);
}

void ChamberBench::set(int chamber, std::optional<float> celsius, std::optional<float> humidity)
{
    // The values go in before the flag, since the controller may act as soon as it sees
    // NewSetPoint.
    share.record(chamber).SetTempK = celsius.value_or(openTemperature) + 273.15f;
    share.record(chamber).SetHum = humidity.value_or(openHumidity);
    share.flags(chamber) |= EVFlag::NewSetPoint;
}

std::optional<Reading> ChamberBench::read(int chamber, std::chrono::milliseconds patience)
{
    // Cleared ahead of the request, or an earlier reading would pass for the answer.
    share.flags(chamber) &= ~EVFlag::ReadingValid;
    share.flags(chamber) |= EVFlag::ReadRequest;
    if (!eventually([&] { return (share.flags(chamber) & EVFlag::ReadingValid) != 0; }, patience))
        return std::nullopt;
    Reading reading{.celsius = share.record(chamber).ActTempK - 273.15f,
                    .inputs = share.extension(chamber).DigIn};
    // A negative value stands for no humidity and leaves the reading without one.
    if (share.record(chamber).ActHum >= 0)
        reading.humidity = share.record(chamber).ActHum;
    return reading;
}

bool ChamberBench::reaches(int chamber, float celsius)
{
    return eventually([&] {
        const auto reading = read(chamber);
        return reading && std::abs(*reading->celsius - celsius) < 0.01;
    });
}

QStringList ChamberBench::lines()
{
    // Kept here, so a line that one check has taken from the journal is still found by the next.
    return m_lines += controller->host().journal.take();
}

bool ChamberBench::eventuallyTells(const QString &line)
{
    return eventually([&] { return lines().filter(line).size() > 0; });
}

} // namespace test
