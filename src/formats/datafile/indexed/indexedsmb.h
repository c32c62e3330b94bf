#pragma once

#include "formats/datafile/indexed/indexedrecords.h"
#include "formats/datafile/smbfields.h"

namespace formats::indexed {

// The smart-battery data of an indexed file: fields that the header describes, or else a fixed list of
// registers. Fields count from 0.
class SmartBattery
{
public:
    // Returns the header text.
    QString load(DataInput &input, const TIndexHdr &header);

    qint64 bytesPerPoint() const { return SMBDataSize; }
    void take(QByteArrayView bytes) { copyInto(SBData, bytes); }

    QString name(size_t field) const;
    SmbValue value(size_t field) const;

private:
    QByteArrayView describedData() const;

    std::optional<std::vector<SmbField>> m_described;
    QStringList m_addedNames;
    qint64 SMBDataSize = 0;
    std::array<char, 1024> SBData{};
};

} // namespace formats::indexed
