/*
 * Reads the network settings of the SMB4 boards, one "Board_000"-style section per board. Values
 * that were used are written back, and the key that doesn't fit the kind of board is removed.
 */
#include "engine/devices/smb4/setup/addressfile.h"

#include "platform/files/inichange.h"

namespace engine::devices::smb4 {
namespace {

constexpr quint16 defaultPort = 57520;

TBoardAddressSettings readBoard(platform::IniFile &file, int index)
{
    const QString section = QString::asprintf("Board_%03d", index);
    // The default address counts from 1 while the section counts from 0: Board_000 gets
    // 192.168.126.1.
    TBoardAddressSettings board{
        .IP = file.readString(section, u"IP", QString("192.168.126.%1").arg(index + 1))};
    if (board.IP.startsWith(u"RAW", Qt::CaseInsensitive)) {
        board.IP = "RAW ETHERNET";
        file.writeString(section, u"IP", board.IP);
        platform::settle(file, section, u"RawBoardAddress", board.RawBrdAddress.emplace(quint8(index)));
        file.removeKey(section, u"Port");
        return board;
    }
    file.writeString(section, u"IP", board.IP);
    board.Port = defaultPort;
    platform::settle(file, section, u"Port", board.Port);
    // A text that is no address leaves ControllerSockAddr empty, while IP and Port keep what was
    // read.
    if (const auto address = platform::parseAddress(board.IP))
        board.ControllerSockAddr = platform::Endpoint{*address, board.Port};
    file.removeKey(section, u"RawBoardAddress");
    return board;
}

} // namespace

std::vector<TBoardAddressSettings> readBoardAddresses(platform::IniFile &file, int boards)
{
    file.writeInt(u"General", u"Revision", 0);
    std::vector<TBoardAddressSettings> addresses;
    for (int index = 0; index < boards; ++index)
        addresses.push_back(readBoard(file, index));
    return addresses;
}

} // namespace engine::devices::smb4
