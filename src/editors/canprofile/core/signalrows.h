#pragma once

#include <QString>

#include <array>
#include <optional>
#include <vector>

// The signals of a profile as its editor shows them: texts, so that a cell which nobody edits keeps what it
// had.
namespace canedit {

enum Column {
    ID,
    Signal,
    ByteNum,
    Bits,
    Bit0,
    ByteOrder,
    Sign,
    Calculate,
    Unit,
    Comment,
    WriteData,
    ColumnCount
};
using SignalRow = std::array<QString, ColumnCount>;
using SignalRows = std::vector<SignalRow>;

inline constexpr char littleEndian[] = "Little endian", bigEndian[] = "Big endian";
inline constexpr qint64 largestID = 0x1FFFFFFF;
inline constexpr char isSigned[] = "Signed", isUnsigned[] = "Unsigned";

// The first row without an ID ends the profile.
size_t profileLength(const SignalRows &rows);
// Below the profile's end, so that no file takes it.
std::optional<size_t> firstLeftOutRow(const SignalRows &rows);

// What the next signal probably is, for a row that is empty up to its sign.
void proposeSignal(SignalRows &rows, size_t row);
// By ID, and within one by byte. Rows without an ID come last, and empty ones behind them.
void orderSignals(SignalRows &rows);

// What stands for X in the formula of a signed signal: the tester knows a sign only with 8, 16, 32 and 64
// bits.
QString signedX(int bits);

// As the cell takes it: limited to its range, and with a "." in numbers. Nothing for what isn't a number
// there.
std::optional<QString> typedCell(Column column, const QString &text);

} // namespace canedit
