#include "platform/texts/numbers.h"

#include "platform/texts/regions.h"
#include "platform/texts/text.h"

#include <QLocale>
#include <QRegularExpression>

#include <charconv>
#include <clocale>

namespace platform {
namespace {

constexpr int defaultDigits = 15;
constexpr int mostDigits = 18;
constexpr int smallestFixedPoint = -3; // 0.0001

// A magnitude as 0.<digits> times ten to the power of `point`. Zero has no digits.
struct Decimal {
    std::string digits;
    int point = 0;

    // From the shortest digits that name the value, so that 2.675 is the half that it looks like.
    explicit Decimal(double value)
    {
        if (value == 0)
            return;
        std::array<char, 32> text{};
        std::to_chars(text.begin(), text.end(), std::abs(value), std::chars_format::scientific);
        char *exponent = std::ranges::find(text, 'e');
        digits.assign(text.data(), exponent);
        std::erase(digits, '.');
        point = std::atoi(exponent + 1) + 1;
    }

    void keepDigits(int count)
    {
        if (count >= int(digits.size()))
            return;
        const bool up = count >= 0 && digits[size_t(count)] >= '5';
        digits.resize(size_t(std::max(count, 0)));
        digits.erase(digits.find_last_not_of(up ? '9' : '0') + 1);
        if (up && digits.empty()) {
            digits.push_back('1');
            ++point;
        } else if (up) {
            ++digits.back();
        } else if (digits.empty()) {
            point = 0;
        }
    }

    std::string slice(int from, int to) const
    {
        std::string text(size_t(std::max(to - from, 0)), '0');
        for (int i = std::max(from, 0); i < std::min(to, int(digits.size())); ++i)
            text[size_t(i - from)] = digits[size_t(i)];
        return text;
    }

    std::string whole(int atLeast) const { return slice(std::min(0, point - atLeast), point); }
    std::string fraction(int atLeast) const
    {
        return slice(point, std::max(point + atLeast, int(digits.size())));
    }

    std::string fixed(int decimals) const
    {
        const std::string tail = fraction(decimals);
        return tail.empty() ? whole(1) : whole(1) + '.' + tail;
    }

    const char *signOf(double value) const { return value < 0 && !digits.empty() ? "-" : ""; }
};

QString nonFiniteText(double value)
{
    return std::isnan(value) ? "NAN" : value < 0 ? "-INF" : "INF";
}

// One section of a mask.
struct Mask {
    QStringList beforePlace; // the literal text before each digit placeholder
    QString suffix;
    int wholePlaces = 0;
    int wholeZeros = 0;
    int decimalPlaces = 0;
    int decimalZeros = 0;
    bool hasPoint = false;
    bool grouped = false;
    QString exponent; // "E" or "e"; empty in a fixed mask
    bool exponentPlus = false;
    int exponentZeros = 0;

    bool isEmpty() const { return beforePlace.isEmpty() && suffix.isEmpty(); }

