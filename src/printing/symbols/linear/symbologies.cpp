/*
 * Maps a barcode type to its caption, encoder and limits, and holds the helpers that the encoders
 * share. symbologyOf picks the row by the number of the type, and the encoder is reached through
 * the pointer in that row. The helpers compute the modulo 10 check digit, turn module widths into
 * elements and spell 7-bit text in a smaller alphabet. They keep no state between calls.
 */
#include "platform/texts/text.h"
#include "printing/symbols/linear/encoders.h"

namespace printing {
namespace {

using namespace linear;

constexpr Symbology article(const char *caption, Result<QByteArray> (*encode)(const Encoding &))
{
    // By position: isNumeric, hasFourWidths and leastRatio. Reordering the members of Symbology
    // would change their meaning here without an error for the two flags.
    return {caption, encode, true, true, 2};
}

// Rows stand in the order of TBarcodeType, which is the index. The assertion below compares the
// number of rows, so it does not notice two that are swapped.
constexpr Symbology symbologies[] = {
    {.caption = "2_5_interleaved", .encode = interleaved2of5, .isNumeric = true, .leastRatio = 2},
    {.caption = "2_5_industrial", .encode = industrial2of5, .isNumeric = true, .leastRatio = 2},
    {.caption = "2_5_matrix", .encode = matrix2of5, .isNumeric = true, .leastRatio = 2.25},
    {.caption = "Code39", .encode = code39, .leastRatio = 2},
    {.caption = "Code39 Extended", .encode = code39, .leastRatio = 2},
    {.caption = "Code128A", .encode = code128, .hasFourWidths = true},
    {.caption = "Code128B", .encode = code128, .hasFourWidths = true},
    {.caption = "Code128C", .encode = code128, .isNumeric = true, .hasFourWidths = true},
    {.caption = "Code93", .encode = code93, .hasFourWidths = true},
    {.caption = "Code93 Extended", .encode = code93, .hasFourWidths = true},
    {.caption = "MSI", .encode = msi, .isNumeric = true},
    {.caption = "PostNet", .encode = postNet, .isNumeric = true},
    {.caption = "Codebar", .encode = codabar, .leastRatio = 2},
    article("EAN8", ean8),
    article("EAN13", ean13),
    article("UPC_A", upcA),
    article("UPC_E0", upcE),
    article("UPC_E1", upcE),
    article("UPC Supp2", supplement2),
    article("UPC Supp5", supplement5),
    {.caption = "EAN128A", .encode = code128, .hasFourWidths = true},
    {.caption = "EAN128B", .encode = code128, .hasFourWidths = true},
    {.caption = "EAN128C", .encode = code128, .isNumeric = true, .hasFourWidths = true},
};
static_assert(std::size(symbologies) == bcCodeEAN128C + 1);

} // namespace

const Symbology *symbologyOf(TBarcodeType type)
{
    return type < std::size(symbologies) ? &symbologies[type] : nullptr;
}

bool linear::isDigits(QByteArrayView text)
{
    // True for an empty text as well.
    return std::ranges::all_of(text, [](char each) { return each >= '0' && each <= '9'; });
}

QByteArray linear::AppendMod10Digit(const QByteArray &digits)
{
    int sum = 0;
    // Weights count from the right, 3 for the last digit, so zeros in front do not change the
    // result and one function serves all lengths.
    for (qsizetype index = 0; index < digits.size(); ++index)
        sum += (digits[index] - '0') * ((digits.size() - index) % 2 ? 3 : 1);
    // The outer remainder turns 10 into 0: 1234567 sums to 60 and gets the check digit 0.
    return digits + char('0' + (10 - sum % 10) % 10);
}

QByteArray linear::ApplyCheckDigitMethod(const QByteArray &digits, TCheckSumMethod method)
{
    return method == csmModulo10 ? AppendMod10Digit(digits) : digits;
}

QByteArray linear::WidthsToElements(QByteArrayView widths, bool startsWithBar)
{
    QByteArray elements;
    // The number of elements written so far tells bar from space. 3211 becomes 7150 when it starts
    // with a bar and 2605 when it starts with a space.
    for (const char width : widths)
        elements += char(((elements.size() % 2 == 0) == startsWithBar ? '5' : '0') + width - '1');
    return elements;
}

QByteArray linear::fullAscii(QByteArrayView text, const char (&shifts)[5])
{
    // What the letters from A on stand for behind each shift; a blank where that is nothing.
    using namespace std::string_view_literals;
    // The position in a row is the letter: a stands first in the last row and becomes the fourth
    // shift and A, while the colon, behind ten blanks, becomes the third shift and Z. The sv
    // suffix keeps the text beyond the embedded null character.
    constexpr std::string_view shifted[] = {
        "\x01\x02\x03\x04\x05\x06\x07\x08\x09\x0A\x0B\x0C\x0D\x0E\x0F\x10\x11\x12\x13\x14\x15\x16\x17\x18\x19"
        "\x1A",
        "\x1B\x1C\x1D\x1E\x1F;<=>?[\\]^_{|}~\x7F\0@`"sv,
        "!\"#$%&'()*+,-./          :",
        "abcdefghijklmnopqrstuvwxyz",
    };
    QByteArray result;
    for (const char each : text) {
        // The blank has to be caught here, since the search below would find it among the fillers
        // of the third row.
        if (each == ' ' || (each >= '0' && each <= '9') || (each >= 'A' && each <= 'Z')) {
            result += each;
            continue;
        }
        // A character that gets this far stands in one row at most, so the loop needs no break. A
        // byte above 0x7F stands in none and adds nothing.
        for (int shift = 0; shift < 4; ++shift) {
            if (const std::size_t letter = shifted[shift].find(each); letter != std::string_view::npos)
                result.append(shifts[shift]).append(char('A' + letter));
        }
    }
    return result;
}

QString linear::badData(const char *symbology, const QByteArray &text)
{
    // Both arguments go in with one call, so a %1 or %2 inside the text is not replaced.
    return QString("TAsBarcode:%1 bad Data <%2>").arg(symbology, platform::fromAnsi(text));
}

} // namespace printing
