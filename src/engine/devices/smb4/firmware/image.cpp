#include "engine/devices/smb4/firmware/image.h"

#include "formats/waveform/header.h"
#include "platform/bytes.h"

#include <QtEndian>

#include <numeric>

namespace engine::devices::smb4 {
namespace {

constexpr qint64 flashSize = 0x200000;
constexpr qint64 tagAddress = flashStart + flashSize - qint64(sizeof(TBinFileTag));

// A record: count, address, type, data, checksum
constexpr int addressAt = 1, typeAt = 3, dataAt = 4, recordFrame = 5;
enum RecordType : char { Data = 0, EndOfFile = 1, UpperAddress = 4 };

std::optional<QByteArray> recordOf(const QByteArray &line)
{
    const QByteArray record = QByteArray::fromHex(line);
    const bool isWhole = line.startsWith(':') && line.size() == 1 + 2 * record.size()
                         && record.size() == recordFrame + platform::valueAt<quint8>(record)
                         && quint8(std::accumulate(record.begin(), record.end(), 0)) == 0;
    return isWhole ? std::optional(record) : std::nullopt;
}

qint64 wordAt(QByteArrayView bytes, int offset)
{
    return qFromBigEndian(platform::valueAt<quint16>(bytes, offset));
}

// Lays the records out as they will lie in the flash.
Result<void> measure(FirmwareImage &image)
{
    QByteArray flash(flashSize, char(0xFF));
    qint64 upper = 0, lowest = std::numeric_limits<quint32>::max(), highest = 0;
    for (const QByteArray &record : image.records) {
        const QByteArrayView data = QByteArrayView(record).sliced(dataAt, record.size() - recordFrame);
        if (record[typeAt] == UpperAddress)
            upper = wordAt(data, 0) << 16;
        if (record[typeAt] != Data || data.isEmpty())
            continue;
        const qint64 address = upper + wordAt(record, addressAt);
        lowest = std::min(lowest, address);
        if (address >= tagAddress)
            image.tag = platform::valueAt<TBinFileTag>(data);
        else
            highest = std::max(highest, address + data.size() - 1);
        if (const qint64 at = address - flashStart; at >= 0 && at < flashSize)
            std::copy_n(data.begin(), std::min<qint64>(data.size(), flashSize - at), flash.begin() + at);
    }
    if (lowest >= highest || lowest < flashStart || highest >= flashStart + flashSize)
        return failure("It holds no program for the board's flash.");
    image.BinSize = quint32(highest - lowest + 1);
    image.BinCRC = formats::waveformCrc(QByteArrayView(flash).first(image.BinSize));
    return {};
}

} // namespace

Result<FirmwareImage> ReadImage(const QByteArray &intelHex)
{
    FirmwareImage image;
    int number = 0;
    for (const QByteArray &text : intelHex.split('\n')) {
        ++number;
        const QByteArray line = text.trimmed();
        if (line.isEmpty())
            continue;
        const std::optional<QByteArray> record = recordOf(line);
        if (!record)
            return failure(QString("Its line %1 is damaged.").arg(number));
        image.records.push_back(*record);
        if (record->at(typeAt) == EndOfFile)
            return measure(image).map([&] { return std::move(image); });
    }
    return failure("It is empty or cut short.");
}

} // namespace engine::devices::smb4