    void addPlace(bool zero)
    {
        if (!exponent.isEmpty()) {
            exponentZeros += zero;
            return;
        }
        beforePlace << std::exchange(suffix, {});
        if (hasPoint) {
            ++decimalPlaces;
            decimalZeros = zero ? decimalPlaces : decimalZeros;
        } else {
            ++wholePlaces;
            wholeZeros += zero || wholeZeros > 0;
        }
    }
};

std::vector<Mask> parseMask(QStringView text)
{
    std::vector<Mask> sections(1);
    for (qsizetype i = 0; i < text.size(); ++i) {
        Mask &mask = sections.back();
        const QChar c = text[i];
        const QStringView next = text.mid(i + 1, 1);
        if (c == u';') {
            sections.emplace_back();
        } else if (c == u'"' || c == u'\'') {
            while (++i < text.size() && text[i] != c)
                mask.suffix += text[i];
        } else if (c == u'0' || c == u'#') {
            mask.addPlace(c == u'0');
        } else if (c == u'.') {
            mask.hasPoint = true;
        } else if (c == u',') {
            mask.grouped = true;
        } else if (c.toUpper() == u'E' && (next == u"+" || next == u"-")) {
            mask.exponent = c;
            mask.exponentPlus = text[++i] == u'+';
        } else {
            mask.suffix += c;
        }
    }
    return sections;
}

QString placeDigits(const Mask &mask, const Decimal &number)
{
    const QString whole = QString::fromStdString(number.whole(mask.wholeZeros));
    const QString fraction = QString::fromStdString(number.fraction(mask.decimalZeros));
    QString text = mask.beforePlace.value(0);
    const auto addLiteral = [&](qsizetype place) { text += place > 0 ? mask.beforePlace[place] : QString(); };

    for (qsizetype left = std::max<qsizetype>(whole.size(), mask.wholePlaces); left > 0; --left) {
        addLiteral(mask.wholePlaces - left);
        if (left > whole.size())
            continue;
        text += whole[whole.size() - left];
        if (mask.grouped && left > 1 && left % 3 == 1)
            text += u',';
    }
    if (!fraction.isEmpty())
        text += u'.';
    for (int i = 0; i < mask.decimalPlaces; ++i) {
        addLiteral(mask.wholePlaces + i);
        text += fraction.mid(i, 1);
    }
    return text;
}

QString applyMask(const Mask &mask, double value)
{
    if (mask.beforePlace.isEmpty())
        return mask.suffix;
    Decimal number(value);
    QString exponentText;
    if (mask.exponent.isEmpty()) {
        number.keepDigits(number.point + mask.decimalPlaces);
    } else {
        number.keepDigits(mask.wholePlaces + mask.decimalPlaces);
        const int exponent = number.digits.empty() ? 0 : number.point - mask.wholePlaces;
        number.point -= exponent;
        const char *sign = exponent < 0 ? "-" : mask.exponentPlus ? "+" : "";
        exponentText = mask.exponent + sign
                       + QString::number(std::abs(exponent)).rightJustified(mask.exponentZeros, u'0');
    }
    return number.signOf(value) + placeDigits(mask, number) + exponentText + mask.suffix;
}

// Takes the sign off the text; true for a minus.
bool takeSign(QByteArray &text)
{
    const bool negative = text.startsWith('-');
    if (negative || text.startsWith('+'))
        text.remove(0, 1);
    return negative;
}

template<typename T, typename... Options>
std::optional<T> parseWhole(const QByteArray &text, Options... options)
{
    T value{};
    const auto [end, error] = std::from_chars(text.begin(), text.end(), value, options...);
    return error == std::errc() && end == text.end() ? std::optional(value) : std::nullopt;
}

template<std::signed_integral T>
std::optional<T> parseInteger(QStringView source)
{
    using Bits = std::make_unsigned_t<T>;
    QByteArray text = trim(source).toLatin1().toLower();
    const bool negative = takeSign(text);
    const qsizetype hexPrefix = text.startsWith('$') ? 1 : text.startsWith("0x") ? 2 : 0;
    const auto bits = parseWhole<Bits>(text.sliced(hexPrefix), hexPrefix ? 16 : 10);
    // Hexadecimal digits give a bit pattern: $FFFFFFFF is -1.
    if (!bits || (!hexPrefix && *bits > Bits(std::numeric_limits<T>::max()) + negative))
        return std::nullopt;
    return T(negative ? Bits(0) - *bits : *bits);
}

} // namespace

QString formatGeneral(double value, int digits)
{
    if (!std::isfinite(value))
        return nonFiniteText(value);
    digits = std::clamp(digits, 1, mostDigits);
    Decimal number(value);
    number.keepDigits(digits);
    if (number.point >= smallestFixedPoint && number.point <= digits)
        return QString::fromStdString(number.signOf(value) + number.fixed(0));
    const int exponent = std::exchange(number.point, 1) - 1;
    return QString::fromStdString(number.signOf(value) + number.fixed(0) + 'E' + std::to_string(exponent));
}

double asTyped(float value)
{
    std::array<char, 32> shortest{};
    double typed = value;
    std::from_chars(shortest.data(), std::to_chars(shortest.begin(), shortest.end(), value).ptr, typed);
    return typed;
}

QString localized(QString number)
{
    const QLocale locale;
    if (locale.zeroDigit() != u"0") // an Arabic separator would stand between Latin digits
        return number;
    constexpr QChar placeholder(u'\n');
    return number.replace(u'.', placeholder)
        .replace(u',', locale.groupSeparator())
        .replace(placeholder, locale.decimalPoint());
}

QString typedMask(QString text)
{
    static const QRegularExpression decimalComma("(?<=0),(?=[^.,;]*(;|$))");
    return QLocale().decimalPoint() == u"," ? text.replace(decimalComma, ".") : text;
}

QString formatFixed(double value, int decimals)
{
    if (!std::isfinite(value))
        return nonFiniteText(value);
    decimals = std::clamp(decimals, 0, mostDigits);
    Decimal number(value);
    number.keepDigits(number.point + decimals);
    return QString::fromStdString(number.signOf(value) + number.fixed(decimals));
}

QString formatMask(QStringView mask, double value)
{
    if (!std::isfinite(value))
        return nonFiniteText(value);
    const std::vector<Mask> sections = parseMask(mask);
    const size_t section = value < 0 ? 1 : value == 0 ? 2 : 0;
    if (section > 0 && section < sections.size() && !sections[section].isEmpty())
        return applyMask(sections[section], std::abs(value));
    return sections[0].isEmpty() ? formatGeneral(value, defaultDigits) : applyMask(sections[0], value);
}

std::optional<double> parseFloat(QStringView source)
{
    QByteArray text = trim(source).toLatin1();
    const bool negative = takeSign(text);
    const auto value = parseWhole<double>(text);
    if (!value || !std::isfinite(*value) || text.startsWith('-'))
        return std::nullopt;
    return negative ? -*value : *value;
}

std::optional<double> parseDecimal(QString text)
{
    return parseFloat(text.replace(u',', u'.')); // two of them make no number
}

Result<void> checkIsClear(const QString &typed, const QString &unit)
{
    static const QRegularExpression grouped(R"(\A\s*[-+]?[1-9][0-9]{0,2}([.,])[0-9]{3}\s*\z)");
    const QRegularExpressionMatch match = grouped.match(typed);
    if (!match.hasMatch() || match.captured(1) != thousandsSeparator())
        return {};
    const QString parted = localized(formatGeneral(parseDecimal(typed).value_or(0)));
    const QString whole = formatGeneral(parseFloat(QString(typed).remove(match.captured(1))).value_or(0));
    return failure('"' + typed.trimmed() + "\" may be " + parted + " or " + whole
                   + (unit.isEmpty() ? "" : u' ' + unit) + ". Type one of these.");
}

std::optional<qint32> parseInt(QStringView text)
{
    return parseInteger<qint32>(text);
}

std::optional<qint64> parseInt64(QStringView text)
{
    return parseInteger<qint64>(text);
}

NumbersWithPoint::NumbersWithPoint()
    : m_localeBefore(
        ::uselocale(::newlocale(LC_NUMERIC_MASK, "C", ::duplocale(::uselocale(locale_t(nullptr))))))
{}

NumbersWithPoint::~NumbersWithPoint()
{
    ::freelocale(::uselocale(locale_t(m_localeBefore)));
}

} // namespace platform
