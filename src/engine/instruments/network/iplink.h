#pragma once

#include "platform/network/udpsocket.h"
#include "platform/processes/sharedmemory.h"
#include "records/devices/ipclient.h"

#include <map>
#include <set>
#include <vector>

namespace engine::instruments {

using records::macText, records::TClient;

quint32 addressOf(const TClient &client);

enum class MuxCommand : quint16 { Version = 0, Position = 1, BitMap = 2 };

// Asks the DHCP server about the tester's network devices, and talks to the small ones. Every call waits for
// its answer, so it belongs on the thread of askNetwork(). Board addresses are the server's.
class IpLink
{
public:
    void open();
    void close() { m_socket.reset(); }

    void reloadFixedAddresses();
    // Nothing when the server doesn't answer.
    std::optional<int> clientCount();
    std::optional<TClient> client(int index);

    // 0 for none. Devices of several kinds may have one number.
    quint32 addressOfBoard(int Brd, records::ClientKind kind);
    quint32 GetIPfromMAC(const QString &MACAddrS); // 0 for none
    int FirstArduinoMuxAddr();                     // the lowest that answers a ping; -1 for none
    QString FirstPrologixMAC();                    // empty for none

    // To a controller of eight channels. The text of its reply; nothing without one, or without an address.
    std::optional<QString> PingIP(int Brd, MuxCommand command, quint16 data = 0);
    // To one of 32: the channel of the unit from 1, or 0 for none. Whether it has answered.
    bool PingIP32Mux(int Brd, int MuxPos, std::chrono::milliseconds Timeout);
    void ResetArduinoMux32();

    QString GetArduinoVersion32(quint32 address);
    QString GetCellBalancerVersion(quint32 address);

    quint32 lastControllerAddress = 0; // of PingIP32Mux
    // The multiplexer controllers that were given a channel and have not answered an "off" since.
    std::set<int> mayBeConnected;
    // The controllers that have answered their last "off". The program's last run may have left the others
    // connected.
    std::set<int> hasBeenOff;

private:
    std::optional<TClient> ask(records::IpRequest request, int argument);
    std::vector<TClient> clients();
    std::optional<QByteArray> exchange(platform::Endpoint to, QByteArrayView request,
                                       std::chrono::milliseconds timeOut);

    std::optional<platform::SharedMemory> m_answer;
    std::optional<platform::UdpSocket> m_socket;
    // By controller: the id of its last call, if it was not answered in time.
    std::map<quint32, int> m_overdue;
};

} // namespace engine::instruments
