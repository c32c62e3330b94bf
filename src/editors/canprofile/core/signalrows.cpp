#include "editors/canprofile/core/signalrows.h"

#include "formats/canprofile.h"
#include "platform/oneof.h"
#include "platform/texts/numbers.h"

#include <algorithm>

namespace canedit {
namespace {

constexpr int lastByte = 7, bitsOfByte = 8;

bool isEmpty(const SignalRow &row)
{
    return std::ranges::all_of(row, &QString::isEmpty);
}

} // namespace

size_t profileLength(const SignalRows &rows)
{
    return size_t(std::ranges::find_if(rows, &QString::isEmpty, [](const SignalRow &row) { return row[ID]; })
                  - rows.begin());
}

std::optional<size_t> firstLeftOutRow(const SignalRows &rows)
{
    const auto found = std::find_if_not(rows.begin() + qsizetype(profileLength(rows)), rows.end(), isEmpty);
    return found == rows.end() ? std::nullopt : std::optional(size_t(found - rows.begin()));
}

void proposeSignal(SignalRows &rows, size_t row)
{
    SignalRow &signal = rows.at(row);
    if (!std::all_of(signal.begin(), signal.begin() + Sign + 1, std::mem_fn(&QString::isEmpty)))
        return;
    int byte = 0, bits = bitsOfByte;
    if (row > 0) {
        const auto previousByte = platform::parseInt(rows[row - 1][ByteNum]);
        const auto previousBits = platform::parseInt(rows[row - 1][Bits]);
        byte = previousByte && previousBits ? *previousByte + *previousBits / bitsOfByte : 0;
        if (byte > lastByte)
            byte = 1;
        else if (previousBits && *previousBits < bitsOfByte)
            bits = bitsOfByte - *previousBits;
    }
    signal[ByteNum] = QString::number(byte);
    signal[Bits] = QString::number(bits);
    signal[Bit0] = "0";
    signal[ByteOrder] = littleEndian;
    signal[Calculate] = "X";
}

void orderSignals(SignalRows &rows)
{
    std::ranges::stable_sort(rows, {}, [](const SignalRow &row) {
        return std::tuple(isEmpty(row), row[ID].isEmpty(), platform::parseInt64(row[ID]).value_or(0),
                          platform::parseInt(row[ByteNum]).value_or(0));
    });
}

QString signedX(int bits)
{
    if (bits <= 0 || platform::isOneOf(bits, 8, 16, 32, 64))
        return "X";
    return QString("IF(X<%1,X,X-%2)").arg(std::exp2(bits - 1), 0, 'f', 0).arg(std::exp2(bits), 0, 'f', 0);
}

std::optional<QString> typedCell(Column column, const QString &text)
{
    static constexpr qint64 mostBits = 63;
    switch (column) {
    case ID:
    case ByteNum:
    case Bits:
    case Bit0: {
        const qint64 largest = column == ID ? largestID : column == ByteNum ? lastByte : mostBits;
        const std::optional<qint64> value = platform::parseInt64(text);
        return value ? std::optional(QString::number(std::clamp<qint64>(*value, 0, largest))) : std::nullopt;
    }
    case Calculate:
        return formats::withDecimalPoints(text);
    default:
        return text;
    }
}

} // namespace canedit
