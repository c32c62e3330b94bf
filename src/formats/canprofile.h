#pragma once

#include "formats/formula.h"
#include "records/forward.h"

#include <array>
#include <vector>

// The signals that a unit under test sends or expects on its CAN bus. The engine and the readers of its data
// files both decode with this, so that a viewer shows the values that the test acted on.
namespace formats {

using CanData = std::array<quint8, 8>;

struct TCANDataReq {
    quint32 ID = 0;
    QString Name;
    quint16 ByteNum = 0;
    quint16 Bits = 0;
    quint16 Bit0 = 0;
    bool LittleEndian = true;
    bool Signed = true; // counts only for 8, 16, 32 and 64 bits
    Formula Calculate;  // X is the raw value
    QString Comment;
    qint16 MuxByte = -1; // not used for decoding
    QString WriteData;   // a formula whose value the engine writes to the bus; empty for none
    float Slope = 1, Offset = 0;
};

struct CanProfile {
    QString ProfileName;
    QString Comment;
    std::vector<quint32> IDlist; // each identifier once, in the order of first use
    std::vector<TCANDataReq> DataReq;
};

// "0,1*X" means 0.1, but the comma in IF(X<5,1,2) parts arguments.
QString withDecimalPoints(QString formula);

// From the bytes of a profile file. What is missing or unreadable takes its default.
CanProfile parseCanProfile(QByteArrayView content);

// Whether both lists carry the same signals, and decode and write them alike.
bool haveSameSignals(const std::vector<TCANDataReq> &some, const std::vector<TCANDataReq> &others);

double canRawValue(const TCANDataReq &request, const CanData &data);
// In engineering units; nothing when the formula fails.
std::optional<float> canValue(TCANDataReq &request, const CanData &data);
// Limits `value` to the signal's range, rounds it and puts its bits where canRawValue reads them.
void putCanRawValue(const TCANDataReq &request, double value, CanData &data);

// Where a data file keeps its copy of the profile; without one the size is 0.
struct CanProfilePlace {
    qint64 offset = 0, size = 0;
};
CanProfilePlace placeOfCanProfile(const records::HeaderType &header);

} // namespace formats
