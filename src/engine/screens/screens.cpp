/*
 * Fills records supplied by the caller with ready-made texts and colours for the detailed and the
 * intermediate screen of a channel. canShow() guards the shared arrays, and the helpers behind it
 * index them without further checks. For the detailed screen, each helper returns pairs of a place
 * and a text, which GetDetailedScreenStrings stores in the record. The intermediate screen is
 * filled by position instead, so its headings and its values have to keep the same order.
 */
#include "engine/api/screens.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/readings/measurements.h"
#include "engine/screens/screentexts.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "records/readings.h"
#include "records/screens.h"
#include "records/system.h"

using records::ChannelMeasurements;
using records::DetailedScreenRecord;
using records::DetailedText;
using records::IntermediateScreenRecord;
using records::VBchInfoType;

namespace engine::screens {
namespace {

using DetailedTexts = std::vector<std::pair<DetailedText, QString>>;

// Passed in place of a channel to get the column headings.
constexpr int headingsChannel = -1;
constexpr int widestRange = 4;
constexpr int pulseChargeMode = 19, pulseDischargeMode = 20;
constexpr int digitalInputWord = 43;                 // of aux_data
constexpr quint8 rangeMarkBit = 1, slowRelayBit = 2; // of GOTO_byte2

// The screens ask several times a second, so a channel that can't be shown stays blank and raises no event.
bool canShow(int channel)
{
    // The order matters: the shared memory has to be bound before it is read, and the channel has
    // to be valid before its board number is looked up. The board number is tested as well, since
    // boardOf() indexes with it.
    return base::isBound() && base::shared().status.has(channel) && base::arrays().auxAssignments.has(channel)
           && base::shared().boards.has(base::shared().extParams[channel].BrdNr);
}

bool isPulsing(const ChannelMeasurements &values)
{
    // In these two modes the screens show the word "Pulse" in place of a current.
    return values.Mode == pulseChargeMode || values.Mode == pulseDischargeMode;
}

const records::TVBBrdTypeStruct &boardOf(int channel)
{
    // Only for a channel that canShow() has accepted.
    return base::shared().boards[base::shared().extParams[channel].BrdNr];
}

DetailedTexts specialDeviceTexts(int channel, const VBchInfoType &status)
{
    // Pairs the text with its label, which only the digital input replaces.
    const auto device = [](const QString &text, const QString &label = "Special device") -> DetailedTexts {
        return {{DetailedText::DeviceLabel, label}, {DetailedText::Device, text}};
    };
    const int systemType = base::settings().SystemType;
    const bool hasDevices = systemType == 0 || (systemType >= 4 && systemType <= 7);
    const QString codes = platform::fieldText(boardOf(channel).SpecialDevice);
    const int position = base::shared().extParams[channel].BrdPos;
    // The board's text holds one code for each position on the board: with "013" and position 2
    // the code is 3, a passive smart battery. Other system types, and positions outside the text,
    // count as 0, which means no device.
    const char16_t code =
        hasDevices && position >= 0 && position < codes.size() ? codes[position].unicode() : u'0';
    switch (code) {
    case u'0':
        return device("No special device");
    case u'1':
        return device("SMB ");
    case u'2':
        // Shows the high byte of the word in two digits, so 0x5A12 becomes 0x5A and 0x0512 becomes
        // 0x05.
        return device(QString::asprintf("0x%02X", status.aux_data.AsWords[digitalInputWord] >> 8),
                      "Digital input");
    case u'3':
        return device("Passive smart battery ");
    case u'4':
        return device("High speed switching brick");
    }
    return device("Unknown special device\"");
}

DetailedTexts rangeAndLoopTexts(int channel, const VBchInfoType &status)
{
    using enum DetailedText;
    const QStringList rangeTypes = {"", "Dual Range", "Triple Range", "Quad Range", "Hyper Switch"};
    // The cast shows the count as unsigned 16 bits, so one held as -1 would read 65535.
    const auto loop = [&](int index) { return QString::number(quint16(status.loopcount[index])); };
    // value() gives an empty text for a number outside the list, so an unknown range shows blank
    // instead of failing. Range 2 with the mark bit set reads "Triple Range *".
    return {{RangeType, rangeTypes.value(boardOf(channel).SpecialRange)
                            + (status.GOTO_byte2 & rangeMarkBit ? " *" : "")},
            {SlowRelay, status.GOTO_byte2 & slowRelayBit ? "Slow Relay" : ""},
            {Loop1, loop(0)},
            {Loop2, loop(1)},
            {Loop3, loop(2)},
            {Loop4, loop(3)}};
}

// Writes values with their units, as the operator has chosen.
struct Units {
    // Refers to the caller's record and doesn't copy it, so a Units must not outlive the call that
    // made it.
    const DetailedScreenRecord &choice;

