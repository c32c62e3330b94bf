#include "editors/canprofile/core/dbcimport.h"

#include "formats/canprofile.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <QHash>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>

namespace canedit {
namespace {

using platform::trim;

constexpr int bitsOfByte = 8, bytesOfFrame = sizeof(formats::CanData);

struct TSignal {
    QString signal_name;
    bool isMultiplexed;
    qint32 start_bit, signal_size;
    bool byte_order_Big_Endian, value_type_Signed;
    double factor, offset;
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

// Such as "SG_ Temp m3 : 16|8@1+ (1,-40) [-40|85] "C" Tester", with or without most of its blanks.
std::optional<TSignal> ParseSignal(const QString &line)
{
    static const QRegularExpression pattern(
        R"re(^(?i:SG_)\s+([^\s:]+)\s*(M|m\d+M?)?\s*:\s*(\d+)\s*\|\s*(\d+)\s*@\s*([01])\s*([+-])\s*)re"
        R"re(\(([^,)]*),([^)]*)\)\s*(?:\[[^\]]*\])?\s*(?:"([^"]*)")?)re");
    const QRegularExpressionMatch parts = pattern.match(line);
    enum Part { Name = 1, Multiplexing, StartBit, Size, Order, Sign, Factor, Offset, Unit };
    const std::optional<qint32> start = platform::parseInt(parts.captured(StartBit)),
                                size = platform::parseInt(parts.captured(Size));
    const std::optional<double> factor = platform::parseFloat(trim(parts.captured(Factor))),
                                offset = platform::parseFloat(trim(parts.captured(Offset)));
    if (!start || !size || *size == 0 || !factor || !offset)
        return std::nullopt;
    return TSignal{.signal_name = parts.captured(Name),
                   .isMultiplexed =
                       parts.captured(Multiplexing).startsWith(u'm'), // "M" tells whose turn it is
                   .start_bit = *start,
                   .signal_size = *size,
                   .byte_order_Big_Endian = parts.captured(Order) == u"0",
                   .value_type_Signed = parts.captured(Sign) == u"-",
                   .factor = *factor,
                   .offset = *offset,
                   .EngUnit = parts.captured(Unit).remove(u' ')};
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
    const qint64 sent =
        first * bitsOfByte + bitsOfByte - 1 - signal.start_bit % bitsOfByte + signal.signal_size - 1;
    return {sent / bitsOfByte, bitsOfByte - 1 - sent % bitsOfByte, sent / bitsOfByte == first};
}

// Whether it lies in the eight bytes of the frames that the tester hears. They may be more than its message
// says it has.
bool isHeard(const TSignal &signal)
{
    const qint64 lastByte = signal.byte_order_Big_Endian
                                ? lowestBit(signal).byte
                                : (qint64(signal.start_bit) + signal.signal_size - 1) / bitsOfByte;
    return lastByte < bytesOfFrame;
}

// Such as "BO_ 2147483848 Cells: 8 Pack". A longer one comes in frames of another kind, and what belongs to
// none is listed under a message that is never sent.
bool isHeard(const QString &message)
{
    const std::optional<qint32> length = platform::parseInt(firstWord(message.section(u':', 1)));
    return length.value_or(0) <= bytesOfFrame && !message.contains(u"VECTOR__INDEPENDENT_SIG_MSG");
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
    DbcSignals found;
    SignalRows rows;
    QHash<QString, size_t> places;
    QSet<QString> floatingPoint;
    std::vector<bool> isMultiplexed;
    std::optional<qint64> message;
    bool isMessageHeard = false, isBehindNodes = false;
    for (const QString &each : lines) {
        const QString line = trim(QString(each).replace(u'\t', u' '));
        const QString key = QString(line).remove(u' ').toUpper();
        const bool isSignal =
            line.startsWith(u"SG_", Qt::CaseInsensitive) && line.size() > 3 && line[3].isSpace();
        if (key.startsWith(u"BU_:"))
            isBehindNodes = true;
        else if (!isBehindNodes)
            found.lacksNodes |= isSignal;
        else if (key.startsWith(u"BO_")) {
            message = identifier(firstWord(QStringView(line).sliced(3)));
            isMessageHeard = isHeard(line);
        } else if (isSignal) {
            const std::optional<TSignal> signal = message ? ParseSignal(line) : std::nullopt;
            if (!signal) {
                found.unclear << firstWord(QStringView(line).sliced(3)).section(u':', 0, 0);
                continue;
            }
            if (!isMessageHeard || !isHeard(*signal)) {
                found.unheard << signal->signal_name;
                continue;
            }
            rows.push_back(rowOf(*signal, *message));
            isMultiplexed.push_back(signal->isMultiplexed);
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
            if (const auto place = floatingPointKey(line))
                floatingPoint.insert(*place);
        }
    }

    for (size_t n = 0; n < rows.size(); ++n) {
        SignalRow &row = rows[n];
        if (floatingPoint.contains(keyOf(row[ID], row[Signal]))) {
            found.floatingPoint << row[Signal];
            continue;
        }
        if (isMultiplexed[n])
            found.multiplexed << row[Signal];
        found.rows.push_back(std::move(row));
    }
    return found;
}

} // namespace canedit
