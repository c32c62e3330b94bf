/*
 * Finds where the levels in a waveform file begin, and builds the header that goes before them. A
 * header is put together from its end: first the lines of the summary, then the length, which
 * counts them, and last the checksum, which covers these and the body. Finding the levels goes by
 * the lines alone and uses neither the length nor the checksum.
 */
#include "formats/waveform/header.h"

#include "formats/waveform/levelline.h"
#include "platform/texts/numbers.h"

#include <QStringList>

namespace formats {
namespace {

constexpr std::string_view anyVersion = "Trevik waveform file version";
constexpr std::string_view thisVersion = "Trevik waveform file version 1.1";
constexpr char columnLine[] =
    "Type\tMode\tValue\tLimit\tValue\tDuration\tEnd\tOper\tValue\tReport\tValue\tRange\t\r\n";
constexpr int timeDecimals = 7;

// Table n holds the CRC of a byte with n zeros behind it, so that eight bytes are taken at a time.
constexpr auto crcTables = [] {
    constexpr quint16 polynomial = 0x1021;
    std::array<std::array<quint16, 256>, 8> tables{};
    for (int byte = 0; byte < 256; ++byte) {
        // The value runs on from table to table without a reset: eight more shifts put one more
        // zero byte behind the same byte.
        auto crc = quint16(byte << 8);
        for (auto &table : tables) {
            for (int bit = 0; bit < 8; ++bit)
                crc = quint16(crc << 1 ^ (crc & 0x8000 ? polynomial : 0));
            table[byte] = crc;
        }
    }
    return tables;
}();

QByteArray summaryLines(const TWaveformSummary &summary)
{
    using platform::formatFixed, platform::formatGeneral;
    const auto flag = [](bool value) { return value ? "True" : "False"; };
    QStringList lines{formatGeneral(summary.MaxVolt), formatGeneral(summary.MinVolt)};
    for (int range = 0; range < summary.ranges; ++range) {
        lines << formatGeneral(summary.MaxCurr[range]) << formatGeneral(summary.MaxPower[range])
              << flag(summary.RangeUsed[range]);
    }
    lines << formatFixed(summary.MinLevelTime, timeDecimals)
          << formatFixed(summary.MinReportTime, timeDecimals) << QString::number(summary.LevelCount)
          << flag(summary.NoDischargeVolt) << formatGeneral(summary.LevelRate)
          << formatGeneral(summary.RecordRate) << columnLine;
    // No separator follows the last item, so columnLine brings its own line end and the body can
    // follow directly.
    return lines.join("\r\n").toLatin1();
}

QByteArray fourDigitLine(qsizetype value, int base)
{
    // waveformHeader counts on six bytes, line end included: 40 becomes "0040". Padding never
    // cuts, so a value must fit into four digits.
    return QByteArray::number(value, base).toUpper().rightJustified(4, '0') + "\r\n";
}

} // namespace

qsizetype waveformHeaderLength(QByteArrayView file)
{
    std::string_view rest(file.data(), std::min<qsizetype>(file.size(), waveformHeaderLead));
    const auto place = [&] { return qsizetype(rest.data() - file.data()); };
    skipByteOrderMark(rest);
    const qsizetype first = place();
    const bool hasHeader = rest.starts_with(anyVersion);
    while (!rest.empty()) {
        const qsizetype start = place();
        const LevelLine line = splitLevelLine(takeLine(rest));
        if (line.Type == "Type" && line.Mode == "Mode")
            return place();
        // The summary's lines hold no tab, so their Mode is empty. Behind a version line the
        // levels begin here; without one, the lines before this count as body too.
        if (!line.Mode.empty()) // a level
            return hasHeader ? start : first;
    }
    return first;
}

QByteArray waveformHeader(const TWaveformSummary &summary, QByteArrayView body)
{
    const QByteArray version = QByteArray(thisVersion.data(), thisVersion.size()) + "\r\n";
    const qsizetype fourDigitLineSize = fourDigitLine(0, 10).size();
    const qsizetype crcStart = version.size() + fourDigitLineSize;

    QByteArray checked = QByteArray::number(crcStart) + "\r\n" + summaryLines(summary);
    checked.prepend(fourDigitLine(crcStart + fourDigitLineSize + checked.size(), 10));
    return version + fourDigitLine(waveformCrc(body, waveformCrc(checked)), 16) + checked;
}

quint16 waveformCrc(QByteArrayView bytes, quint16 crc)
{
    const auto &t = crcTables;
    const auto *at = reinterpret_cast<const quint8 *>(bytes.data());
    const quint8 *end = at + bytes.size();
    for (; end - at >= std::ssize(t); at += t.size()) {
        // The CRC so far goes into the first two bytes. The first byte has seven behind it in the
        // block and so takes table 7; the last takes table 0.
        crc = t[7][at[0] ^ crc >> 8] ^ t[6][at[1] ^ (crc & 0xFF)] ^ t[5][at[2]] ^ t[4][at[3]] ^ t[3][at[4]]
              ^ t[2][at[5]] ^ t[1][at[6]] ^ t[0][at[7]];
    }
    for (; at != end; ++at)
        crc = quint16(crc << 8 ^ t[0][*at ^ crc >> 8]);
    return crc;
}

} // namespace formats
