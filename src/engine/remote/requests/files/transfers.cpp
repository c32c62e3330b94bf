#include "engine/remote/requests/files/transfers.h"

#include "engine/base/recording/datafiles.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/disksync.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/polling/longwork.h"
#include "engine/remote/events.h"
#include "engine/remote/requests/files/folders.h"
#include "engine/remote/requests/handlers.h"
#include "engine/start/files/channelfiles.h"
#include "engine/start/procedures/calltree.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "records/remote/payload.h"

namespace engine::remote {
namespace {

using namespace records::remote;
using enum TransferError;
using platform::File;

constexpr std::size_t maxTransfers = 20;
constexpr quint64 longestSilenceMs = 10'000;
constexpr int headSize = sizeof(TFileTransferData);

struct TTxFileData {
    Client client;
    Request direction;
    QString FileName;
    File file;         // of a file that is being sent: from its first block on
    QByteArray ahead;  // what has been read of a file that is being fetched, and not been asked for yet
    qint64 blocks = 0; // the wire carries only the low 16 bits
    quint64 LastUse = base::GetTickCount64ms();
};

constinit UnitOf<std::vector<TTxFileData>> transfers;

// What has come of a file that is being sent stays: clients end one of whole blocks without another word.
void endTransfersIf(const auto &isOver)
{
    for (TTxFileData &transfer : *transfers) {
        if (isOver(transfer) && transfer.direction == Request::FileSend && transfer.file.isOpen())
            base::syncLater(std::make_shared<File>(std::move(transfer.file)));
    }
    std::erase_if(*transfers, isOver);
}

TTxFileData *transferOf(const Exchange &exchange)
{
    const auto found = std::ranges::find(*transfers, exchange.client, &TTxFileData::client);
    return found != transfers->end() && found->direction == exchange.request.request() ? &*found : nullptr;
}

void answer(Exchange &exchange, TransferOp op, qint64 number, QByteArrayView tail = {})
{
    TUDPData &reply = exchange.reply.message;
    reply.put(op, offsetof(TFileTransferData, OpCode));
    reply.put(u16(number), offsetof(TFileTransferData, BlockNo));
    exchange.setLength(putBytes(reply, headSize, tail));
}

void refuse(Exchange &exchange, TransferError error)
{
    constexpr const char *texts[] = {"The file already exists.", "No data sent.", "Illegal client.",
                                     "The file does not exist."};
    answer(exchange, TransferOp::Error, int(error), QByteArray(texts[int(error) - 1]) + '\0');
}

// No system event: a client that tries again and again would have the audit shut the tester down.
void giveUp(Exchange &exchange, const QString &reason)
{
    qCWarning(lcRemote).noquote() << reason;
    endTransfer(exchange.client);
    refuse(exchange, IllegalClient);
}

QString nameIn(const Exchange &exchange)
{
    return exchange.text(headSize, exchange.request.get<TFileTransferData>().FileNameLength);
}

// Such as one whose transfer has broken off.
bool isProcedureWithoutSteps(const QString &path)
{
    if (!path.endsWith(start::procedureExtension, Qt::CaseInsensitive))
        return false;
    const Result<start::ProcedureFile> procedure =
        link::whilePolling([&] { return start::readProcedureFile(path); });
    return procedure && procedure->steps().empty();
}

bool mustStay(const QString &path)
{
    return platform::fileExists(path) && !isProcedureWithoutSteps(path);
}

bool isBeingSent(const QString &path)
{
    return std::ranges::any_of(*transfers, [&](const TTxFileData &transfer) {
        return transfer.FileName.compare(path, Qt::CaseInsensitive) == 0;
    });
}

void beginSend(Exchange &exchange, FileKind kind)
{
    endTransfer(exchange.client);
    const QString path = pathToSend(kind, nameIn(exchange));
    if (path.isEmpty())
        return refuse(exchange, IllegalClient);
    if (mustStay(path) || isBeingSent(path))
        return refuse(exchange, FileExists);
    if (transfers->size() == maxTransfers)
        return exchange.setLength(exchange.request.Len);
    transfers->push_back({exchange.client, Request::FileSend, path});
    answer(exchange, TransferOp::Acknowledgment, 0);
}

Result<void> write(TTxFileData &transfer, QByteArrayView block)
{
    if (!transfer.file.isOpen()) {
        Result<File> file = platform::makeFolders(platform::folderOf(transfer.FileName)).and_then([&] {
            return File::open(transfer.FileName, File::Mode::Create);
        });
        if (!file)
            return failure(file.error());
        transfer.file = std::move(*file);
    }
    return transfer.file.writeAt(transfer.blocks * fileBlockSize, block);
}

// Half a file would keep the client from sending it again.
void discard(TTxFileData &transfer)
{
    if (!transfer.file.isOpen())
        return;
    transfer.file.close();
    if (const Result<void> removed = platform::removeFile(transfer.FileName); !removed)
        qCWarning(lcRemote).noquote() << removed.error();
}

void takeBlock(Exchange &exchange)
{
    TTxFileData *transfer = transferOf(exchange);
    const int count = exchange.request.Len - headSize;
    const qsizetype arrived = std::min<qsizetype>(exchange.size - headerSize, payloadSize) - headSize;
    if (!transfer || count > std::max<qsizetype>(arrived, 0))
        return refuse(exchange, IllegalClient);
    if (count <= 0 || (transfer->blocks == 0 && mustStay(transfer->FileName))) {
        endTransfer(exchange.client);
        return refuse(exchange, count <= 0 ? NoData : FileExists);
    }
    if (const Result<void> written = write(*transfer, payloadBytes(exchange.request, headSize, count));
        !written) {
        discard(*transfer);
        return giveUp(exchange, written.error());
    }
    transfer->LastUse = base::GetTickCount64ms();
    answer(exchange, TransferOp::Acknowledgment, ++transfer->blocks);
    if (count < fileBlockSize)
        endTransfer(exchange.client);
}

void fileSend(Exchange &exchange)
{
    const auto head = exchange.request.get<TFileTransferData>();
    if (head.OpCode == TransferOp::WriteRequest)
        beginSend(exchange, head.FileType);
    else if (head.OpCode == TransferOp::Data)
        takeBlock(exchange);
}

// The share may hang. Where less than a block is left, a running test may have lengthened the file since.
Result<QByteArray> readBlock(TTxFileData &transfer)
{
    constexpr qint64 readAtOnce = 128 * fileBlockSize;
    if (transfer.ahead.size() < fileBlockSize) {
        const qint64 offset = transfer.blocks * fileBlockSize;
        const Result<QByteArray> read =
            link::whilePolling([&] { return transfer.file.readAt(offset, readAtOnce); });
        if (!read)
            return read;
        transfer.ahead = *read;
    }
    const QByteArray block = transfer.ahead.left(fileBlockSize);
    transfer.ahead.remove(0, block.size());
    return block;
}

void sendBlock(Exchange &exchange)
{
    TTxFileData *transfer = transferOf(exchange);
    if (!transfer)
        return refuse(exchange, IllegalClient);
    const Result<QByteArray> block = readBlock(*transfer);
    if (!block)
        return giveUp(exchange, block.error());
    transfer->LastUse = base::GetTickCount64ms();
    answer(exchange, TransferOp::Data, ++transfer->blocks, *block);
    // Some clients acknowledge a short first block, and expect an empty one.
    if (block->size() < fileBlockSize && transfer->blocks > 1)
        endTransfer(exchange.client);
}

void beginGet(Exchange &exchange, FileKind kind)
{
    endTransfer(exchange.client);
    const QString name = nameIn(exchange);
    const QString path = pathToGet(kind, name);
    if (const int channel = base::ChannelFromExtension(name);
        kind == FileKind::ActiveData && base::shared().positions.has(channel))
        FlushCloseDataFile(qint16(channel), base::closeDataFile);
    // A name that is missing, or spelled otherwise, is looked for all through its folder.
    std::optional<Result<File>> file = link::whilePolling([&] {
        return platform::fileExists(path) ? std::optional(File::open(path, File::Mode::Read)) : std::nullopt;
    });
    if (!file)
        return refuse(exchange, NoSuchFile);
    if (transfers->size() == maxTransfers)
        return refuse(exchange, IllegalClient);
    if (!*file)
        return giveUp(exchange, file->error());
    transfers->push_back({exchange.client, Request::FileGet, path, std::move(**file)});
    sendBlock(exchange);
}

void fileGet(Exchange &exchange)
{
    const auto head = exchange.request.get<TFileTransferData>();
    if (head.OpCode == TransferOp::ReadRequest)
        beginGet(exchange, head.FileType);
    else if (head.OpCode == TransferOp::Acknowledgment)
        sendBlock(exchange);
}

constexpr Handler handlers[] = {{Request::FileSend, fileSend}, {Request::FileGet, fileGet}};

} // namespace

Unit &transfersUnit()
{
    return transfers;
}

void endTransfer(const Client &client)
{
    endTransfersIf([&](const TTxFileData &transfer) { return transfer.client == client; });
}

void endIdleTransfers(quint64 nowMs)
{
    endTransfersIf([&](const TTxFileData &transfer) { return nowMs > transfer.LastUse + longestSilenceMs; });
}

Handlers transferHandlers()
{
    return handlers;
}

} // namespace engine::remote
