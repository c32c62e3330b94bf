#pragma once

#include "printing/symbols/qr/bitstring.h"

#include <span>

namespace printing {

enum TQRCodeEncoding : quint8 { ENC_ALPHA, ENC_BYTE, ENC_NUMERIC, ENC_KANJI, ENC_AUTO };

bool isByteValue(int value);
bool isKanjiValue(int value); // a double-byte code of Shift JIS

// A fixed encoding makes one segment, which ends before the first value that it can't take. For ENC_AUTO
// every value has to be a byte or a Kanji value.
void addSegments(TBitString &stream, std::span<const int> values, TQRCodeEncoding encoding, int version);

} // namespace printing
