/*
 * Answers requests about IP clients from a fixed list. The answer is one TClient, copied into a
 * shared memory block where the asking program finds it.
 */
#include "simulator/addresses/addressserver.h"

#include "platform/bytes.h"
#include "platform/processes/sharedmemory.h"

#include <QtEndian>

namespace simulator {
namespace {

using records::IpRequest, records::TClient;

TClient answerTo(IpRequest request, qint64 argument, const std::vector<TClient> &clients)
{
    // The number of clients travels in TransactionID of an otherwise empty record.
    if (request == IpRequest::Count)
        return {.TransactionID = quint32(clients.size())};
    for (qint64 index = 0; const TClient &client : clients) {
        // By index, argument 2 finds the third client; otherwise the board address is compared.
        // Without a match the answer is an empty record.
        if (argument == (request == IpRequest::ByIndex ? index++ : +client.ClientRAWAddr))
            return client;
    }
    return {};
}

} // namespace

TClient ipClient(records::ClientKind kind, int boardAddress, quint32 address)
{
    TClient client{.ClientMACAddr = {0x02, 0xAB, 0, 0, quint8(kind), quint8(boardAddress)},
                   .ClientRAWAddr = quint16(boardAddress),
                   .ClientType = kind};
    // Highest byte first, as on the network.
    qToBigEndian(address, client.ClientIPAddr.data());
    return client;
}

Result<platform::RequestServer> serveAddresses(std::vector<TClient> clients)
{
    const auto block = platform::SharedMemory::open(records::ipClientBlockName, sizeof(TClient));
    if (!block)
        return failure(block.error());
    return platform::RequestServer::serve(
        records::ipRequestName,
        [block = *block, clients = std::move(clients)](qint64 request, qint64 argument) {
            // A reload leaves the former answer in the block.
            if (IpRequest(request) != IpRequest::ReloadFixedAddresses)
                std::ranges::copy(platform::bytesOf(answerTo(IpRequest(request), argument, clients)),
                                  block.bytes().begin());
        });
}

} // namespace simulator
