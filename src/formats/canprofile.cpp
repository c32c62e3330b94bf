/*
 * Reads a CAN profile from its ini text and converts between the 8 bytes of a frame and the values
 * of its signals. parseCanProfile builds one TCANDataReq per DataNN section, each with a formula
 * that canValue later applies to the number canRawValue gathers from the frame. Reading and
 * writing share forEachBit, which alone knows the bit order, so a change there moves both
 * directions together. placeOfCanProfile works on the header of a data file instead and finds the
 * bytes of the profile copy within it.
 */
#include "formats/canprofile.h"

#include "platform/files/inifile.h"
#include "platform/texts/numbers.h"
#include "records/dataheader.h"

#include <charconv>

namespace formats {

namespace {

constexpr int lastByte = 7, lastBit = 7, widestField = 64;
// A request without a section takes the defaults; a count far beyond the sections is damage.
constexpr qsizetype mostRequestsWithoutSection = 256;

// All digits of the number, and at least three decimals.
QString factorText(float value)
{
    constexpr int leastDecimals = 3;
    std::array<char, 64> text;
    // Without a precision, to_chars gives the shortest digits that read back as the same float.
    // 0.00125 has five decimals and is kept as it is; 0.5 has one and goes to formatFixed for
    // three.
    const auto written =
        std::to_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed);
    const auto digits = QString::fromLatin1(text.data(), written.ptr - text.data());
    const bool isLonger = written.ec == std::errc() && digits.section(u'.', 1).size() > leastDecimals;
    return isLonger ? digits : platform::formatFixed(value, leastDecimals);
}

QString linearFormula(float slope, float offset)
{
    // The sign of the offset goes into the operator, so the number after it is never negative:
    // slope 0.00125 and offset -40.0625 give "0.00125 *X - 40.0625".
    return factorText(slope) + (offset < 0 ? " *X - " : " *X + ") + factorText(std::abs(offset));
}

TCANDataReq readRequest(const platform::IniFile &ini, const QString &section)
{
    TCANDataReq request;
    // Parsed with 64 bits because an identifier can use all 32 bits of quint32, which a signed int
    // can't hold. Text that is no number gives 0.
    request.ID = quint32(platform::parseInt64(ini.readString(section, u"ID")).value_or(0));
    request.MuxByte = qint16(ini.readInt(section, u"MuxByte", -1));
    request.Name = ini.readString(section, u"Name");
    request.ByteNum = quint16(ini.readInt(section, u"ByteNum", 0));
    request.Bits = quint16(ini.readInt(section, u"Bits", 0));
    request.Bit0 = quint16(ini.readInt(section, u"Bit0", 0));
    request.LittleEndian = ini.readBool(section, u"LittleEndian", true);
    // A missing key means signed, but a text other than SIGNED, in whatever case, means unsigned.
    request.Signed = ini.readString(section, u"Sign", "SIGNED").toUpper() == u"SIGNED";
    request.Comment = ini.readString(section, u"Comment");
    request.WriteData = platform::trim(ini.readString(section, u"WriteData"));
    request.Slope = float(ini.readFloat(section, u"Scale", 1));
    request.Offset = float(ini.readFloat(section, u"Offset", 0));
    const QString formula = ini.readString(section, u"Calculate");
    // A formula in the profile wins over Scale and Offset. These two make the formula only when
    // Calculate is blank, so they must be read before this.
    request.Calculate =
        Formula(platform::trim(formula).isEmpty() ? linearFormula(request.Slope, request.Offset)
                                                  : withDecimalPoints(formula));
    return request;
}

int widthOf(const TCANDataReq &request)
{
    // Bits comes from the profile and can be up to 65535. Beyond 64 the shifts on quint64 in the
    // callers would be undefined.
    return std::min<int>(request.Bits, widestField);
}

// From the signal's lowest bit up: its number, and its byte and bit in the frame.
void forEachBit(const TCANDataReq &request, auto &&visit)
{
    const int bits = widthOf(request);
    // ByteNum names the lowest byte of a little-endian signal but the highest of a big-endian one.
    // 16 big-endian bits at ByteNum 2 start in byte 3 and go on in byte 2.
    const int lowestByte = request.ByteNum + (request.LittleEndian ? 0 : int(std::nearbyint(bits / 8.0)) - 1);
    int byte = std::clamp(lowestByte, 0, lastByte);
    // Only the place within the byte counts, so a Bit0 of 9 is bit 1. The byte comes from ByteNum
    // alone.
    int bit = request.Bit0 & lastBit;
    for (int k = 0; k < bits; ++k) {
        visit(k, size_t(byte), bit);
        if (bit++ == lastBit) {
            bit = 0;
            // The clamp keeps the index inside CanData: a field that runs past the frame goes on
            // in byte 7, or in byte 0 when it is big-endian.
            byte = std::clamp(byte + (request.LittleEndian ? 1 : -1), 0, lastByte);
        }
    }
}

} // namespace

