#include "editors/canprofile/core/dbcimport.h"

#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <QHash>
#include <QSet>

#include <algorithm>

namespace canedit {
namespace {

using platform::trim;

constexpr int bitsOfByte = 8;

struct TSignal {
    QString signal_name;
    bool isMultiplexed = false;
    qint32 start_bit = 0;
    qint32 signal_size = 0;
    bool byte_order_Big_Endian = false;
    bool value_type_Signed = false;
    double factor = 1;
    double offset = 0;
    QString EngUnit;
};

// Of the message; its highest bit only marks the 29-bit ones. Nothing unless the word consists of digits.
std::optional<qint64> identifier(QStringView word)
{
    constexpr qint64 largest = 0x1FFFFFFF;
    const bool isNumber = std::ranges::all_of(word, [](QChar c) { return c >= u'0' && c <= u'9'; });
    const std::optional<qint64> value = isNumber ? platform::parseInt64(word) : std::nullopt;
    return value ? std::optional(*value & largest) : std::nullopt;
}

QString firstWord(QStringView text)
{
    return trim(text).section(u' ', 0, 0);
}

// Blanks part them, except within brackets and quotes.
QStringList tokensOf(const QString &line)
{
    QStringList tokens(1);
    bool inBrackets = false, inQuotes = false;
    for (qsizetype n = 0; n < line.size(); ++n) {
        const QChar c = line[n];
        if (c == u'"')
            inQuotes = !inQuotes;
        else if (!inQuotes && (c == u'(' || c == u'['))
            inBrackets = true;
        else if (!inQuotes && (c == u')' || c == u']'))
            inBrackets = false;
        else if (c != u' ')
            tokens.last() += c;
        else if (!inBrackets && !inQuotes && line[n + 1] != u' ') {
            if (tokens.size() == 3 && tokens.last() == u":") // there is no multiplexer indicator
                tokens.insert(2, QString());
            tokens << QString();
        }
    }
    return tokens;
}

TSignal ParseSignal(const QString &line)
{
    enum Token { Name = 1, Multiplexing = 2, Place = 4, Scaling = 5, UnitText = 7 };
    const QStringList tokens = tokensOf(line);
    const QString place = tokens.value(Place), scaling = tokens.value(Scaling);
    const QString type = place.section(u'@', 1);
    return {.signal_name = tokens.value(Name),
            .isMultiplexed = tokens.value(Multiplexing).startsWith(u'm'), // "M" tells whose turn it is
            .start_bit = platform::parseInt(place.section(u'|', 0, 0)).value_or(0),
            .signal_size = platform::parseInt(place.section(u'|', 1).section(u'@', 0, 0)).value_or(0),
            .byte_order_Big_Endian = type.startsWith(u'0'),
            .value_type_Signed = type.sliced(std::min<qsizetype>(1, type.size())).startsWith(u'-'),
            .factor = platform::parseFloat(scaling.section(u',', 0, 0)).value_or(1),
            .offset = platform::parseFloat(scaling.section(u',', 1)).value_or(0),
            .EngUnit = tokens.value(UnitText)};
}

QString formulaOf(const TSignal &signal)
{
    QString X = signal.value_type_Signed ? signedX(signal.signal_size) : "X";
    if (signal.factor != 1)
        X.prepend(platform::formatGeneral(signal.factor) + u'*');
    if (signal.offset != 0)
        X += (signal.offset < 0 ? "" : "+") + platform::formatGeneral(signal.offset);
    return X;
}

struct LowestBit {
    qint64 byte, bit;
    bool isInFirstByte;
};

// Of a big-endian signal, whose start bit is its highest.
LowestBit lowestBit(const TSignal &signal)
{
    const qint64 first = signal.start_bit / bitsOfByte;
    // Counted from the frame's first bit as it is sent, the highest one of byte 0.
    const qint64 sent = first * bitsOfByte + bitsOfByte - 1 - signal.start_bit % bitsOfByte
                        + std::max(signal.signal_size, 1) - 1;
    return {sent / bitsOfByte, bitsOfByte - 1 - sent % bitsOfByte, sent / bitsOfByte == first};
}

SignalRow rowOf(const TSignal &signal, qint64 identifier)
{
    qint64 byte = signal.start_bit / bitsOfByte, bit = signal.start_bit % bitsOfByte;
    bool isBigEndian = false;
    if (signal.byte_order_Big_Endian) {
        const LowestBit lowest = lowestBit(signal);
        // The tester looks for the lowest bit as many bytes behind ByteNum as the signal is long, less one.
        isBigEndian = !lowest.isInFirstByte;
        byte = lowest.byte
               - (isBigEndian ? qint64(std::nearbyint(signal.signal_size / double(bitsOfByte))) - 1 : 0);
        bit = lowest.bit;
    }
    return {QString::number(identifier),
            signal.signal_name,
            QString::number(byte),
            QString::number(signal.signal_size),
            QString::number(bit),
            isBigEndian ? bigEndian : littleEndian,
            signal.value_type_Signed ? isSigned : isUnsigned,
            formulaOf(signal),
            signal.EngUnit,
            {},
            {}};
}

QString keyOf(const QString &identifier, const QString &name)
{
    return identifier + u' ' + trim(name).toUpper();
}

// Of words that begin with the message's identifier and the signal's name.
QString keyIn(const QString &words)
{
    const auto message = identifier(firstWord(words));
    return keyOf(QString::number(message.value_or(-1)), firstWord(words.section(u' ', 1)));
}

// From a line such as "SIG_VALTYPE_ 256 CellMin : 1;". The last number is 1 or 2 for a floating-point signal
// of 32 or 64 bits, and 0 for a whole number.
std::optional<QString> floatingPointKey(const QString &line)
{
    const QString words = QString(line).replace(u':', u' ').remove(u';').simplified();
    const QString type = words.section(u' ', 3, 3);
    return type == u"1" || type == u"2" ? std::optional(keyIn(words.section(u' ', 1))) : std::nullopt;
}

} // namespace

DbcSignals ImportDBC(const QStringList &lines)
{
    SignalRows rows;
    QHash<QString, size_t> places;
    QSet<QString> floatingPoint;
    std::vector<bool> isMultiplexed;
    std::optional<qint64> message;
    bool isBehindNodes = false;
    for (const QString &each : lines) {
        const QString line = trim(each);
        const QString key = QString(line).remove(u' ').toUpper();
        if (key.startsWith(u"BU_:"))
            isBehindNodes = true;
        else if (key.startsWith(u"VERSION") || key.startsWith(u"NS_:") || key.startsWith(u"BS_:"))
            isBehindNodes = false;
        else if (!isBehindNodes)
            continue;
        else if (key.startsWith(u"BO_"))
            message = identifier(firstWord(QStringView(line).sliced(3)));
        else if (line.startsWith(u"SG_ ", Qt::CaseInsensitive) && message) {
            const TSignal signal = ParseSignal(line);
            rows.push_back(rowOf(signal, *message));
            isMultiplexed.push_back(signal.isMultiplexed);
            const QString place = keyOf(rows.back()[ID], rows.back()[Signal]);
            if (!places.contains(place))
                places[place] = rows.size() - 1;
        } else if (key.startsWith(u"CM_SG_")) {
            const QString words =
                trim(QStringView(line).sliced(line.indexOf(u"SG_", 0, Qt::CaseInsensitive) + 3));
            const auto place = places.constFind(keyIn(words));
            if (place != places.cend())
                rows[*place][Comment] = trim(line.section(u'"', 1, 1));
        } else if (key.startsWith(u"SIG_VALTYPE_")) {
            if (const auto found = floatingPointKey(line))
                floatingPoint.insert(*found);
        }
    }

    DbcSignals found;
    for (size_t n = 0; n < rows.size(); ++n) {
        SignalRow &row = rows[n];
        if (floatingPoint.contains(keyOf(row[ID], row[Signal]))) {
            found.leftOut << row[Signal];
            continue;
        }
        if (isMultiplexed[n])
            found.multiplexed << row[Signal];
        found.rows.push_back(std::move(row));
    }
    return found;
}

} // namespace canedit
