#pragma once

#include "formats/datafile/input.h"

// The smart-battery registers that a test recorded: the file describes each field and stores raw bytes.
namespace formats {

enum class SmbGeneration { Older, Newer }; // Newer: SMBVersion 4

constexpr SmbGeneration smbGenerationOf(int SMBVersion)
{
    return SMBVersion == 4 ? SmbGeneration::Newer : SmbGeneration::Older;
}

// Of the block that holds the bytes of all fields.
constexpr qint64 smbRawSize(SmbGeneration generation)
{
    return generation == SmbGeneration::Newer ? 1024 : 512;
}

enum class SmbFormat : qint16 {
    Hexadecimal,
    Binary,
    Unsigned,
    Signed,
    Text,
    Bytes,
    SignedTenths,
    SignedHundredths,
    SignedThousandths,
    Tenths,
    Hundredths,
    Thousandths,
    DeciKelvin,
    Date,
};

struct SmbField {
    QString name; // trimmed
    int command = 0;
    int length = 0;
    int offset = 0; // of its first data byte in the raw block
    SmbFormat format = SmbFormat::Hexadecimal;
    SmbGeneration generation = SmbGeneration::Older;
};

struct SmbValue {
    quint16 SMBval = 0;
    float SMBvalFloat = 0;
    QString SMBvalStr;
};

// From the settings section at `offset`: 64 fields at most.
std::vector<SmbField> readSmbFields(DataInput &input, qint64 offset, SmbGeneration generation);
// The raw block in the header data section at `offset`, of which at most `stored` bytes are in the file.
QByteArray readSmbHeaderData(DataInput &input, qint64 offset, SmbGeneration generation, qint64 stored);

QString smbRegName(const SmbField &field); // "Voltage(0x09)"
// The field as an unsigned number. Here and below, bytes outside `raw` read as zeros.
quint64 smbNumber(const SmbField &field, QByteArrayView raw);
// Texts, byte lists and dates leave SMBvalFloat as it was.
void decodeSmbValue(const SmbField &field, QByteArrayView raw, SmbValue &value);
// Names and values in turn, separated by tabs.
QString smbHeaderString(const std::vector<SmbField> &fields, QByteArrayView raw);

} // namespace formats
