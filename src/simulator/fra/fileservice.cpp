/*
 * Keeps the controller's files in a map in memory and carries out the requests on them. serve()
 * cuts the names out of the data and picks the operation by subtype. An upload spans several
 * requests: a write request creates the file and remembers its name, and the numbered data blocks
 * after it are appended in order.
 */
#include "simulator/fra/fileservice.h"

#include "platform/bytes.h"
#include "simulator/common/device.h"

#include <QDateTime>
#include <QtEndian>

namespace simulator {
namespace {

using platform::bytesOf;
using platform::valueAt;

enum SubType : quint16 {
    Info = 2,
    Transfer = 4,
    SetTime = 6,
    SetMode = 8,
    Delete = 10,
    Rename = 16,
    ReadWrite = 20,
    ReadOnly = 22,
    SetCalibration = 24,
};
enum Opcode : quint16 { WriteRequest = 2, DataBlock = 3, Acknowledgement = 4 };

constexpr int newNameAt = 200;

// The conversion from a plain pointer stops at the first zero byte, which cuts off the padding and
// whatever follows the name. An offset behind the end gives an empty name.
QByteArray nameAt(const QByteArray &data, qsizetype offset = 0)
{
    return data.mid(offset).constData();
}

QByteArray verdict(bool isDone)
{
    return isDone ? "OK" : "";
}

} // namespace

std::optional<QByteArray> FraFileService::serve(quint16 subType, const QByteArray &data)
{
    switch (subType) {
    case Info:
        return info(nameAt(data));
    case Transfer:
        return transfer(data);
    case SetTime:
        return verdict(setTime(data));
    case SetMode: {
        // The first byte holds the mode, so the name begins at the second.
        File *file = find(nameAt(data, 1));
        if (file)
            file->isExecutable = data[0] == 1;
        return verdict(file);
    }
    case Delete:
        // erase() returns the number of files removed, so deleting an unknown name is refused.
        return verdict(isWritable && files.erase(nameAt(data)));
    case Rename:
        return verdict(rename(nameAt(data), nameAt(data, newNameAt)));
    case ReadWrite:
    case ReadOnly:
        isWritable = subType == ReadWrite;
        return verdict(true);
    case SetCalibration:
        // The name is kept even if there is no such file; only the verdict tells.
        calibrationFile = nameAt(data);
        return verdict(find(calibrationFile));
    }
    return std::nullopt;
}

QByteArray FraFileService::info(const QByteArray &name)
{
    constexpr int infoSize = 88, sizeAt = 44, secondsAt = 64;
    const File *file = find(name);
    if (!file)
        return {};
    return QByteArray(infoSize, '\0')
        .replace(sizeAt, sizeof(quint32), bytesOf(quint32(file->content.size())))
        .replace(secondsAt, sizeof(quint32), bytesOf(file->seconds));
}

QByteArray FraFileService::transfer(const QByteArray &data)
{
    const auto head = valueAt<std::array<quint16, 2>>(data);
    const quint16 opcode = qFromBigEndian(head[0]);
    // Looked up for each block, so if the file is deleted or renamed during its upload, further
    // blocks are refused.
    File *file = find(m_arriving);
    if (isWritable && opcode == WriteRequest) {
        m_arriving = nameAt(data, sizeof opcode);
        // An existing file of this name is emptied. Blocks count from 0, and an acknowledgement
        // names the block expected next: the write request is answered with 0 and block 0 with 1.
        files[m_arriving] = {};
        m_nextBlock = 0;
    } else if (file && opcode == DataBlock && qFromBigEndian(head[1]) == m_nextBlock) {
        // A lost block still advances the number, so the sender carries on and only the size in
        // info() shows the gap.
        if (!useUp(lostBlocks))
            file->content += data.mid(sizeof head);
        ++m_nextBlock;
    } else {
        return {};
    }
    return bytesOf(std::array{qToBigEndian<quint16>(Acknowledgement), qToBigEndian(m_nextBlock)})
        .toByteArray();
}

bool FraFileService::setTime(const QByteArray &data)
{
    const auto fields = valueAt<std::array<quint16, 7>>(data);
    const auto [year, month, day, hour, minute, second, millisecond] = fields;
    // The fields are taken as UTC so that no time zone shifts them.
    const QDateTime time(QDate(year, month, day), QTime(hour, minute, second), Qt::UTC);
    File *file = find(nameAt(data, sizeof fields));
    if (!file || !time.isValid())
        return false;
    file->seconds = quint32(time.toSecsSinceEpoch());
    return true;
}

bool FraFileService::rename(const QByteArray &from, const QByteArray &to)
{
    if (!isWritable || !find(from))
        return false;
    // The file is taken out before it is put back, so renaming it to its own name keeps it.
    // Another file that has the new name is replaced.
    files.insert_or_assign(to, files.extract(from).mapped());
    return true;
}

FraFileService::File *FraFileService::find(const QByteArray &name)
{
    const auto found = files.find(name);
    return found == files.end() ? nullptr : &found->second;
}

} // namespace simulator
