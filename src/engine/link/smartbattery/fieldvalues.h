#pragma once

#include <QByteArrayView>

// What the regular scan of a smart battery has read.
namespace engine::link {

// The bytes of all fields of the position, as the data file keeps them.
QByteArrayView scannedBytes(int smbBoard, int position);

// Whether the last scan has brought the field.
bool isSmbFieldRead(int smbBoard, int position, int field);
// The value by the field's ValueType.
double SmbFieldValue(int smbBoard, int position, int field);
// Returns 0 when the channel has no such field, or it could not be read.
double ChannelSmbValue(int channel, int device, int registerNumber);
// The field's first one or two bytes; nothing in those cases.
std::optional<quint16> channelSmbWord(int channel, int device, int registerNumber);

// Reads the value as a two's complement of 1 to 4 bytes; with any other count it stays as it is.
double signedSmbValue(int byteCount, quint64 value);

} // namespace engine::link
