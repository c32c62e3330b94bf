/*
 * Turns the settings in an ini file into one optional UDP endpoint for each board. Two general
 * switches choose the network prefix and the port for all boards together, and a switch for each
 * board decides whether it gets an address at all.
 */
#include "boards/addresses.h"

#include "platform/files/inichange.h"

namespace boards {
namespace {

constexpr quint16 defaultPort = 57540, otherPort = 10040;
constexpr int firstHostNumber = 100;

} // namespace

std::vector<std::optional<platform::Endpoint>> takeUdpAddresses(platform::IniFile &ini, int boards)
{
    // `value` comes in as the default, and settle may replace it with what the file says.
    const auto isOn = [&](QStringView section, const QString &key, bool value) {
        platform::settle(ini, section, key, value);
        return value;
    };
    const QString prefix = isOn(u"General", "DefAddrRange", true) ? "192.168.126." : "172.16.127.";
    const quint16 port = isOn(u"General", "DefPort", true) ? defaultPort : otherPort;
    std::vector<std::optional<platform::Endpoint>> addresses;
    for (int number = 0; number < boards; ++number) {
        // Added for every board, even one that stays empty, so that the index remains the board
        // number.
        auto &address = addresses.emplace_back();
        // Board 3 is looked up as Brd_03 and gets host number 103. A key that is not in the file
        // counts as off.
        if (isOn(u"Enabled", QString::asprintf("Brd_%02d", number), false))
            address = {platform::parseAddress(prefix + QString::number(firstHostNumber + number)).value_or(0),
                       port};
    }
    return addresses;
}

} // namespace boards
