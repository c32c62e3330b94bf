#include "engine/link/smartbattery/fieldvalues.h"

#include "engine/base/state/shared.h"
#include "engine/link/smartbattery/boards.h"
#include "platform/bytes.h"
#include "records/position.h"

#include <QtEndian>

#include <numeric>

namespace engine::link {
namespace {

using records::TSMBField;

enum ValueType : quint16 {
    Signed = 3,
    Text = 4,
    BigEndian = 5,
    SignedTenths = 6,
    SignedHundredths = 7,
    SignedThousandths = 8,
    Tenths = 9,
    Hundredths = 10,
    Thousandths = 11,
    TenthsOfKelvin = 12,
};

constexpr double zeroCelsius = 273.15;

double valueOf(const TSMBField &field, const records::TSMBhdr &raw)
{
    const int count = std::min<int>(field.ByteCount, sizeof(quint64));
    if (count == 0)
        return field.ValueType == TenthsOfKelvin ? -zeroCelsius : 0;
    const int unusedBits = 64 - 8 * count;
    const quint64 bits =
        platform::valueAt<quint64>(platform::bytesOf(raw), field.RawOffset) << unusedBits >> unusedBits;
    const auto plain = double(bits);
    const double withSign = signedSmbValue(count, bits);
    // clang-format off
    switch (field.ValueType) {
    case Signed:            return withSign;
    case BigEndian:         return double(qbswap(bits) >> unusedBits);
    case SignedTenths:      return withSign / 10;
    case SignedHundredths:  return withSign / 100;
    case SignedThousandths: return withSign / 1000;
    case Tenths:            return plain / 10;
    case Hundredths:        return plain / 100;
    case Thousandths:       return plain / 1000;
    case TenthsOfKelvin:    return plain / 10 - zeroCelsius;
    default:                return field.ValueType < Signed ? plain : 0;
    }
    // clang-format on
}

struct ReadField {
    const TSMBField &field;
    const records::TSMBhdr &raw;
};

// Returns nothing when the channel has no such field, or it could not be read.
std::optional<ReadField> readFieldOf(int channel, int device, int registerNumber)
{
    const int smbBoard = base::shared().positions[channel].SMBbrd - 1;
    const int position = base::shared().positions[channel].SMBpos;
    if (smbGeneration(smbBoard) == 0 || position >= records::smbPositionsPerBoard)
        return {};
    const auto fields = fieldsOf(smbSetupOf(smbBoard, position));
    const auto field = std::ranges::find_if(fields, [&](const TSMBField &each) {
        return each.Device == device && each.Register == registerNumber;
    });
    if (field == fields.end() || !isSmbFieldRead(smbBoard, position, int(field - fields.begin())))
        return {};
    return ReadField{*field, smbRawDataOf(smbBoard, position)};
}

} // namespace

QByteArrayView scannedBytes(int smbBoard, int position)
{
    const auto fields = fieldsOf(smbSetupOf(smbBoard, position));
    const int count = std::accumulate(fields.begin(), fields.end(), 0,
                                      [](int sum, const TSMBField &field) { return sum + field.ByteCount; });
    return platform::bytesOf(smbRawDataOf(smbBoard, position))
        .first(std::min(count, records::smbRawBytesPerPosition));
}

bool isSmbFieldRead(int smbBoard, int position, int field)
{
    const TSMBField &scanned = smbSetupOf(smbBoard, position).Pos[field];
    const auto word =
        platform::valueAt<qint16>(platform::bytesOf(smbRawDataOf(smbBoard, position)), scanned.RawOffset);
    return smbStatusOf(smbBoard, position).FieldStat[field] == GoodField && word != scanned.InvalidMarker;
}

double SmbFieldValue(int smbBoard, int position, int field)
{
    if (field < 0 || field >= records::smbMaxFields)
        return 0;
    return valueOf(smbSetupOf(smbBoard, position).Pos[field], smbRawDataOf(smbBoard, position));
}

double ChannelSmbValue(int channel, int device, int registerNumber)
{
    const std::optional<ReadField> read = readFieldOf(channel, device, registerNumber);
    return read ? valueOf(read->field, read->raw) : 0;
}

std::optional<quint16> channelSmbWord(int channel, int device, int registerNumber)
{
    const std::optional<ReadField> read = readFieldOf(channel, device, registerNumber);
    if (!read)
        return {};
    const auto word = platform::valueAt<quint16>(platform::bytesOf(read->raw), read->field.RawOffset);
    return read->field.ByteCount == 1 ? word & 0xFF : word;
}

double signedSmbValue(int byteCount, quint64 value)
{
    if (byteCount < 1 || byteCount > 4)
        return double(value);
    const int unusedBits = 64 - 8 * byteCount;
    return double(qint64(value << unusedBits) >> unusedBits);
}

} // namespace engine::link
