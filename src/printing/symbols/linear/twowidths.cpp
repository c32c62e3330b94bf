/*
 * Encodes the symbologies built from narrow and wide elements, and PostNet with its full and half
 * bars. A table gives the bits of a character, spell writes them from the highest down as element
 * characters, and the encoder adds start, stop and the gaps between characters. None of these
 * encoders changes encoding.text, so a check digit that is drawn does not show up there. code39
 * skips characters it does not know, while codabar fails on them.
 */
#include "printing/symbols/linear/encoders.h"

namespace printing::linear {
namespace {

// In these tables a set bit is a wide element, or a full bar; the highest bit comes first.
constexpr int twoOfFive[] = {0b00110, 0b10001, 0b01001, 0b11000, 0b00101,
                             0b10100, 0b01100, 0b00011, 0b10010, 0b01010};
constexpr int postNetBars[] = {0b11000, 0b00011, 0b00101, 0b00110, 0b01001,
                               0b01010, 0b01100, 0b10001, 0b10010, 0b10100};

constexpr std::string_view code39Characters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%";
constexpr int code39Elements[] = {0x034, 0x121, 0x061, 0x160, 0x031, 0x130, 0x070, 0x025, 0x124, 0x064, 0x109,
                                  0x049, 0x148, 0x019, 0x118, 0x058, 0x00D, 0x10C, 0x04C, 0x01C, 0x103, 0x043,
                                  0x142, 0x013, 0x112, 0x052, 0x007, 0x106, 0x046, 0x016, 0x181, 0x0C1, 0x1C0,
                                  0x091, 0x190, 0x0D0, 0x085, 0x184, 0x0C4, 0x0A8, 0x0A2, 0x08A, 0x02A};
constexpr int code39Frame = 0x094;

constexpr std::string_view codabarCharacters = "0123456789-$:/.+ABCD";
constexpr int codabarElements[] = {0x03, 0x06, 0x09, 0x60, 0x12, 0x42, 0x21, 0x24, 0x30, 0x48,
                                   0x0C, 0x18, 0x45, 0x51, 0x54, 0x15, 0x1A, 0x29, 0x0B, 0x0E};

QByteArray spell(int bits, int count, const char *clear, const char *set)
{
    QByteArray elements;
    // count drops before it is used as the shift, so bit count - 1 comes first and bit 0 last.
    while (count-- > 0)
        elements += bits >> count & 1 ? set : clear;
    return elements;
}

QByteArray barsAndSpaces(int bits, int count)
{
    // Widths 1 and 2 become classes 0 and 1. With an odd count the result begins and ends with a
    // bar, so callers must put a space before the next character.
    return WidthsToElements(spell(bits, count, "1", "2"));
}

} // namespace

Result<QByteArray> interleaved2of5(const Encoding &encoding)
{
    QByteArray pattern = "5050";
    // The first digit of a pair sets the bars and the second the spaces between them, so a digit
    // without a partner is not drawn. For 12, bars 65556 and spaces 01001 mix to 6051505061.
    for (qsizetype index = 0; index + 1 < encoding.text.size(); index += 2) {
        const QByteArray bars = spell(twoOfFive[encoding.text[index] - '0'], 5, "5", "6");
        const QByteArray spaces = spell(twoOfFive[encoding.text[index + 1] - '0'], 5, "0", "1");
        for (qsizetype bit = 0; bit < bars.size(); ++bit)
            pattern.append(bars[bit]).append(spaces[bit]);
    }
    return pattern + "605";
}

Result<QByteArray> industrial2of5(const Encoding &encoding)
{
    QByteArray pattern = "606050";
    for (const char digit : encoding.text)
        pattern += spell(twoOfFive[digit - '0'], 5, "50", "60");
    // Here the bars alone carry the digit and the spaces stay narrow: 1 is 10001 and becomes
    // 6050505060.
    return pattern + "605060";
}

Result<QByteArray> matrix2of5(const Encoding &encoding)
{
    QByteArray pattern = "705050";
    for (const char digit : encoding.text)
        pattern += barsAndSpaces(twoOfFive[digit - '0'], 5) + '0';
    return pattern + "70505";
}

// Skips what it has no pattern for: the label programs pass any text through it.
Result<QByteArray> code39(const Encoding &encoding)
{
    // The frame is its own pattern and no entry of code39Characters, so text cannot produce it.
    // Its bits 010010100 become 515060605.
    const QByteArray frame = barsAndSpaces(code39Frame, 9);
    QByteArray pattern = frame + '0';
    std::size_t sum = 0;
    for (const char each :
         encoding.type == bcCode39Extended ? fullAscii(encoding.text, "$%/+") : encoding.text) {
        if (const std::size_t value = code39Characters.find(each); value != std::string_view::npos) {
            pattern += barsAndSpaces(code39Elements[value], 9) + '0';
            // Counts what is drawn: the pairs of the extended type go in as two characters, and
            // skipped ones do not count. AB sums to 21, which draws L as the check character.
            sum += value;
        }
    }
    if (encoding.checksum)
        pattern += barsAndSpaces(code39Elements[sum % code39Characters.size()], 9) + '0';
    return pattern + frame;
}

Result<QByteArray> msi(const Encoding &encoding)
{
    QByteArray pattern = "60";
    int sum = 0;
    for (qsizetype index = 0; index < encoding.text.size(); ++index) {
        const int digit = encoding.text[index] - '0';
        pattern += spell(digit, 4, "51", "60");
        // Every second digit from the last is doubled and the digits of the result added, so 7
        // gives 14 and then 5. For 1234 that is 1 + 4 + 3 + 8 = 16, and the check digit is 4.
        sum += (encoding.text.size() - index) % 2 ? 2 * digit / 10 + 2 * digit % 10 : digit;
    }
    // The check digit is drawn whatever encoding.checksum says.
    return pattern + spell((10 - sum % 10) % 10, 4, "51", "60") + "515";
}

Result<QByteArray> postNet(const Encoding &encoding)
{
    QByteArray pattern = "51";
    // Bars differ in height, not width: 1 is 00011, three half bars and two full ones.
    for (const char digit : encoding.text)
        pattern += spell(postNetBars[digit - '0'], 5, "A1", "51");
    return pattern + '5';
}

Result<QByteArray> codabar(const Encoding &encoding)
{
    QByteArray pattern;
    // A and B serve as start and stop characters around the text.
    for (const char each : QByteArray('A' + encoding.text + 'B')) {
        const std::size_t value = codabarCharacters.find(each);
        if (value == std::string_view::npos)
            return failure(badData("Codabar", encoding.text));
        pattern += barsAndSpaces(codabarElements[value], 7) + '0';
    }
    // Drops the gap behind the stop character. The pattern is never empty here, since start and
    // stop are always spelled.
    return pattern.chopped(1);
}

} // namespace printing::linear
