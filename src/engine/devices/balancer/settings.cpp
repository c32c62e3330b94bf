/*
 * Reads and writes CellBalance.ini and works out which boards belong together. Loading replaces
 * unusable values one by one, gives each board its address and channel, and then builds the
 * groups. BuildBalancerGroups derives SlaveList and GroupOrder from the addresses and channels
 * alone, so it has to run again whenever one of these changes.
 */
#include "engine/devices/balancer/settings.h"

#include "engine/base/state/shared.h"
#include "platform/files/inifile.h"
#include "platform/texts/numbers.h"

namespace engine::devices {
namespace {

using platform::IniFile;

constexpr QStringView general = u"General_Settings";

QString iniPath()
{
    return base::systemFile(u"CellBalance.ini");
}

QString sectionOf(int board)
{
    return QString::asprintf("Balancer_%03d", board);
}

int addressPart(const QString &text, int fallback)
{
    const int part = platform::parseInt(text).value_or(0);
    // The part has to lie within 1 to 255; 0 and text that is no number give the fallback.
    return part >= 1 && part <= std::numeric_limits<quint8>::max() ? part : fallback;
}

// What stands behind the last point of a short text is its third part: "10.1" gives "10.168.1.".
QString networkOf(const QString &text)
{
    QStringList parts = text.split(u'.');
    // Empty parts go in before the last one and then take their defaults, so an empty text gives
    // "192.168.127.". A fourth part is ignored.
    while (parts.size() < 3)
        parts.insert(parts.size() - 1, QString());
    return QString("%1.%2.%3.")
        .arg(addressPart(parts[0], 192))
        .arg(addressPart(parts[1], 168))
        .arg(addressPart(parts[2], 127));
}

} // namespace

Result<BalancerSetup> loadCellBalanceIni(int boards, int channels)
{
    return IniFile::load(iniPath()).map([&](const IniFile &ini) {
        BalancerSetup setup;
        setup.IPAddressRange = networkOf(ini.readString(general, u"IP_address"));
        if (const int port = ini.readInt(general, u"Port", 0);
            port > 0 && port < std::numeric_limits<quint16>::max())
            setup.DestPort = port;
        for (int index = 0; index < boards; ++index) {
            TBalancerBoard &board = setup.BalanceData.emplace_back();
            const QString section = sectionOf(index);
            // Without a usable address the first board gets 1, the second 2 and so on.
            setBalancerAddress(board, setup.IPAddressRange,
                               addressPart(ini.readString(section, u"Address"), index + 1));
            if (const int channel = ini.readInt(section, u"Chan", -1); channel >= 0 && channel < channels)
                board.TestChan = channel;
        }
        BuildBalancerGroups(setup.BalanceData);
        return setup;
    });
}

Result<void> SaveCellBalanceIni(const BalancerSetup &setup)
{
    IniFile ini;
    // The 0 completes the address for the file; networkOf drops it again on loading.
    ini.writeString(general, u"IP_address", setup.IPAddressRange + u'0');
    ini.writeInt(general, u"Port", setup.DestPort);
    for (int index = 0; const TBalancerBoard &board : setup.BalanceData) {
        const QString section = sectionOf(index++);
        ini.writeInt(section, u"Address", board.OctetAddr);
        ini.writeInt(section, u"Chan", board.TestChan);
    }
    return ini.save(iniPath());
}

// The last part has to fit into a quint8: OctetAddr is narrowed to that, while IPAddress takes the
// number as it is.
void setBalancerAddress(TBalancerBoard &board, const QString &range, int lastPart)
{
    board.OctetAddr = quint8(lastPart);
    board.IPAddress = range + QString::number(lastPart);
}

void BuildBalancerGroups(std::vector<TBalancerBoard> &boards)
{
    const auto addressOf = [&](int index) { return boards[std::size_t(index)].OctetAddr; };
    for (TBalancerBoard &board : boards) {
        board.SlaveList.clear();
        for (const TBalancerBoard &other : boards) {
            // The distance from the first element is the board's index. Boards without a channel
            // share -1 and are listed with each other as well.
            if (&other != &board && other.TestChan == board.TestChan)
                board.SlaveList.push_back(int(&other - boards.data()));
        }
        std::ranges::stable_sort(board.SlaveList, {}, addressOf);
        // The front of the sorted list is the lowest of the others. With addresses 5, 3 and 9 on
        // one channel, the board at 3 sees 5 in front and leads, while the other two see 3 and are
        // members.
        board.GroupOrder = board.SlaveList.empty()                                ? TBalancerBoard::Alone
                           : addressOf(board.SlaveList.front()) < board.OctetAddr ? TBalancerBoard::Member
                                                                                  : TBalancerBoard::Leader;
    }
}

} // namespace engine::devices