QString withDecimalPoints(QString formula)
{
    // One entry for each open parenthesis, true where a letter or digit stands right before it.
    // While any entry is true, commas stay as they are, so plain parentheses inside a call change
    // nothing. "(0,5+X)*2" has no call and becomes "(0.5+X)*2".
    std::vector<bool> isCall;
    for (qsizetype n = 0; n < formula.size(); ++n) {
        if (formula[n] == u'(')
            isCall.push_back(n > 0 && formula[n - 1].isLetterOrNumber());
        else if (formula[n] == u')' && !isCall.empty())
            isCall.pop_back();
        else if (formula[n] == u',' && std::ranges::count(isCall, true) == 0)
            formula[n] = u'.';
    }
    return formula;
}

CanProfile parseCanProfile(QByteArrayView content)
{
    const auto ini = platform::IniFile::fromBytes(content);
    CanProfile profile{ini.readString(u"Common", u"ProfileName"), ini.readString(u"Common", u"Comment")};
    // A negative count leaves the list empty, as the loop then never runs.
    const qsizetype count = std::min<qsizetype>(ini.readInt(u"Common", u"DataReqs", 0),
                                                ini.sections().size() + mostRequestsWithoutSection);
    for (qsizetype n = 0; n < count; ++n) {
        // Section numbers start at zero and have at least two digits: Data00, Data07, Data123.
        profile.DataReq.push_back(readRequest(ini, QString("Data%1").arg(n, 2, 10, QChar('0'))));
        if (const quint32 ID = profile.DataReq.back().ID; std::ranges::count(profile.IDlist, ID) == 0)
            profile.IDlist.push_back(ID);
    }
    return profile;
}

bool haveSameSignals(const std::vector<TCANDataReq> &some, const std::vector<TCANDataReq> &others)
{
    // Slope and Offset are left out because decoding uses only the text of Calculate, which holds
    // them where it was made from them. Comment and MuxByte don't change a value either. The order
    // of the signals does count.
    const auto partsOf = [](const TCANDataReq &signal) {
        return std::tie(signal.ID, signal.Name, signal.ByteNum, signal.Bits, signal.Bit0, signal.LittleEndian,
                        signal.Signed, signal.Calculate.text(), signal.WriteData);
    };
    return std::ranges::equal(some, others, {}, partsOf, partsOf);
}

double canRawValue(const TCANDataReq &request, const CanData &data)
{
    const int bits = widthOf(request);
    quint64 raw = 0;
    forEachBit(request, [&](int k, size_t byte, int bit) { raw |= quint64(data[byte] >> bit & 1) << k; });
    // Moves the sign bit up to bit 63 and shifts back arithmetically, which fills the upper bits
    // with copies of it. The 8 bits 0xFE become -2. Other widths, such as 12, are read as unsigned
    // even when Signed is set.
    if (request.Signed && (bits == 8 || bits == 16 || bits == 32 || bits == 64))
        return double(qint64(raw << (widestField - bits)) >> (widestField - bits));
    return double(raw);
}

std::optional<float> canValue(TCANDataReq &request, const CanData &data)
{
    const auto value = request.Calculate.valueAt(canRawValue(request, data));
    return value ? std::optional(float(*value)) : std::nullopt;
}

void putCanRawValue(const TCANDataReq &request, double value, CanData &data)
{
    // A signed field gives one bit to the sign, so 8 bits leave 7 for the magnitude and 127 as the
    // largest. The lowest value written is then -127, not -128.
    const int magnitudeBits = std::max(0, widthOf(request) - (request.Signed ? 1 : 0));
    // No magnitude bits would mean a shift by 64, which is undefined, hence the case of its own.
    const quint64 largest = magnitudeBits == 0 ? 0 : ~quint64(0) >> (widestField - magnitudeBits);
    const bool isNegative = request.Signed && value < 0;
    // Limits the magnitude, not the signed value: -200 in 8 signed bits becomes 127 and is negated
    // below to 0x81, which canRawValue reads as -127. A negative value for an unsigned signal
    // becomes 0, and one that roundTo can't give takes the largest.
    const quint64 magnitude = std::min(
        largest, platform::roundTo<quint64>(isNegative ? -value : std::max(value, 0.0)).value_or(largest));
    const quint64 raw = isNegative ? 0 - magnitude : magnitude;
    forEachBit(request, [&](int k, size_t byte, int bit) {
        // Clears the one bit before setting it, so other signals in the same frame keep theirs.
        data[byte] = quint8((data[byte] & ~(1 << bit)) | (raw >> k & 1) << bit);
    });
}

CanProfilePlace placeOfCanProfile(const records::HeaderType &header)
{
    constexpr qint64 largestProfile = 4 << 20;
    // The pointers in the header count bytes from 1, and a value below 1 means no profile. The
    // copy ends where the next block starts: a start of 1025 and an end of 3073 give offset 1024
    // and size 2048. An end before the start gives size 0.
    const qint64 start = header.CANPtr;
    const qint64 end = header.Special_GUI_DataPtr >= 1 ? header.Special_GUI_DataPtr : header.PosDataPtr;
    return start < 1 ? CanProfilePlace()
                     : CanProfilePlace{start - 1, std::clamp<qint64>(end - start, 0, largestProfile)};
}

} // namespace formats
