/*
 * Gives drivers their common ground: the range of chambers, the text that tells which chambers
 * share a line, and one MainLink for each such text. PingController() makes a link at its first
 * use, and leaveLine() removes it once the derived class has had its last call for the chamber.
 */
#include "chamber/core/driver.h"

#include "platform/time/ticker.h"
#include "records/devices/chambertypes.h"

namespace chamber {
namespace {

constexpr int everyChamber = records::sharedChambers;

ChamberRange rangeOf(const Setup &setup, const Driver::Manners &manners)
{
    const int count = manners.chamberCount
                          ? *manners.chamberCount
                          : setup.settings.number("General_Settings", "MaxChambers", 1, 1, everyChamber);
    // Own chambers go before any count. A count of 0 makes the range 1 to 0, which holds no
    // chamber.
    return setup.host.configuration.ownChambers.value_or(
        ChamberRange{1, std::clamp(count, 0, manners.mostChambers)});
}

} // namespace

Driver::Driver(const Setup &setup, const Manners &manners)
    : m_host(setup.host), m_manners(manners), m_range(rangeOf(setup, manners))
{}

QString Driver::lineOf(int chamber) const
{
    const MainLinkSettings &link = configuration().mainLinkOf(chamber);
    if (link.usesIp)
        return link.address + u':' + QString::number(link.port);
    // Where the number is an address, each chamber gets a text, and so a link, of its own.
    const bool isAddress = link.isComPortAddress && m_manners.mainLink.knowsComPortAsAddress;
    return "COM " + QString::number(isAddress ? chamber : link.comPort);
}

bool Driver::isOrder(const SetPoint &wanted) const
{
    return !wanted.isEmpty() || m_manners.takesOpenValues
           || (wanted.namesOutputs() && records::chamberType(configuration().type).hasOutputs);
}

void Driver::leaveLine(const std::vector<int> &chambers)
{
    for (const int number : chambers) {
        // Outside the lock, as an override may use PingController(), which takes the same mutex.
        leave(number);
        const std::scoped_lock lock(m_mutex);
        // Driver::lineOf, not an override, gives the key that PingController() stores under.
        m_mainLinks.erase(Driver::lineOf(number));
    }
}

Result<QByteArray> Driver::PingController(int chamber, QByteArrayView request)
{
    // The lock covers the map alone; the exchange runs without it, so that a slow chamber holds up
    // no other line. References into a std::map stay valid while other entries come and go.
    const auto link = [&]() -> MainLink & {
        const std::scoped_lock lock(m_mutex);
        return m_mainLinks
            .try_emplace(Driver::lineOf(chamber), configuration().mainLinkOf(chamber), m_manners.mainLink,
                         sharedWire())
            .first->second;
    };
    return link().PingController(chamber, request).map([&](const QByteArray &reply) {
        m_host.chamber(chamber).noteReply();
        return reply;
    });
}

bool Driver::pause(std::chrono::milliseconds time) const
{
    return platform::sleepUnlessStopped(ceil<std::chrono::milliseconds>(m_host.hurried(time)),
                                        m_stop.get_token());
}

void Driver::logDetail(const QString &line) const
{
    if (m_host.isVerbose())
        AddCommStatus(line);
}

Result<void> Driver::changeSettings(const std::function<void(platform::IniFile &)> &change) const
{
    return m_host.changeSettings(change);
}

} // namespace chamber
