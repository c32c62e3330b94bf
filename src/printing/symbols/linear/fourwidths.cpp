/*
 * Encodes Code 93 and Code 128, with its EAN 128 variants, whose elements are one to four modules
 * wide. Both encoders turn the text into a list of symbol values, append their check values to
 * that list and look up the widths of the whole list in a table. WidthsToElements then alternates
 * bars and spaces over the joined widths. This works because a symbol has an even number of
 * widths, and the odd one at the end closes the pattern with a bar.
 */
#include "platform/texts/text.h"
#include "printing/symbols/linear/encoders.h"

namespace printing::linear {
namespace {

// Each decimal digit is the width of one element. The brackets and braces stand for the four shifts.
constexpr std::string_view code93Characters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%[]{}";
// In the order of code93Characters, so that a character's position there is its value here. The
// six widths of a row add up to nine modules.
constexpr int code93Widths[] = {
    131112, 111213, 111312, 111411, 121113, 121212, 121311, 111114, 131211, 141111, 211113, 211212,
    211311, 221112, 221211, 231111, 112113, 112212, 112311, 122112, 132111, 111123, 111222, 111321,
    121122, 131121, 212112, 212211, 211122, 211221, 221121, 222111, 112122, 112221, 122121, 123111,
    121131, 311112, 311211, 321111, 112131, 113121, 211131, 121221, 312111, 311121, 122211};

constexpr int code128Widths[] = {
    212222, 222122, 222221, 121223, 121322, 131222, 122213, 122312, 132212, 221213, 221312, 231212,
    112232, 122132, 122231, 113222, 123122, 123221, 223211, 221132, 221231, 213212, 223112, 312131,
    311222, 321122, 321221, 312212, 322112, 322211, 212123, 212321, 232121, 111323, 131123, 131321,
    112313, 132113, 132311, 211313, 231113, 231311, 112133, 112331, 132131, 113123, 113321, 133121,
    313121, 211331, 231131, 213113, 213311, 213131, 311123, 311321, 331121, 312113, 312311, 332111,
    314111, 221411, 431111, 111224, 111422, 121124, 121421, 141122, 141221, 112214, 112412, 122114,
    122411, 142112, 142211, 241211, 221114, 413111, 241112, 134111, 111242, 121142, 121241, 114212,
    124112, 124211, 411212, 421112, 421211, 212141, 214121, 412121, 111143, 111341, 131141, 114113,
    114311, 411113, 411311, 113141, 114131, 311141, 411131, 211412, 211214, 211232, 2331112};
// These values are rows of code128Widths, and Stop, 106, is the last one. The three starts must
// stay in the order A, B, C, because code128 computes them from the type.
enum Code128Value { Fnc1 = 102, StartA, StartB, StartC, Stop };
constexpr int code128Modulus = 103;

int code93Check(const std::vector<int> &values, std::size_t heaviest)
{
    std::size_t sum = 0;
    // The weights run from 1 at the last value up to `heaviest` and then start again at 1. For AB,
    // 10 and 11, the first check is 11 + 2 * 10 = 31.
    for (std::size_t index = 0; index < values.size(); ++index)
        sum += values[index] * ((values.size() - 1 - index) % heaviest + 1);
    return int(sum % code93Characters.size());
}

QByteArray widthsOf(const std::vector<int> &values, std::span<const int> table)
{
    QByteArray widths;
    for (const int value : values)
        widths += QByteArray::number(table[value]);
    // No width is 0, so the decimal digits of an entry are exactly its widths.
    return widths;
}

// The text with its check digit and, in set C, an even number of digits.
Result<QByteArray> code128Data(const Encoding &encoding, bool isEan, int start)
{
    const bool hasCheckDigit = isEan && encoding.checksum && encoding.method == csmModulo10;
    // Sets A and B are not numeric types, so their text may hold other characters, which the
    // modulo 10 sum cannot take.
    if (hasCheckDigit && !isDigits(encoding.text))
        return failure(QString("'%1' is not a valid integer value").arg(platform::fromAnsi(encoding.text)));
    QByteArray data = hasCheckDigit ? AppendMod10Digit(encoding.text) : encoding.text;
    // Padding follows the check digit, which changes the parity: 1234 becomes 12348 and then
    // 012348, read as 01, 23 and 48.
    if (start == StartC && data.size() % 2)
        data.prepend('0');
    // A stored check digit would be taken for data at the next build and get another one behind
    // it.
    if (!hasCheckDigit)
        encoding.text = data;
    return data;
}

} // namespace

Result<QByteArray> code93(const Encoding &encoding)
{
    std::vector<int> values;
    for (const char each :
         encoding.type == bcCode93Extended ? fullAscii(encoding.text, "[]{}") : encoding.text) {
        const std::size_t value = code93Characters.find(each);
        if (value == std::string_view::npos)
            return failure(badData("Code93", encoding.text));
        values.push_back(int(value));
    }
    values.push_back(code93Check(values, 20));
    // The second check covers the first, so the two calls cannot trade places. After AB and 31 it
    // is 31 + 22 + 30 = 83, modulo 47 that is 36.
    values.push_back(code93Check(values, 15));
    return WidthsToElements(QByteArray("111141" + widthsOf(values, code93Widths) + "1111411"));
}

Result<QByteArray> code128(const Encoding &encoding)
{
    const bool isEan = encoding.type >= bcCodeEAN128A;
    // Relies on both groups of types listing A, B and C in turn: bcCodeEAN128C is 2 past
    // bcCodeEAN128A and gives StartC.
    const int start = StartA + (encoding.type - (isEan ? bcCodeEAN128A : bcCode128A));
    const Result<QByteArray> data = code128Data(encoding, isEan, start);
    if (!data)
        return data;

    std::vector<int> values{start};
    if (isEan)
        values.push_back(Fnc1);
    for (qsizetype index = 0; index < data->size(); index += start == StartC ? 2 : 1) {
        // Unsigned, so that a byte from 0x80 on counts as too large rather than as negative.
        const auto each = quint8(data->at(index));
        if (each < ' '
            || each > (start == StartA ? '_' : '~')) // a blank in its place would scan as another text
            return failure(badData("Code128", encoding.text));
        values.push_back(start == StartC ? data->mid(index, 2).toInt() : each - ' ');
    }

    // The start value counts once, and the values behind it weigh 1, 2, 3 and so on. A in set B
    // gives 104 + 33 = 137, modulo 103 that is 34.
    std::size_t sum = start;
    for (std::size_t index = 1; index < values.size(); ++index)
        sum += values[index] * index;
    values.push_back(int(sum % code128Modulus));
    values.push_back(Stop);
    return WidthsToElements(widthsOf(values, code128Widths));
}

} // namespace printing::linear
