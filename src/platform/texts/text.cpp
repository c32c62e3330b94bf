/*
 * Turns QStrings into 8-bit text and back, and on that builds whole files and the fixed fields of
 * records. eachLine() cuts a text behind line ends and zeros and hands the pieces to
 * appendDecoded() or appendEncoded(), which choose Windows-1252 or UTF-8 for a piece by itself.
 * Both rest on isUtf8(): the writer tests its own bytes with it, so that the reader takes them the
 * same way. A change to that test therefore changes how stored texts are read.
 */
#include "platform/texts/text.h"

#include <QStringConverter>

#include <cstring>

namespace platform {
namespace {

// Where Windows-1252 differs from Latin-1. Its five unassigned bytes stand for themselves.
constexpr char16_t firstSpecial = 0x80;
// Index 0 is byte 0x80, so U+20AC goes to 0x80 and back.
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

template<typename Character>
bool isAscii(const Character *text, qsizetype size)
{
    // The bits set here are those that no ASCII character has; eight bytes or four UTF-16 units
    // are tested at a time.
    constexpr quint64 beyond = sizeof(Character) == 1 ? 0x8080808080808080 : 0xFF80FF80FF80FF80;
    constexpr qsizetype together = sizeof beyond / sizeof(Character);
    quint64 bits = 0;
    for (; size >= together; text += together, size -= together) {
        quint64 letters;
        std::memcpy(&letters, text, sizeof letters);
        bits |= letters;
    }
    return (bits & beyond) == 0 && std::all_of(text, text + size, [](auto c) { return (c & ~0x7F) == 0; });
}

// Old files hold "Maß²" and "Stoß–Versuch": É, Ê, Ü, Ý, Þ and ß begin no letter of UTF-8.
bool isWesternOnly(uchar byte)
{
    return byte == 0xC9 || byte == 0xCA || (byte >= 0xDC && byte <= 0xDF);
}

bool hasNoBytes(QChar letter)
{
    // A letter from U+0080 to U+07FF has two bytes in UTF-8, the first being 0xC0 plus its upper
    // bits. U+0250 would begin with 0xC9, which isUtf8() refuses, so the line couldn't be read
    // back.
    const char16_t code = letter.unicode();
    return code >= 0x80 && code < 0x800 && isWesternOnly(uchar(0xC0 | code >> 6));
}

bool isUtf8(QByteArrayView line)
{
    // ASCII is the same in both encodings and counts as not UTF-8.
    return !isAscii(line.data(), line.size()) && line.isValidUtf8()
           && std::ranges::none_of(line, isWesternOnly);
}

void appendDecoded(QString &text, QByteArrayView line)
{
    if (isUtf8(line)) {
        // A U+FEFF at the start of a line is kept as a letter; by default the decoder would drop
        // it.
        text += QStringDecoder(QStringConverter::Utf8, QStringConverter::Flag::ConvertInitialBom)(line);
        return;
    }
    const qsizetype start = text.size();
    text.resize(start + line.size());
    std::ranges::transform(line, text.begin() + start, decode);
}

void appendEncoded(QByteArray &bytes, QStringView line)
{
    QString replaced;
    if (!fitsAnsi(line)) {
        replaced = line.toString();
        // Without these letters the line may fit Windows-1252 after all.
        std::ranges::replace_if(replaced, hasNoBytes, u'?');
        line = replaced;
    }
    const qsizetype start = bytes.size();
    if (fitsAnsi(line)) {
        bytes.resize(start + line.size());
        std::ranges::transform(line, bytes.begin() + start, encode);
        // "Ã¼" gives the bytes C3 BC, which would be read as "ü". Such a line is written as UTF-8
        // although Windows-1252 has its letters.
        if (!isUtf8(QByteArrayView(bytes).sliced(start)))
            return;
    }
    bytes.replace(start, bytes.size() - start, line.toUtf8());
}

// Each line, and each text between zeros, has an encoding of its own: logs grow line by line.
template<typename Converted, typename View>
Converted eachLine(View text, void (*append)(Converted &, View))
{
    constexpr auto endsLine = [](auto c) { return c == u'\n' || c == u'\r' || c == u'\0'; };
    Converted converted;
    converted.reserve(text.size());
    for (auto at = text.begin(); at != text.end();) {
        auto end = std::find_if(at, text.end(), endsLine);
        // The end sign stays with its line, so it is converted too; CR LF gives two pieces, the
        // second being the LF alone.
        end += end != text.end();
        append(converted, View(at, end));
        at = end;
    }
    return converted;
}

// Without half a letter at the end.
QStringView leftOf(QStringView text, qsizetype longest)
{
    if (text.size() <= longest)
        return text;
    return text.first(longest > 0 && text[longest - 1].isHighSurrogate() ? longest - 1 : longest);
}

QStringConverter::Encoding converterFor(TextEncoding encoding)
{
    if (encoding == TextEncoding::Utf8)
        return QStringConverter::Utf8;
    // Ansi would end up as big-endian UTF-16 here, so callers deal with it first.
    return encoding == TextEncoding::Utf16 ? QStringConverter::Utf16LE : QStringConverter::Utf16BE;
}

} // namespace

QString fromAnsi(QByteArrayView bytes)
{
    if (isAscii(bytes.data(), bytes.size()))
        return QString::fromLatin1(bytes);
    return eachLine(bytes, appendDecoded);
}

QByteArray toAnsi(QStringView text)
{
    if (isAscii(text.utf16(), text.size()))
        return text.toLatin1();
    return eachLine(text, appendEncoded);
}

QByteArray toAnsi(QStringView text, qsizetype longest)
{
    text = leftOf(text, longest);
    QByteArray bytes = toAnsi(text);
    while (bytes.size() > longest) { // a character has three bytes at most
        // Ten bytes too many take off four units at first. Units that had fewer than three bytes
        // leave a rest for the next round.
        text = leftOf(text, text.size() - (bytes.size() - longest + 2) / 3);
        bytes = toAnsi(text);
    }
    return bytes;
}

bool fitsAnsi(QStringView text)
{
    // A real "?" has to be let through, as encode() gives the same sign for a missing letter.
    return isAscii(text.utf16(), text.size())
           || std::ranges::all_of(text, [](QChar letter) { return letter == u'?' || encode(letter) != '?'; });
}

bool canStore(QStringView text)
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
    // CR LF goes first, or it would count as two line ends. An empty text splits into one empty
    // line, so last() has something to look at.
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
    const QStringView start = text.left(qsizetype(field.size()));
    auto end = field.begin();
    // ASCII takes one byte a letter in either encoding, so what lies beyond the field can't
    // matter.
    if (isAscii(start.utf16(), start.size()))
        end =
            std::transform(start.begin(), start.end(), end, [](QChar letter) { return char(letter.cell()); });
    else
        end = std::ranges::copy(toAnsi(text, qsizetype(field.size())), end).out;
    std::fill(end, field.end(), padding);
}

void setField(std::span<std::byte> field, QStringView text, char16_t padding)
{
    const auto length = qsizetype(field.size() / sizeof(char16_t));
    text = leftOf(text, length);
    for (qsizetype i = 0; i < length; ++i) {
        const char16_t code = i < text.size() ? text[i].unicode() : padding;
        std::memcpy(field.data() + size_t(i) * sizeof code, &code, sizeof code);
    }
}

QString narrowFieldText(std::span<const std::byte> field)
{
    // toLatin1() takes the low bytes out again, provided that the units hold no more than a byte.
    return fromAnsi(fieldText(field).toLatin1());
}

void setNarrowField(std::span<std::byte> field, QStringView text)
{
    // One byte takes one unit here, so the limit in bytes is the number of units: 8 bytes of field
    // hold 4 bytes of text.
    const auto length = qsizetype(field.size() / sizeof(char16_t));
    setField(field, QString::fromLatin1(toAnsi(text, length)));
}

} // namespace platform
