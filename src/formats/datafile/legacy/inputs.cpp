/*
 * Turns the stored words of the current data point into temperatures, scaled values and texts when
 * a caller asks for them. Nothing here reads the file: the raw words, the smart-battery bytes and
 * the CAN payloads were put into the reader's members when the record was read, so a result holds
 * until the next record is loaded. An auxiliary value goes through a chain of cases in
 * GetAuxValue, where the first match decides and the order matters. The helpers before it deal
 * with resistances, tares and places on a board.
 */
#include "formats/datafile/legacy/legacyreader.h"

#include "formats/sensortables.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/devices/auxiliary.h"
#include "records/initialdata.h"

// Auxiliary inputs, smart-battery fields and CAN signals of the current data point.
namespace formats {

using namespace records;

namespace {

#pragma pack(push, 1)
// What the Descriptor of a thermistor input holds.
struct SensorDefinition {
    enum : quint8 { FirstThermistor = 1, LastThermistor = 3, R950Input = 4, FourTermSensor = 5 };
    enum : quint8 { BetaEquation, SteinhartHart };

    quint8 kind, model;
    float P; // in parallel with the thermistor; 0 for none
    float Beta, T0, R0;
    float A, B, C, D;
};
#pragma pack(pop)
// Packed, the two bytes and eight floats take 34 bytes, as std::bit_cast in GetAuxValue needs.
// Default alignment would put two bytes of padding before P.
static_assert(sizeof(SensorDefinition) == sizeof(AiParam::Descriptor));

constexpr int taredInitialData = 10;

bool readsSignedHundredths(CalParam cal)
{
    // The slope is compared within a tolerance because 0.01 has no exact binary form.
    return cal.offset == 0 && cal.slope >= 0.009999 && cal.slope <= 0.010001;
}

std::optional<float> thermistorTemperature(const SensorDefinition &sensor, double R)
{
    if (sensor.kind == SensorDefinition::FourTermSensor)
        return float(SHThermistorTemp(R, sensor.A, sensor.B, sensor.C, sensor.D));
    if (sensor.kind < SensorDefinition::FirstThermistor || sensor.kind > SensorDefinition::LastThermistor
        || sensor.model > SensorDefinition::SteinhartHart)
        return std::nullopt;
    // Either value would lead to a division by zero below: R itself, or the difference of two
    // equal reciprocals.
    if (R == 0 || R == sensor.P)
        return 0;
    // Takes the parallel resistor out of the measured value. With R = 5000 and P = 10000 this is 1
    // / (0.0002 - 0.0001) = 10000.
    const double Rt = sensor.P == 0 ? R : 1 / (1 / R - 1 / double(sensor.P));
    if (sensor.model == SensorDefinition::BetaEquation)
        return float(BetaThermistorTemp(Rt, sensor.Beta, sensor.T0, sensor.R0));
    return float(SHThermistorTemp(Rt, sensor.A, sensor.B, sensor.C, 0));
}

quint16 tareOf(const TInitialDataUnion &initial, int input)
{
    // Ptare has a meaning only in this variant of the union. Inputs beyond its end get 0, which
    // readingAtStart takes as no tare.
    const TInitial10Data data = initial.Initial10Data;
    return data.InitDataType == taredInitialData && size_t(input) < sizeof data.Ptare / sizeof(quint16)
               ? +data.Ptare[input]
               : 0;
}

// A tare is what the input has read at the start, and its offset, in counts.
std::optional<quint16> readingAtStart(quint16 tare, CalParam cal)
{
    if (tare == 0 || cal.slope == 0)
        return std::nullopt;
    // With tare 1500, offset 5 and slope 0.01 the offset is 500 counts and the start 1000. A raw
    // word of 1200 then gives 200 * 0.01 = 2.
    const std::optional<qint32> offset = platform::roundTo<qint32>(double(cal.offset) / cal.slope);
    return offset ? std::optional(quint16(tare - *offset)) : std::nullopt;
}

// The boards of a high-power tester have a table of their inputs' sensors. Without a number it is the place
// in the channel's own list.
int placeOnBoard(int number, int input)
{
    return number == 0 ? input + 1 : (number - 1) % auxInputsPerBoard + 1;
}

} // namespace

QString TTvkTest32Data::GetAuxUnits(int input) const
{
    return platform::fieldText(AiData[size_t(input)].RGE.engUnit);
}

std::optional<float> TTvkTest32Data::GetAuxValue(int input)
{
    const AiParam &ai = AiData[size_t(input)];
    const quint16 raw = AllTimeData.RawAuxData[size_t(input)].AsWord;
    const auto scaled = [&](quint16 word) { return word * double(ai.Cal.slope) + ai.Cal.offset; };

    // The word 0xFF9C is -100 as a signed number and gives -1.00. Words from 0 up go on to the
    // cases below.
    if (readsSignedHundredths(ai.Cal) && qint16(raw) < 0)
        return float(qint16(raw) * 0.01);
    if (ai.Chan.TCType != 0)
        return ThermoVoltToTemp(float(scaled(raw)), quint8(ai.Chan.TCType));
    if (ai.Chan.Options[0] != 1) {
        const auto start = readingAtStart(tareOf(HeaderData.InitialData, input), ai.Cal);
        // With a tare the offset cancels out, so the difference in counts needs the slope alone.
        return float(start ? (raw - *start) * double(ai.Cal.slope) : scaled(raw));
    }
    const auto sensor = std::bit_cast<SensorDefinition>(ai.Descriptor);
    if (sensor.kind == SensorDefinition::R950Input)
        return r950AuxValue(placeOnBoard(m_auxNumbers[size_t(input)], input), raw);
    // Here the scaled value is a resistance. A kind or model that isn't known yields no value.
    return thermistorTemperature(sensor, scaled(raw));
}

QString TTvkTest32Data::GetSMBRegName(int field) const
{
    return smbRegName(m_smb.fields[size_t(field)]);
}

void TTvkTest32Data::GetSMBRegValue(int field, SmbValue &value) const
{
    decodeSmbValue(m_smb.fields[size_t(field)], platform::bytesOf(m_smb.raw), value);
}

QString TTvkTest32Data::GetCANFieldName(int field) const
{
    return m_can.profile.DataReq[size_t(field)].Name;
}

float TTvkTest32Data::GetCANFieldValue(int field)
{
    TCANDataReq &request = m_can.profile.DataReq[size_t(field)];
    const CanData *data = m_can.payloadOf(request.ID);
    // A signal whose message has no payload reads as 0, just like one that can't be decoded.
    return data ? canValue(request, *data).value_or(0) : 0;
}

CanData *TTvkTest32Data::Can::payloadOf(quint32 ID)
{
    // For an ID that isn't listed, the index is the length of IDlist. That lies behind the
    // payloads, which takeCanFrames keeps as long as the list, so the result is null.
    const auto index = size_t(std::ranges::find(profile.IDlist, ID) - profile.IDlist.begin());
    return index < payloads.size() ? &payloads[index] : nullptr;
}

} // namespace formats
