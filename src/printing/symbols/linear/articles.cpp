/*
 * Turns strings of digits into the element patterns of the EAN, UPC and supplement barcodes. An
 * encoder pads the text with zeros on the left, settles the check digit and has spell draw the
 * digits in sets A, B and C between fixed guard elements. Part of the content is carried by the
 * choice of sets alone: the first digit of EAN13, the check digit of UPC E and a remainder in the
 * supplements. upcA, upcE and the supplements store the padded text back in encoding.text, while
 * ean8 and ean13 leave it as it was.
 */
#include "printing/symbols/linear/encoders.h"

namespace printing::linear {
namespace {

// Set A begins with a space and set C with a bar; set B is set C backwards.
constexpr const char *digitWidths[] = {"3211", "2221", "2122", "1411", "1132",
                                       "1231", "1114", "1312", "1213", "3112"};
constexpr const char *ean13Sets[] = {"AAAAAA", "AABABB", "AABBAB", "AABBBA", "ABAABB",
                                     "ABBAAB", "ABBBAA", "ABABAB", "ABABBA", "ABBABA"};
// The row is the check digit, for number system 0. Each row begins with B, which lets supplement5
// reuse the table without the first letter.
constexpr const char *upcESets[] = {"BBBAAA", "BBABAA", "BBAABA", "BBAAAB", "BABBAA",
                                    "BAABBA", "BAAABB", "BABABA", "BABAAB", "BAABAB"};
constexpr const char *supplement2Sets[] = {"AA", "AB", "BA", "BB"};

// As many digits as there are sets.
QByteArray spell(QByteArrayView digits, QByteArrayView sets, const char *between = "")
{
    QByteArray elements;
    for (qsizetype index = 0; index < sets.size(); ++index) {
        // Digit 0 is 3211, which becomes 2605 in set A, the reversed 0517 in set B and 7150 in set
        // C.
        QByteArray widths = digitWidths[digits[index] - '0'];
        if (sets[index] == 'B')
            std::ranges::reverse(widths);
        elements += (index ? between : "") + WidthsToElements(widths, sets[index] == 'C');
    }
    return elements;
}

// Needs at least twice as many digits as leftSets has letters; spell ignores those beyond.
QByteArray twoHalves(QByteArrayView digits, QByteArrayView leftSets)
{
    return "505" + spell(digits, leftSets) + "05050"
           + spell(digits.sliced(leftSets.size()), QByteArray(leftSets.size(), 'C')) + "505";
}

QByteArray ZeroPadded(const QByteArray &text, int length)
{
    return text.rightJustified(length, '0');
}

// The ten digits of the long number that six digits abbreviate.
QByteArray expanded(const QByteArray &six)
{
    // 425261 ends in 1 and becomes 42, 1, 0000, 526. Each branch yields ten digits, as the number
    // of zeros makes up for the digits kept.
    const char last = six[5];
    if (last <= '2')
        return six.left(2) + last + "0000" + six.mid(2, 3);
    if (last <= '4')
        return six.left(last - '0') + "00000" + six.mid(last - '0', '5' - last);
    return six.left(5) + "0000" + last;
}

// Cutting to `digits` first keeps the text from growing when a pattern is built again from a text
// that already has its check digit.
void storeCheckDigit(const Encoding &encoding, int digits, int check)
{
    if (encoding.checksum)
        encoding.text = encoding.text.left(digits) + char('0' + check);
}

} // namespace

Result<QByteArray> ean8(const Encoding &encoding)
{
    const QByteArray data =
        encoding.checksum ? ApplyCheckDigitMethod(ZeroPadded(encoding.text, 7).right(7), encoding.method)
                          : ZeroPadded(encoding.text, 8);
    // Padding never shortens, so a longer text without a checksum ends here.
    if (data.size() != 8)
        return failure("Invalid Text len (EAN8)");
    return twoHalves(data, "AAAA");
}

Result<QByteArray> ean13(const Encoding &encoding)
{
    const QByteArray data = encoding.checksum
                                ? ApplyCheckDigitMethod(ZeroPadded(encoding.text, 12), encoding.method)
                                : ZeroPadded(encoding.text, 13);
    if (data.size() != 13)
        return failure("Invalid Text len (EAN13)");
    // The first digit is not drawn: a 4 selects ABAABB for the six digits after it.
    return twoHalves(data.sliced(1), ean13Sets[data[0] - '0']);
}

Result<QByteArray> upcA(const Encoding &encoding)
{
    encoding.text = ZeroPadded(encoding.text, 12);
    if (encoding.checksum && encoding.method == csmModulo10)
        encoding.text = AppendMod10Digit(encoding.text.left(11));
    return twoHalves(encoding.text, "AAAAAA");
}

// The check digit chooses the sets, so there is one whatever the method.
Result<QByteArray> upcE(const Encoding &encoding)
{
    encoding.text = ZeroPadded(encoding.text, 7);
    const char numberSystem = encoding.type == bcCodeUPC_E1 ? '1' : '0';
    // The check digit belongs to the eleven digits of the long number, not to the six that are
    // drawn.
    const int check = AppendMod10Digit(numberSystem + expanded(encoding.text.left(6))).back() - '0';
    storeCheckDigit(encoding, 6, check);

    QByteArray sets = upcESets[check];
    if (numberSystem == '1')
        std::ranges::transform(sets, sets.begin(), [](char set) { return set == 'A' ? 'B' : 'A'; });
    return "505" + spell(encoding.text, sets) + "050505";
}

Result<QByteArray> supplement2(const Encoding &encoding)
{
    const QByteArray digits = encoding.text = ZeroPadded(encoding.text, 2);
    storeCheckDigit(encoding, 2, (9 * (digits[0] - '0') + 3 * (digits[1] - '0')) % 10);
    return "506" + spell(digits, supplement2Sets[digits.left(2).toInt() % 4], "05");
}

Result<QByteArray> supplement5(const Encoding &encoding)
{
    const QByteArray digits = encoding.text = ZeroPadded(encoding.text, 5);
    int sum = 0;
    for (int index = 0; index < 5; ++index)
        sum += (digits[index] - '0') * (index % 2 ? 9 : 3);
    storeCheckDigit(encoding, 5, sum % 10);
    // 52495 gives 15 + 18 + 12 + 81 + 15 = 141, so row 1 without its first letter, BABAA, spells
    // the five digits.
    return "506" + spell(digits, upcESets[sum % 10] + 1, "05");
}

} // namespace printing::linear
