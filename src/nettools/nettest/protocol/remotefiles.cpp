#include "nettools/nettest/protocol/remotefiles.h"

#include "nettools/nettest/protocol/requests.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "records/remote/payload.h"

namespace nettest {
namespace {

using platform::bytesOf;
using platform::File;

constexpr int transferHead = sizeof(TFileTransferData);

QByteArray listingRequest(FileKind type, ListCommand command)
{
    const TFileListData data{type, command};
    return request(Request::FileListing, allChannels,
                   bytesOf(data).first(offsetof(TFileListData, NumberOfFiles)));
}

void showError(const TUDPData &reply)
{
    const QString way = reply.request() == Request::FileSend ? "Tx" : "Rx";
    const QString text =
        platform::fromAnsi(payloadBytes(reply, transferHead, fileBlockSize)).section(QChar(), 0, 0);
    platform::notify(
        {QString("File %1 error no %2").arg(way).arg(u16(reply.get<TFileTransferData>().ErrorCode))},
        [text] { platform::notify({text}); });
}

} // namespace

void RemoteFiles::RequestFileListing(FileKind type)
{
    m_send(listingRequest(type, ListCommand::Start));
}

void RemoteFiles::takeListing(const TUDPData &reply)
{
    const auto entry = reply.get<TFileListData>();
    if (entry.Command == ListCommand::Start) {
        onListingBegun(entry.NumberOfFiles);
    } else if (entry.Command == ListCommand::Next && entry.FileNameLength > 0) {
        onListed(entry.Index, {platform::fromAnsi(payloadBytes(reply, sizeof entry, entry.FileNameLength)),
                               entry.Size, entry.FileDate});
    } else {
        return;
    }
    m_send(listingRequest({}, ListCommand::Next));
}

void RemoteFiles::InitSendFile(FileKind type, const QString &localPath)
{
    begin({Request::FileSend, type, localPath}, TransferOp::WriteRequest);
}

void RemoteFiles::InitGetFile(FileKind type, const QString &localPath)
{
    begin({Request::FileGet, type, localPath}, TransferOp::ReadRequest);
}

void RemoteFiles::begin(Transfer transfer, TransferOp operation)
{
    const QByteArray name = platform::toAnsi(platform::fileNameOf(transfer.PendingFileName), fileBlockSize);
    endTransfer();
    m_transfer = std::move(transfer);
    send(operation, u16(name.size()), name);
}

void RemoteFiles::endTransfer()
{
    if (m_transfer && m_transfer->file.isOpen() && m_transfer->direction == Request::FileGet)
        std::ignore = platform::removeFile(m_transfer->partPath());
    m_transfer.reset();
}

void RemoteFiles::send(TransferOp operation, quint16 number, QByteArrayView data)
{
    const TFileTransferData head{m_transfer->PendingFileType, operation, {number}};
    m_send(request(m_transfer->direction, allChannels, bytesOf(head).toByteArray().append(data)));
}

void RemoteFiles::take(const TUDPData &reply, qsizetype size)
{
    if (reply.request() == Request::FileListing)
        return takeListing(reply);
    const auto head = reply.get<TFileTransferData>();
    if (head.OpCode == TransferOp::Error)
        return showError(reply);
    const bool isSending = reply.request() == Request::FileSend;
    if (!m_transfer || m_transfer->direction != reply.request()
        || head.OpCode != (isSending ? TransferOp::Acknowledgment : TransferOp::Data))
        return;

    // The tester doesn't look at our block numbers, so answering a doubled message would shift the file.
    const qint64 expected = m_transfer->block + (isSending ? 0 : 1);
    if (head.BlockNo != u16(expected))
        return;
    Result<bool> goesOn = failure("A block of the file came incomplete. Get the file again.");
    if (isSending)
        goesOn = SendDataBlock();
    else if (reply.Len >= transferHead && size >= headerSize + reply.Len)
        goesOn = GetDataBlock(payloadBytes(reply, transferHead, reply.Len - transferHead));
    if (goesOn.value_or(false))
        return;
    endTransfer();
    onSendProgress(0);
    platform::notify(goesOn
                         ? platform::Message{"Done"}
                         : platform::Message{.text = goesOn.error(), .severity = platform::Severity::Error});
}

Result<void> RemoteFiles::Transfer::openOnce(const QString &path, File::Mode mode)
{
    if (file.isOpen())
        return {};
    return File::open(path, mode).map([this](File opened) { file = std::move(opened); });
}

Result<void> RemoteFiles::Transfer::finishGet()
{
    return platform::fileExists(PendingFileName) ? platform::copyFile(partPath(), PendingFileName)
                                                 : platform::moveFile(partPath(), PendingFileName);
}

Result<bool> RemoteFiles::SendDataBlock()
{
    const File &file = m_transfer->file;
    const qint64 offset = m_transfer->block * fileBlockSize;
    return m_transfer->openOnce(m_transfer->PendingFileName, File::Mode::Read)
        .and_then([&] { return file.readAt(offset, fileBlockSize); })
        .map([&](const QByteArray &data) {
            if (data.isEmpty())
                return false;
            onSendProgress(int(100 * offset / std::max(file.size().value_or(0), offset + 1)));
            send(TransferOp::Data, u16(m_transfer->block++), data);
            return true;
        });
}

Result<bool> RemoteFiles::GetDataBlock(QByteArrayView data)
{
    return m_transfer->openOnce(m_transfer->partPath(), File::Mode::Create)
        .and_then([&] { return m_transfer->file.writeAt(m_transfer->block * fileBlockSize, data); })
        .and_then([&]() -> Result<bool> {
            if (data.size() < fileBlockSize)
                return m_transfer->finishGet().map([] { return false; });
            send(TransferOp::Acknowledgment, u16(++m_transfer->block));
            return true;
        });
}

} // namespace nettest
