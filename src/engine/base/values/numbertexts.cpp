/*
 * Converts numbers, times and fields to and from text, and shortens a text file to its last lines.
 * The conversions keep no state and answer bad input with a fallback, an empty text or a plainer
 * format. Only TrimTextFileTail touches the disk, and it passes on the error of the step that
 * failed.
 */
#include "engine/base/values/numbertexts.h"

#include "engine/api/base.h"
#include "engine/base/events/guard.h"
#include "formats/rangelist.h"
#include "platform/files/file.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"
#include "platform/time/datetime.h"

#include <QDateTime>

namespace engine::base {
namespace {

constexpr int rangePlace = 300;
constexpr quint32 inRange = 0xFFFF; // the front end's 16-bit true
constexpr QStringView isoFormat = u"yyyy-MM-dd'T'HH:mm:ss";
// In bytes: with fewer than this behind the first line break, the file stays as it is.
constexpr qsizetype shortestTail = 6;

// Negative for any other character.
int hexDigit(QChar character)
{
    return int(QStringView(u"0123456789ABCDEF").indexOf(character, 0, Qt::CaseInsensitive));
}

} // namespace

extern "C" quint32 IsInRange(const char *range, const qint32 *value)
{
    return guarded(rangePlace, 0u,
                   [&] { return formats::rangeHolds(range, required(value)) ? inRange : 0u; });
}

qint32 HexStrToIntDef(QStringView text, qint32 fallback)
{
    // Keeps the low 32 bits, so "FFFFFFFF" gives -1. The fallback survives the way through 64 bits
    // unchanged.
    return qint32(HexStrToInt64Def(text, fallback));
}

qint64 HexStrToInt64Def(QStringView text, qint64 fallback)
{
    quint64 value = 0;
    for (const QChar character : text.startsWith(u"0x", Qt::CaseInsensitive) ? text.sliced(2) : text) {
        const int digit = hexDigit(character);
        if (digit < 0)
            return fallback;
        // Unsigned, so that digits beyond the sixteenth wrap instead of overflowing a signed
        // value.
        value = value * 16 + quint64(digit);
    }
    return qint64(value);
}

QString FormatSignificant(qint32 digits, double value)
{
    if (digits < 1 || !std::isfinite(value))
        return platform::formatGeneral(value);
    if (value == 0)
        return platform::formatFixed(0, digits - 1);
    const double size = std::abs(value);
    // The cast cuts toward 0, hence the extra 1 from size 1 up. With 4 digits, 123.456 gets 4 - 2
    // - 1 = 1 decimal and reads 123.5, while 0.0123 gets 4 + 1 = 5 and reads 0.01230. Zero was
    // handled above because it has no logarithm.
    const int decimals = digits - int(std::log10(size)) - (size >= 1 ? 1 : 0);
    return platform::formatFixed(value, std::max(decimals, 0));
}

QString IntToBinStr(quint32 value, int bits)
{
    // In 8 bits, 5 is padded to 00000101 and 300 loses its top bit: 00101100.
    return QString::number(value, 2).rightJustified(bits, u'0').right(bits);
}

QString DateTimeToIsoText(platform::DateTime value)
{
    return platform::formatDateTime(isoFormat, value);
}

QString UnixTimeToText(qint64 seconds)
{
    constexpr double secondsPerDay = 86'400;
    return DateTimeToIsoText(platform::encodeDateTime(QDate(1970, 1, 1)) + double(seconds) / secondsPerDay);
}

QString ExtractField(const QString &text, int number, QChar separator)
{
    // QString::section would count a negative number from the end of the text.
    return number < 0 ? QString() : text.section(separator, number, number);
}

Result<void> TrimTextFileTail(const QString &path, qint64 bytes)
{
    const auto file = platform::File::open(path, platform::File::Mode::Read);
    const auto size = file.and_then([](const platform::File &opened) { return opened.size(); });
    if (!size)
        return failure(size.error());
    if (*size <= bytes)
        return {};
    return file->readAt(*size - bytes, bytes).and_then([&](const QByteArray &tail) -> Result<void> {
        // The read may begin in the middle of a line, so everything up to the first line break
        // goes. Without a break lineStart is 0 and the file is left alone.
        const qsizetype lineStart = tail.indexOf('\n') + 1;
        if (lineStart == 0 || tail.size() - lineStart < shortestTail)
            return {};
        return platform::replaceFileUnsynced(path, QByteArrayView(tail).sliced(lineStart));
    });
}

} // namespace engine::base
