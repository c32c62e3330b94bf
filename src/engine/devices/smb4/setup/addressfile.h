#pragma once

#include "platform/files/inifile.h"
#include "platform/network/socket.h"

// SMB4BoardAddresses.cfg
namespace engine::devices::smb4 {

struct TBoardAddressSettings {
    QString IP; // or "RAW ETHERNET": nothing reaches such a board
    quint16 Port = 0;
    std::optional<quint8> RawBrdAddress;
    std::optional<platform::Endpoint> ControllerSockAddr;
};

// Completes the file with the defaults that were used.
std::vector<TBoardAddressSettings> readBoardAddresses(platform::IniFile &file, int boards);

} // namespace engine::devices::smb4
