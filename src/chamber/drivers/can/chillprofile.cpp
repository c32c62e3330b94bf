/*
 * Translates between the raw bytes of the coolers' CAN frames and temperatures, with the formulas
 * of a profile file. A signal is looked up by a part of its name, and its entry supplies the
 * formula and the byte order, while the place of its word in the frame is fixed here. Status
 * frames go through decode and set points through control; either fails when a signal it needs is
 * missing from the profile.
 */
#include "chamber/drivers/can/chillprofile.h"

#include "platform/files/files.h"
#include "platform/texts/numbers.h"

namespace chamber {
namespace {

// Indexed by Signal, so the order must follow the enum; the assertion below only catches a wrong
// count.
constexpr const char *names[] = {"Thermistor_0", "Thermistor_1", "fault", "setpoint", "enable"};
static_assert(std::size(names) == ChillProfile::SignalCount);

tl::unexpected<QString> isMissing(ChillProfile::Signal signal)
{
    return failure(QString("Signal name containing \"%1\" not found.").arg(names[signal]));
}

// The first entry in file order wins, whatever its case: "fault" finds "Chill_Fault". The pointer
// leads into the vector and lasts only as long as its elements stay put.
const formats::TCANDataReq *findNamed(const std::vector<formats::TCANDataReq> &requests, const QString &name)
{
    const auto found = std::ranges::find_if(requests, [&](const formats::TCANDataReq &request) {
        return request.Name.contains(name, Qt::CaseInsensitive);
    });
    return found == requests.end() ? nullptr : &*found;
}

// Each value takes two bytes, in the order that its signal says.
quint16 wordAt(const CanBytes &data, size_t at, bool isLittleEndian)
{
    return isLittleEndian ? quint16(data[at] | data[at + 1] << 8) : quint16(data[at] << 8 | data[at + 1]);
}

// The counterpart of wordAt: 6500 is 0x1964 and becomes 0x64, 0x19 in little-endian order.
void putWord(CanBytes &data, size_t at, quint16 value, bool isLittleEndian)
{
    data[at + (isLittleEndian ? 0 : 1)] = quint8(value);
    data[at + (isLittleEndian ? 1 : 0)] = quint8(value >> 8);
}

// Fails rather than wraps when the word has no room: with the standard formula 650 degrees would
// give 69000, above 65535.
Result<quint16> toWord(double value)
{
    const auto word = platform::roundTo<quint16>(value);
    return word ? Result<quint16>(*word) : failure("The CAN profile gives no value for this temperature.");
}

} // namespace

Result<ChillProfile> ChillProfile::load(const QString &path)
{
    // Only an unreadable file is an error here. Signals that the content lacks show up later,
    // through missingSignals.
    return platform::readFile(path).map([](const QByteArray &content) {
        ChillProfile profile;
        profile.m_profile = formats::parseCanProfile(content);
        return profile;
    });
}

QByteArray ChillProfile::standard()
{
    // Cooler n uses the base ID plus n - 1, and 418 + 256 is 674, so the two ranges just meet.
    constexpr int statusId = 418, controlId = 674; // room for 256 coolers each
    const auto signal = [](int number, int id, const char *name, int byte, const char *formula,
                           const char *unit) {
        return QString("[Data%1]\r\nID=%2\r\nName=%3\r\nByteNum=%4\r\nBits=16\r\nBit0=0\r\nLittleEndian=1\r\n"
                       "Sign=Unsigned\r\nCalculate=%5\r\nUnit=%6\r\nComment=\r\nWriteData=\r\n")
            .arg(number, 2, 10, QLatin1Char('0'))
            .arg(id)
            .arg(name)
            .arg(byte)
            .arg(formula, unit);
    };
    const QString common =
        "[Common]\r\nVersion=1\r\nProfileName=CANTemp.CAN\r\nComment=Coolers\r\nDataReqs=5\r\n";
    return (common + signal(0, statusId, "Thermistor_0", 0, "X / 100 - 40", "C")
            + signal(1, statusId, "Thermistor_1", 2, "X / 100 - 40", "C")
            + signal(2, statusId, "Chill_Fault", 4, "X", "")
            + signal(3, controlId, "Chill_Setpoint", 0, "(X + 40) * 100", "C")
            + signal(4, controlId, "Chill_Enable", 2, "X", ""))
        .toLatin1();
}

const formats::TCANDataReq *ChillProfile::find(Signal signal) const
{
    return findNamed(m_profile.DataReq, names[signal]);
}

QStringList ChillProfile::missingSignals() const
{
    QStringList lines;
    for (int signal = 0; signal < SignalCount; ++signal) {
        if (!find(Signal(signal)))
            lines << isMissing(Signal(signal)).value();
    }
    return lines;
}

quint32 ChillProfile::statusId() const
{
    // Looser than find(Thermistor0): an entry with either temperature will do, as both are in the
    // same frame.
    const auto *signal = findNamed(m_profile.DataReq, "therm");
    return signal ? signal->ID : 0;
}

quint32 ChillProfile::controlId() const
{
    const auto *signal = find(SetPoint);
    return signal ? signal->ID : 0;
}

Result<double> ChillProfile::valueOf(Signal signal, const CanBytes &data)
{
    formats::TCANDataReq *request = toUse(signal);
    if (!request)
        return isMissing(signal);
    // The place comes from the enum and not from ByteNum: Fault is 2, so its word starts at byte
    // 4. Only the three status signals may be asked for, as Enable would point past the eight
    // bytes.
    return request->Calculate.valueAt(wordAt(data, 2 * size_t(signal), request->LittleEndian));
}

Result<ChillProfile::Status> ChillProfile::decode(const CanBytes &data)
{
    const auto first = valueOf(Thermistor0, data), second = valueOf(Thermistor1, data),
               fault = valueOf(Fault, data);
    for (const auto &value : {first, second, fault}) {
        if (!value)
            return failure(value.error());
    }
    return Status{*first, *second, *fault};
}

Result<CanBytes> ChillProfile::control(std::optional<float> celsius, bool enable)
{
    constexpr quint16 enabled = 128;
    formats::TCANDataReq *setPoint = toUse(SetPoint);
    if (!setPoint)
        return isMissing(SetPoint);
    CanBytes data{};
    // Without a temperature the word stays 0.
    if (celsius) {
        const auto word = setPoint->Calculate.valueAt(*celsius).and_then(toWord);
        if (!word)
            return failure(word.error());
        putWord(data, 0, *word, setPoint->LittleEndian);
    }
    if (enable)
        putWord(data, 2, enabled, setPoint->LittleEndian);
    return data;
}

Result<quint16> ChillProfile::asStatus(float celsius)
{
    formats::TCANDataReq *thermistor = toUse(Thermistor0);
    if (!thermistor)
        return isMissing(Thermistor0);
    // Rounded as a signed number so that negative results survive: with the standard formula 0
    // gives -40, which is returned as 65496. What doesn't fit becomes 0.
    return thermistor->Calculate.valueAt(celsius).map(
        [](double value) { return quint16(platform::roundTo<qint16>(value).value_or(0)); });
}

} // namespace chamber
