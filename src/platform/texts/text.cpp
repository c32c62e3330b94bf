#include "platform/texts/text.h"

#include <QStringConverter>

#include <cstring>

namespace platform {
namespace {

// Where Windows-1252 differs from Latin-1. Its five unassigned bytes stand for themselves.
constexpr char16_t firstSpecial = 0x80;
constexpr std::array<char16_t, 32> specials = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

bool isSpecial(char16_t code)
{
    return code >= firstSpecial && code < firstSpecial + specials.size();
}

QChar decode(char byte)
{
    const char16_t code = uchar(byte);
    return isSpecial(code) ? specials[code - firstSpecial] : code;
}

char encode(QChar character)
{
    const char16_t code = character.unicode();
    if (code <= 0xFF && !isSpecial(code))
        return char(code);
    const auto found = std::ranges::find(specials, code);
    return found == specials.end() ? '?' : char(firstSpecial + (found - specials.begin()));
}

QStringConverter::Encoding converterFor(TextEncoding encoding)
{
    if (encoding == TextEncoding::Utf8)
        return QStringConverter::Utf8;
    return encoding == TextEncoding::Utf16 ? QStringConverter::Utf16LE : QStringConverter::Utf16BE;
}

} // namespace

QString fromAnsi(QByteArrayView bytes)
{
    QString text(bytes.size(), Qt::Uninitialized);
    std::transform(bytes.begin(), bytes.end(), text.data(), decode);
    return text;
}

QByteArray toAnsi(QStringView text)
{
    QByteArray bytes(text.size(), Qt::Uninitialized);
    std::transform(text.begin(), text.end(), bytes.data(), encode);
    return bytes;
}

bool fitsAnsi(QStringView text)
{
    return fromAnsi(toAnsi(text)) == text;
}

TextEncoding encodingOf(QByteArrayView content)
{
    if (content.startsWith("\xEF\xBB\xBF"))
        return TextEncoding::Utf8;
    if (content.startsWith("\xFF\xFE"))
        return TextEncoding::Utf16;
    return content.startsWith("\xFE\xFF") ? TextEncoding::Utf16BigEndian : TextEncoding::Ansi;
}

QStringList decodeLines(QByteArrayView content)
{
    const TextEncoding encoding = encodingOf(content);
    QString text = encoding == TextEncoding::Ansi ? fromAnsi(content)
                                                  : QString(QStringDecoder(converterFor(encoding))(content));
    QStringList lines = text.replace("\r\n", "\n").replace(u'\r', u'\n').split(u'\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    return lines;
}

QByteArray encodeLines(const QStringList &lines, TextEncoding encoding)
{
    const QString text = lines.isEmpty() ? QString() : lines.join("\r\n") + "\r\n";
    if (encoding == TextEncoding::Ansi)
        return toAnsi(text);
    return QStringEncoder(converterFor(encoding), QStringConverter::Flag::WriteBom)(text);
}

QString trim(QStringView text)
{
    while (!text.isEmpty() && text.front() <= u' ')
        text = text.sliced(1);
    while (!text.isEmpty() && text.back() <= u' ')
        text.chop(1);
    return text.toString();
}

QString fieldText(std::span<const char> field)
{
    return fromAnsi({field.data(), qsizetype(field.size())});
}

QString fieldText(std::span<const std::byte> field)
{
    QString text(qsizetype(field.size() / sizeof(char16_t)), Qt::Uninitialized);
    std::copy_n(field.data(), size_t(text.size()) * sizeof(char16_t),
                reinterpret_cast<std::byte *>(text.data()));
    return text;
}

void setField(std::span<char> field, QStringView text, char padding)
{
    text = text.left(qsizetype(field.size()));
    std::fill(std::transform(text.begin(), text.end(), field.begin(), encode), field.end(), padding);
}

void setField(std::span<std::byte> field, QStringView text, char16_t padding)
{
    for (qsizetype i = 0; i < qsizetype(field.size() / sizeof(char16_t)); ++i) {
        const char16_t code = i < text.size() ? text[i].unicode() : padding;
        std::memcpy(field.data() + size_t(i) * sizeof code, &code, sizeof code);
    }
}

} // namespace platform
