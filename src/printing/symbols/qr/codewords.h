#pragma once

#include "printing/symbols/qr/bitstring.h"

namespace printing {

enum TQRCodeECLevel : quint8 { LEVEL_L, LEVEL_M, LEVEL_Q, LEVEL_H };

inline constexpr int lastQRVersion = 39;

// In bytes, without error correction.
int dataCapacity(int version, TQRCodeECLevel level);

// Terminated and padded to the capacity, which it must not exceed; with error correction, interleaved.
QByteArray finalCodewords(TBitString stream, int version, TQRCodeECLevel level);

} // namespace printing
