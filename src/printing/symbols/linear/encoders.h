#pragma once

#include "printing/symbols/linear/symbologies.h"

// The text of a numeric type holds only digits when it comes here.
namespace printing::linear {

// Narrow and wide elements
Result<QByteArray> interleaved2of5(const Encoding &encoding);
Result<QByteArray> industrial2of5(const Encoding &encoding);
Result<QByteArray> matrix2of5(const Encoding &encoding);
Result<QByteArray> code39(const Encoding &encoding);
Result<QByteArray> msi(const Encoding &encoding);
Result<QByteArray> postNet(const Encoding &encoding);
Result<QByteArray> codabar(const Encoding &encoding);

// Elements of one to four modules
Result<QByteArray> code93(const Encoding &encoding);
Result<QByteArray> code128(const Encoding &encoding);

// Article numbers
Result<QByteArray> ean8(const Encoding &encoding);
Result<QByteArray> ean13(const Encoding &encoding);
Result<QByteArray> upcA(const Encoding &encoding);
Result<QByteArray> upcE(const Encoding &encoding);
Result<QByteArray> supplement2(const Encoding &encoding);
Result<QByteArray> supplement5(const Encoding &encoding);

bool isDigits(QByteArrayView text);
QByteArray AppendMod10Digit(const QByteArray &digits);
QByteArray ApplyCheckDigitMethod(const QByteArray &digits, TCheckSumMethod method);
// Widths of '1' to '4' modules, bar and space in turn.
QByteArray WidthsToElements(QByteArrayView widths, bool startsWithBar = true);
// Every 7-bit character as digits, capitals, blanks and pairs that begin with one of the four `shifts`.
QByteArray fullAscii(QByteArrayView text, const char (&shifts)[5]);
QString badData(const char *symbology, const QByteArray &text);

} // namespace printing::linear
