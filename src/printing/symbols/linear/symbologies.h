#pragma once

#include "platform/result.h"

#include <QByteArray>

// The encoders of the linear barcodes. A pattern has one character for each element, from left to right:
// '0' to '3' a space, '5' to '8' a bar and 'A' to 'D' a half bar, each of the width classes 0 to 3.
namespace printing {

enum TBarcodeType : quint8 {
    bcCode_2_5_interleaved,
    bcCode_2_5_industrial,
    bcCode_2_5_matrix,
    bcCode39,
    bcCode39Extended,
    bcCode128A,
    bcCode128B,
    bcCode128C,
    bcCode93,
    bcCode93Extended,
    bcCodeMSI,
    bcCodePostNet,
    bcCodeCodabar,
    bcCodeEAN8,
    bcCodeEAN13,
    bcCodeUPC_A,
    bcCodeUPC_E0,
    bcCodeUPC_E1,
    bcCodeUPC_Supp2,
    bcCodeUPC_Supp5,
    bcCodeEAN128A,
    bcCodeEAN128B,
    bcCodeEAN128C,
};

enum TCheckSumMethod : quint8 { csmNone, csmModulo10 };

struct Encoding {
    TBarcodeType type;
    QByteArray &text; // an encoder that pads or completes it stores it back
    bool checksum;
    TCheckSumMethod method;
};

struct Symbology {
    const char *caption;
    Result<QByteArray> (*encode)(const Encoding &);
    bool isNumeric = false;
    bool hasFourWidths = false; // of 1, 2, 3 and 4 modules, in place of narrow and wide
    double leastRatio = 0;      // 0: the ratio has no limits
};

inline constexpr double greatestRatio = 3;

// Null for a value that is no type.
const Symbology *symbologyOf(TBarcodeType type);

} // namespace printing