    QString text(bool milli, float value, int digits, const char *unit) const
    {
        return FormatReading({milli, choice.Scientific != 0, true}, value, digits) + unit;
    }
    QString volts(float value, int digits = 5) const { return text(choice.MilliVolts, value, digits, "V"); }
    QString amperes(float value, int digits = 5) const { return text(choice.MilliAmps, value, digits, "A"); }
    QString watts(float value) const { return text(choice.MilliWatts, value, 5, "W"); }
    QString ohms(float value) const { return text(false, value, 5, "Ohm"); }
    // Adds the h to the text in amperes, so the choice of milliamperes holds for capacities too.
    // Energies follow the choice for watts in the same way.
    QString ampHours(float value) const { return amperes(value) + u'h'; }
    QString wattHours(float value) const { return watts(value) + u'h'; }
};

DetailedTexts limitTexts(int channel, const VBchInfoType &status, float tickSeconds, Units as)
{
    using enum DetailedText;
    // The full scale depends on the channel and its status as well as on the range. The maximum
    // current is that of the widest range, the current range that of the one now in MRBstate.
    const auto fullScale = [&](int range) { return link::StatusValueScale(channel, range, status); };
    return {{MaxVoltage, as.volts(base::shared().chParms[channel].maxV, 4)},
            {MinVoltage, as.volts(base::shared().chParms[channel].minV, 4)},
            {MaxCurrent, as.amperes(fullScale(widestRange), 4)},
            {CurrentRange, as.amperes(fullScale(records::currentRangeOf(status.MRBstate)), 4)},
            {BoardSpeed, FormatReading({.milli = true, .suffix = true}, tickSeconds, 3) + u's'}};
}

DetailedTexts readingTexts(int channel, const VBchInfoType &status, const ChannelMeasurements &values,
                           Units as)
{
    using enum DetailedText;
    // The measurements hold times as single numbers, which in a test's second year step by four seconds.
    const double tick = link::exactTickSeconds(channel);
    // The times are counted in ticks and multiplied here as doubles. Power and resistance are
    // worked out from the two readings: 3.7 V at 2 A give 7.4 W and 1.85 Ohm. A current of zero or
    // below shows "-" for the resistance, which also avoids dividing by zero. Steps count from 0
    // and are shown from 1.
    return {{Voltage, as.volts(values.Voltage)},
            {Current, isPulsing(values) ? "Pulse" : as.amperes(values.Current)},
            {Power, as.watts(values.Voltage * values.Current)},
            {Resistance, values.Current > 0 ? as.ohms(values.Voltage / values.Current) : "-"},
            {TestTime, durationText(double(status.test_time) * tick)},
            {StepTime, durationText(double(status.step_time) * tick)},
            {Step, QString::number(values.Step + 1)},
            {Cycle, QString::number(values.Cycle)},
            {Capacity, as.ampHours(values.Capacity)},
            {HalfCycleCapacity, as.ampHours(values.HalfCycleCapacity)},
            {LastHalfCycleCapacity, as.ampHours(values.LastHalfCycleCapacity)},
            {Energy, as.wattHours(values.Energy)},
            {HalfCycleEnergy, as.wattHours(values.HalfCycleEnergy)},
            {LastHalfCycleEnergy, as.wattHours(values.LastHalfCycleEnergy)}};
}

// What was entered at the start.
DetailedTexts cellTexts(const records::VBPositionData &position)
{
    return {{DetailedText::CRate, FormatReading({.suffix = true}, position.CrateVal, 3)},
            {DetailedText::Mass, FormatReading({.suffix = true}, position.Mass, 3)}};
}

// Its last reading may be of hours ago. The auxiliary boards count behind those of the channels.
bool isOnLostBoard(int auxInput)
{
    // Takes an input counted from 0. With 4 channel boards, the first auxiliary board is number 4,
    // and each further auxInputsPerBoard inputs move on by one board.
    return BoardStatusFailed(base::shared().boards.count() + auxInput / records::auxInputsPerBoard) != 0;
}

// True stands for A, V and Wh, false for their thousandths. The choice for the current also
// decides between Ah and mAh.
struct BaseUnits {
    bool current, voltage, energy;
};

void fillHeadings(IntermediateScreenRecord &screen, BaseUnits base)
{
    // In the order of the record's columns, which fillRow() has to follow. The loop runs over the
    // record's size, so a record with more columns needs more headings here.
    const char *headings[] = {"Cycle",
                              "Step",
                              "Status",
                              "State",
                              base.current ? "Current [A]" : "Current [mA]",
                              base.voltage ? "Voltage [V]" : "Voltage [mV]",
                              base.current ? "Capacity [Ah]" : "Capacity [mAh]",
                              base.energy ? "Energy [Wh]" : "Energy [mWh]",
                              "Procedure",
                              "Data File"};
    for (size_t i = 0; i < screen.Texts.size(); ++i)
        platform::setField(screen.Texts[i], QString(headings[i]));
}

void fillRow(IntermediateScreenRecord &screen, int channel, BaseUnits base)
{
    const VBchInfoType &status = base::shared().status[channel];
    const ChannelMeasurements values = link::measureChannel(channel, status);
    const StateField look = StateTextAndColours(channel, status.RF1);
    // Below Active the cycle and step stay blank, while the readings are still shown.
    const bool hasTest = base::shared().positions[channel].Stat >= records::ChannelState::Active;
    // Scales by hand, as the unit stands in the heading: 3.7 V is formatted as 3.7 or as 3700.
    const auto fixed = [](double value, bool inBaseUnit) {
        return platform::formatFixed(inBaseUnit ? value : value * 1000, 4);
    };
    screen.ForeColor = look.textColor;
    screen.BackColor = look.backColor;
    // Eight texts for the first eight columns. The last two, Procedure and Data File, are not
    // written here and keep what the caller's record held.
    const QString texts[] = {hasTest ? QString::number(values.Cycle) : "",
                             hasTest ? QString::number(values.Step + 1) : "",
                             stepModeText(status.RF1),
                             look.name,
                             isPulsing(values) ? "Pulse"
                                               : FormatReading({.milli = !base.current}, values.Current, 4),
                             fixed(values.Voltage, base.voltage),
                             fixed(values.Capacity, base.current),
                             fixed(values.Energy, base.energy)};
    for (size_t i = 0; i < std::size(texts); ++i)
        StoreFixedText(screen.Texts[i], texts[i]);
}

} // namespace

extern "C" void GetDetailedScreenStrings(DetailedScreenRecord *screen)
{
    if (!screen)
        return;
    // Cleared before the channel is tested, so one that can't be shown leaves no texts of an
    // earlier call behind. The colours are not reset and keep their former values.
    screen->AuxCount = 0;
    screen->Texts = {};
    const int channel = screen->Channel;
    if (!canShow(channel))
        return;

    const VBchInfoType &status = base::shared().status[channel];
    const ChannelMeasurements values = link::measureChannel(channel, status);
    const StateField look = StateTextAndColours(channel, status.RF1);
    screen->AuxCount = qint16(link::ChannelAuxCount(channel));
    screen->BackColor = look.backColor;
    screen->ForeColor = look.textColor;

    // Each text carries its own place, and no place occurs in two groups, so the order of the
    // groups doesn't matter. A place that no group names stays blank. Units is made from the
    // record itself, which holds the operator's choice of milli units and scientific notation.
    for (const DetailedTexts &group :
         {DetailedTexts{{DetailedText::State, look.name}},
          limitTexts(channel, status, values.TickSeconds, {*screen}), specialDeviceTexts(channel, status),
          readingTexts(channel, status, values, {*screen}), rangeAndLoopTexts(channel, status),
          cellTexts(base::shared().positions[channel])}) {
        for (const auto &[place, text] : group)
            StoreFixedText(screen->Texts[size_t(place)], text);
    }
}

extern "C" void GetDetailedScreenAuxString(records::AuxScreenRecord *screen)
{
    if (!screen)
        return;
    // Position 0 with an empty text is what the caller gets for a channel or index that can't be
    // shown.
    screen->AbsAuxPos = 0;
    screen->Text = {};
    const int channel = screen->Channel;
    const int index = screen->AuxIndex;
    // As size_t a negative index becomes a huge number, so the one comparison refuses it along
    // with those past the end.
    if (!canShow(channel) || size_t(index) >= base::arrays().auxAssignments[channel].AbsAuxPos.size())
        return;

    screen->AbsAuxPos = base::arrays().auxAssignments[channel].AbsAuxPos[index];
    // AbsAuxPos counts from 1 and isOnLostBoard() from 0. The position is already stored, so the
    // caller still learns which input the "-" belongs to.
    if (isOnLostBoard(screen->AbsAuxPos - 1))
        return StoreFixedText(screen->Text, u"-");
    const QString unit = link::AuxInputName(channel, index);
    // Only volts follow the choice of millivolts. The unit is compared with its blanks still on
    // and trimmed only when it is appended, so trimming it earlier would make this test fail.
    const ReadingFormat format{unit == u" V " && screen->MilliVolts, screen->Scientific != 0, true};
    const float value = GetAuxValueRel(channel, index);
    StoreFixedText(screen->Text, QString(FormatReading(format, value, 4) + platform::trim(unit)));
}

extern "C" void GetIntermediateScreenStrings(qint16 channel, IntermediateScreenRecord *screen,
                                             qint16 inAmperes, qint16 inVolts, qint16 inWattHours)
{
    if (!screen)
        return;
    const BaseUnits base{inAmperes != 0, inVolts != 0, inWattHours != 0};
    // Tested before canShow(), because the headings need no channel and no shared memory. A
    // channel that can't be shown gets blank texts and keeps the colours that were in the record.
    if (channel == headingsChannel)
        fillHeadings(*screen, base);
    else if (canShow(channel))
        fillRow(*screen, channel, base);
    else
        screen->Texts = {};
}

} // namespace engine::screens
