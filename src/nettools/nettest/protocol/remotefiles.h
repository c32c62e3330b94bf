#pragma once

#include "platform/files/file.h"
#include "records/remote/message.h"
#include "records/remote/system.h"

#include <QString>

#include <functional>
#include <optional>
#include <vector>

namespace nettest {

// Lists, sends and gets the tester's files. Each reply is answered with the next request, so a lost message
// simply ends the transfer. There is one transfer at a time: a new one takes the place of the last.
class RemoteFiles
{
public:
    using FileKind = records::remote::FileKind;
    struct Entry {
        QString name;
        qint64 size = 0;
        records::remote::UnixTime written = 0;
    };

    explicit RemoteFiles(std::function<void(const QByteArray &)> send) : m_send(std::move(send)) {}
    ~RemoteFiles() { endTransfer(); }
    Q_DISABLE_COPY_MOVE(RemoteFiles)

    void RequestFileListing(FileKind type);
    void InitSendFile(FileKind type, const QString &localPath);
    // Asks for the file that has the local one's name.
    void InitGetFile(FileKind type, const QString &localPath);

    // `size` is that of the whole reply as it came.
    void take(const records::remote::TUDPData &reply, qsizetype size);

    std::function<void(int files)> onListingBegun = [](int) {};
    std::function<void(int index, const Entry &)> onListed = [](int, const Entry &) {};
    std::function<void(int percent)> onSendProgress = [](int) {};

private:
    struct Transfer {
        records::remote::Request direction;
        FileKind PendingFileType;
        QString PendingFileName;
        qint64 block = 0; // the wire carries only the low 16 bits, which repeat after 32 MB
        platform::File file;

        // A file that is got takes the place of the local one only when it is whole.
        QString partPath() const { return PendingFileName + ".part"; }
        Result<void> openOnce(const QString &path, platform::File::Mode mode);
        Result<void> finishGet();
    };

    void begin(Transfer transfer, records::remote::TransferOp operation);
    void endTransfer();
    void send(records::remote::TransferOp operation, quint16 number, QByteArrayView data = {});
    void takeListing(const records::remote::TUDPData &reply);
    // Whether the transfer goes on.
    Result<bool> SendDataBlock();
    Result<bool> GetDataBlock(QByteArrayView data);

    std::function<void(const QByteArray &)> m_send;
    std::optional<Transfer> m_transfer;
};

} // namespace nettest
