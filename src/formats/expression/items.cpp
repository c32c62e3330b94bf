/*
 * Recognises the names of measured values, registers, inputs and variables in a normalised
 * formula, and defines how their values are written and rounded. Callers go through itemAt, which
 * tries one reader after another on the same text; each reader consumes its part from a view, and
 * what has been consumed becomes the item's text. A table of significant digits serves both
 * valueText and roundedAsWritten, so that a computed result matches the displayed numbers.
 */
#include "formats/expression/items.h"

#include "platform/texts/numbers.h"

#include <charconv>

namespace formats {
namespace {

using enum ItemKind;

constexpr std::pair<QStringView, ItemKind> plainNames[] = {
    {u"VOLT", Voltage},
    {u"CURRENT", Current},
    {u"CAPACITY", Capacity},
    {u"ENERGY", Energy},
    {u"TTIME", TestTime},
    {u"STIME", StepTime},
    {u"STEP", Step},
    {u"CYCLE", Cycle},
    {u"ACIMP", ACimp},
    {u"EV_TEMP", ChamberTemperature},
    {u"EV_HUM", ChamberHumidity},
    {u"SMB_READ_AGE", SmbReadAge},
    {u"SMB_CLIENT_STAT", SmbClientStatus},
};
constexpr std::pair<QStringView, ItemKind> registerNames[] = {
    {u"SMB0X", SmbWord}, {u"SMBF0X", SmbValue}, {u"SMB_OK_0X", SmbReadStatus}};
// The first match wins, so AUXTT and AUXTR have to stand before AUXT, which begins both.
constexpr std::pair<QStringView, AuxKind> auxNames[] = {
    {u"AUXTT", AuxKind::ThermT},      {u"AUXTR", AuxKind::Thermistor}, {u"AUXV", AuxKind::Voltage},
    {u"AUXT", AuxKind::Thermocouple}, {u"AUXP", AuxKind::Pressure},    {u"AUXR", AuxKind::Resistance}};
// takeVariableName casts the index in this list to RateKind, so the order must follow that
// enumeration.
constexpr QStringView rateNames[] = {u"CRATE", u"VRATE", u"PRATE", u"RRATE", u"MASS", u"VOLUME", u"AREA"};

// The first pass pads the numbers to this width, and the two must agree.
constexpr int auxNumberDigits = 3;
constexpr int chamberInputCount = 16;

int digitValue(QChar character, int base)
{
    // Anything that is no digit of the base gives -1, for example "A" in base 10.
    return int(QStringView(u"0123456789ABCDEF").first(base).indexOf(character.toUpper()));
}

// Each `take` moves `rest` on only when it finds what it looks for.
bool take(QStringView &rest, QStringView word)
{
    if (!rest.startsWith(word))
        return false;
    rest = rest.sliced(word.size());
    return true;
}

bool takeNumber(QStringView &rest, int digits, int base, int &number)
{
    const auto isDigit = [&](QChar character) { return digitValue(character, base) >= 0; };
    // Exactly this many digits are taken, and further ones stay in the rest. On failure neither
    // the rest nor the number changes.
    if (rest.size() < digits || !std::ranges::all_of(rest.first(digits), isDigit))
        return false;
    number = rest.first(digits).toInt(nullptr, base);
    rest = rest.sliced(digits);
    return true;
}

std::optional<Item> takePlainName(QStringView &rest)
{
    for (const auto &[name, kind] : plainNames) {
        if (take(rest, name))
            return Item{.kind = kind};
    }
    return {};
}

std::optional<Item> takeCanSignal(QStringView &rest)
{
    if (!take(rest, u"CAN_"))
        return {};
    const QStringView name(rest.begin(), std::ranges::find_if_not(rest, isNameCharacter));
    take(rest, name);
    return Item{.kind = CanSignal, .signal = name.toString()};
}

std::optional<Item> takeChamberInputs(QStringView &rest)
{
    if (!take(rest, u"EV_DIG_IN_"))
        return {};
    // Near the end of the text the pattern may be shorter, and the inputs without a character then
    // stay out of the mask.
    const QStringView pattern = rest.left(chamberInputCount);
    take(rest, pattern);
    Item item{.kind = ChamberInputs};
    // The first character stands for the highest bit. A pattern beginning with "1X0" sets bits 15
    // and 13 in the mask but only bit 15 in the wanted bits; the X leaves its input out of the
    // comparison.
    quint16 bit = 1 << (chamberInputCount - 1);
    for (const QChar wanted : pattern) {
        item.inputMask |= wanted == u'0' || wanted == u'1' ? bit : 0;
        item.inputBits |= wanted == u'1' ? bit : 0;
        bit >>= 1;
    }
    return item;
}

std::optional<Item> takeRegister(QStringView &rest)
{
    for (const auto &[name, kind] : registerNames) {
        if (!take(rest, name))
            continue;
        Item item{.kind = kind};
        // "SMB0X160X0D" gives device 22 and number 13. The "0X" of the device is already part of
        // the matched name.
        if (takeNumber(rest, 2, 16, item.device) && take(rest, u"0X") && takeNumber(rest, 2, 16, item.number))
            return item;
        break;
    }
    return {};
}

std::optional<Item> takeAuxInputs(QStringView &rest)
{
    // The function MAX also passes this point, but no auxiliary name follows its bracket, so it
    // yields no item and remains a function for the parser.
    Item item{.kind = take(rest, u"MAX") ? AuxMaximum : take(rest, u"MIN") ? AuxMinimum : AuxInput};
    const std::optional<AuxName> name = auxNameAt(rest);
    if (!name)
        return {};
    item.auxKind = name->kind;
    rest = rest.sliced(name->length);
    if (!takeNumber(rest, auxNumberDigits, 10, item.number))
        return {};
    // A maximum or minimum needs the whole range: "MAXAUXT001:012" has the number 1 and the last
    // 12.
    if (item.kind == AuxInput || (take(rest, u":") && takeNumber(rest, auxNumberDigits, 10, item.last)))
        return item;
    return {};
}

std::optional<Item> takeNumbered(QStringView &rest, ItemKind kind, int count)
{
    // Counting down finds the longest number first; counting up would read "VAR12" as VAR1
    // followed by a 2.
    for (int number = count; number >= 1; --number) {
        if (take(rest, QString::number(number)))
            return Item{.kind = kind, .number = number};
    }
    return {};
}

std::optional<Item> takeVariableName(QStringView &rest)
{
    if (take(rest, u"VAR"))
        return takeNumbered(rest, Variable, userVariableCount);
    if (take(rest, u"FLAG"))
        return takeNumbered(rest, Flag, globalFlagCount);
    for (std::size_t i = 0; i < std::size(rateNames); ++i) {
        if (take(rest, rateNames[i]))
            return Item{.kind = Rate, .rate = RateKind(i)};
    }
    return {};
}

std::optional<Item> takeVariable(QStringView &rest)
{
    std::optional<Item> item = takeVariableName(rest);
    // "VAR3[5]" refers to channel 5. When the brackets hold no whole number, the item ends before
    // them and they stay in the formula.
    if (const qsizetype close = rest.indexOf(u']'); item && rest.startsWith(u'[') && close > 0) {
        if (const std::optional<qint32> channel = platform::parseInt(rest.sliced(1, close - 1))) {
            item->channel = *channel;
            rest = rest.sliced(close + 1);
        }
    }
    return item;
}

// 0 for a whole number.
int significantDigits(ItemKind kind)
{
    switch (kind) {
    case Step:
    case Cycle:
    case SmbWord:
    case SmbReadStatus:
    case SmbClientStatus:
    case ChamberInputs:
        return 0;
    case SmbReadAge:
        return 4;
    case Voltage:
    case Current:
    case Capacity:
    case Energy:
    case AuxInput:
    case AuxMaximum:
    case AuxMinimum:
        return 6;
    case TestTime: // by the tick, for years
    case StepTime:
    case Variable: // or a sum of small shares would stand still
        return 12;
    case SmbValue:
        return 16;
    // Among others flags, rates, CAN signals and the chamber's temperature and humidity come here.
    default:
        return singleDigits;
    }
}

} // namespace

std::optional<Item> itemAt(QStringView text)
{
    for (const auto takeItem :
         {takeCanSignal, takeChamberInputs, takePlainName, takeRegister, takeAuxInputs, takeVariable}) {
        // Each reader gets a fresh view, because a failed one may already have consumed a prefix.
        QStringView rest = text;
        if (std::optional<Item> item = takeItem(rest)) {
            item->text = text.chopped(rest.size()).toString();
            return item;
        }
    }
    return {};
}

std::vector<Item> itemsIn(QStringView text)
{
    std::vector<Item> items;
    while (!text.isEmpty()) {
        // Repeated names are kept here, unlike in Expression, which lists each once.
        std::optional<Item> item = text.front().isUpper() ? itemAt(text) : std::nullopt;
        text = text.sliced(item ? item->text.size() : 1);
        if (item)
            items.push_back(std::move(*item));
    }
    return items;
}

std::optional<AuxName> auxNameAt(QStringView text)
{
    for (const auto &[name, kind] : auxNames) {
        if (text.startsWith(name))
            return AuxName{kind, name.size()};
    }
    return {};
}

bool isNameCharacter(QChar character)
{
    // The limit to ASCII comes first, since isLetterOrNumber alone would also accept letters such
    // as "ä".
    return character.unicode() < 0x80 && (character.isLetterOrNumber() || character == u'_');
}

QString valueText(ItemKind kind, double value)
{
    const int digits = significantDigits(kind);
    // Six digits give the mask "0.00000E+000", one digit before the point and five after it.
    const QString text = digits == 0
                             ? platform::formatFixed(value, 0)
                             : platform::formatMask("0." + QString(digits - 1, u'0') + "E+000", value);
    // The brackets keep a negative value apart from the operator ahead of it, as in
    // "5-(-1.00000E+000)".
    return kind == ChamberInputs ? text : u'(' + text + u')';
}

double roundedAsWritten(ItemKind kind, double value)
{
    return roundedTo(significantDigits(kind), value);
}

// What reading its text back would give, without its allocations: this runs for every name in every pass.
double roundedTo(int digits, double value)
{
    // Whole-number kinds pass unrounded, and zero and non-finite values have no digits to cut.
    if (digits == 0 || value == 0 || !std::isfinite(value))
        return value;

    // The zeros matter: to_chars writes no terminator, and atoi below needs one after the
    // exponent.
    std::array<char, 32> text{};
    // The sign is left out so that the digits have fixed places; copysign restores it at the end.
    std::to_chars(text.begin(), text.end(), std::abs(value), std::chars_format::scientific);
    const char *const exponent = std::ranges::find(text, 'e');
    const char *const firstDropped = text.data() + digits + 1; // the point counts too
    // The shortest text has no more digits than wanted, as with "3.7e+00", so the value is already
    // exact.
    if (firstDropped >= exponent)
        return value;

    quint64 mantissa = 0;
    for (const char digit : std::string_view(text.data(), firstDropped))
        mantissa = digit == '.' ? mantissa : mantissa * 10 + quint64(digit - '0');
    // With six digits, 3.14159265 gives 314159 and the dropped 2 changes nothing. 9.9999996 gives
    // 999999, which the dropped 9 raises to 1000000; the power stays -5, so the result is 10.
    mantissa += *firstDropped >= '5';
    const int power = std::atoi(exponent + 1) - (digits - 1);

    // This overwrites the buffer, so the exponent and the dropped digit must have been read
    // before.
    char *end = std::to_chars(text.begin(), text.end() - 1, mantissa).ptr;
    *end++ = 'e';
    end = std::to_chars(end, text.end(), power).ptr;
    // from_chars leaves its target alone when the number is out of range, so the unrounded value
    // remains in that case.
    double rounded = std::abs(value);
    std::from_chars(text.data(), end, rounded);
    return std::copysign(rounded, value);
}

QString ReplaceHexLiterals(QStringView text)
{
    QString replaced;
    qsizetype done = 0;
    for (qsizetype start = 0; (start = text.indexOf(u"0x", done, Qt::CaseInsensitive)) >= 0;) {
        replaced += text.sliced(done, start - done);
        quint64 value = 0;
        for (done = start + 2; done < text.size() && digitValue(text[done], 16) >= 0; ++done)
            value = value << 4 | quint64(digitValue(text[done], 16));
        // The 64 bits are written as a signed number: "0XFF" becomes 255, and sixteen F digits
        // become -1. A prefix without digits gives 0.
        replaced += QString::number(qint64(value));
    }
    return replaced.append(text.sliced(done));
}

} // namespace formats
