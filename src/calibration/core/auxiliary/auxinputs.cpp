/*
 * Keeps an edited copy of the auxiliary boards' parameters beside those in force, and turns board
 * answers into readings. Edits touch m_boards alone until one of the save methods passes a change
 * to store, which checks it against what tests need and then writes both files. Reading goes from
 * a board's answer through rawInputsIn to raw words, and from there, or from averages of them,
 * through auxValues to values in the inputs' units.
 */
#include "calibration/core/auxiliary/auxinputs.h"

#include "calibration/core/auxiliary/neededinputs.h"
#include "calibration/core/typedlist.h"
#include "metrology/auxiliary/inputs.h"
#include "platform/texts/text.h"
#include "records/layouts.h"

#include <cstring>

namespace calibration {
namespace {

using records::AiBoardParam, records::AiPanelParam, records::AiParam;

// CalHigh takes bytes 30 and 31 and CalLow bytes 32 and 33, so a description text that is longer
// than 30 bytes would overwrite them.
constexpr int limitsOffset = 30; // in the description

// A panel has one type of thermocouple, that of its first input.
void settleThermocouples(AiPanelParam &panel)
{
    // A thermocouple panel whose first input has type 2 gets 2 in each input. Panels of another
    // kind get 0, so a leftover type can't make two records differ.
    const quint16 type = panel.Kind == PanelKind::Thermocouple ? panel.Input[0].Chan.TCType : quint16(0);
    for (AiParam &input : panel.Input)
        input.Chan.TCType = type;
}

void settleThermocouples(AiBoardParam &board)
{
    for (AiPanelParam &panel : std::span(board.Panel).first(records::auxPanelsPerBoard))
        settleThermocouples(panel);
}

std::vector<int> changedInputs(const AiPanelParam &before, const AiPanelParam &after)
{
    // Compares the bytes from SubType to the end of the panel's record, so whatever the layout
    // places behind SubType counts as part of the type.
    const auto typeOf = [](const AiPanelParam &panel) {
        return platform::bytesOf(panel).sliced(offsetof(AiPanelParam, SubType));
    };
    // Another kind or type changes the meaning of each input, so then they all count as changed,
    // even where their own bytes are equal.
    const bool isOtherType = before.Kind != after.Kind || typeOf(before) != typeOf(after);
    std::vector<int> changed;
    for (int input = 0; input < records::auxInputsPerPanel; ++input) {
        if (isOtherType || platform::bytesOf(before.Input[input]) != platform::bytesOf(after.Input[input]))
            changed.push_back(input);
    }
    return changed;
}

} // namespace

QStringList auxKindNames()
{
    return {"Unused",     "Voltage", "Thermocouple", "Thermistor", "Pressure",
            "Resistance", "Therm_T", "Unused",       "Unused",     "Smart Battery"};
}

QStringList thermocoupleNames()
{
    return {"Linear", "T", "K", "J", "Pt100/Pt1000"};
}

QString unitOf(const AiParam &input)
{
    const QString unit = platform::fieldText(input.RGE.engUnit);
    // A field that begins with a null has no unit, whatever follows it. One of blanks alone is
    // trimmed to an empty text, which callers treat the same way.
    return unit.front().isNull() ? QString() : unit.trimmed();
}

void setUnit(AiParam &input, const QString &unit)
{
    // A blank unit is filled with nulls, which unitOf reads as no unit. Other units are filled
    // with spaces, which unitOf trims again.
    platform::setField(input.RGE.engUnit, unit, unit.trimmed().isEmpty() ? '\0' : ' ');
}

CalLimits calLimitsOf(const AiParam &input)
{
    const QByteArrayView description = platform::bytesOf(input.Descriptor);
    return {platform::valueAt<qint16>(description, limitsOffset),
            platform::valueAt<qint16>(description, limitsOffset + 2)};
}

void setCalLimits(AiParam &input, CalLimits limits)
{
    // The struct is copied as bytes, so CalLimits must keep its two qint16 in this order, CalHigh
    // first, or calLimitsOf reads them swapped.
    std::ranges::copy(platform::bytesOf(limits), input.Descriptor.begin() + limitsOffset);
}

std::vector<int> auxInputsIn(const QString &list)
{
    // A list that can't be read gives no inputs, just like an empty one. Callers that must tell
    // the operator why use checkAuxInputs first.
    return listedIn(list, 1, records::auxInputsPerPanel).value_or(std::vector<int>());
}

Result<void> checkAuxInputs(const QString &list)
{
    const auto inputs = listedIn(list, 1, records::auxInputsPerPanel);
    if (!inputs)
        return failure(inputs.error());
    // A list may be readable and still name nothing, which is refused with a text of its own.
    if (!inputs->empty())
        return {};
    return failure(
        QString("\"%1\" names no position of the panel. Enter numbers from 1 to %2, such as 1-4,9.")
            .arg(list)
            .arg(records::auxInputsPerPanel));
}

const AiPanelParam &AuxInputs::inForce(AuxPanel place) const
{
    return m_tester.AiBoardParams[place.board].Panel[place.panel];
}

bool AuxInputs::hasChanges() const
{
    for (int board = 0; board < m_boards.count(); ++board) {
        if (platform::bytesOf(m_boards[board]) != platform::bytesOf(m_tester.AiBoardParams[board]))
            return true;
    }
    return false;
}

QStringList AuxInputs::newCalibrations() const
{
    // Only the four fitted constants count here. A changed unit or range makes hasChanges true but
    // is no new calibration.
    const auto isSame = [](const AiParam &one, const AiParam &other) {
        return one.Cal.slope == other.Cal.slope && one.Cal.offset == other.Cal.offset
               && one.ConstB == other.ConstB && one.ConstC == other.ConstC;
    };
    QStringList places;
    for (int index = 0; index < m_boards.count() * records::auxPanelsPerBoard; ++index) {
        // If a board had 4 panels, index 5 would give board 5 / 4 = 1 and panel 5 % 4 = 1, shown
        // to the operator as board 2, panel 2.
        const AuxPanel place{index / records::auxPanelsPerBoard, index % records::auxPanelsPerBoard};
        QStringList positions;
        for (int input = 0; input < records::auxInputsPerPanel; ++input) {
            if (!isSame(edited(place).Input[input], inForce(place).Input[input]))
                positions << QString::number(input + 1);
        }
        if (!positions.isEmpty())
            places << QString("board %1, panel %2, position(s) ").arg(place.board + 1).arg(place.panel + 1)
                          + positions.join(',');
    }
    return places;
}

void AuxInputs::discard()
{
    m_boards = m_tester.AiBoardParams.all();
}

Result<void> AuxInputs::save(AuxPanel place, const QString &list)
{
    // The type in force decides, not the edited one, so a newly chosen type has to go through
    // saveType before its inputs can be saved.
    if (inForce(place).Kind == PanelKind::Unused)
        return failure("Please set panel first.");
    if (const auto checked = checkAuxInputs(list); !checked)
        return checked;
    const std::vector<int> inputs = auxInputsIn(list);
    QStringList withoutUnit;
    for (const int input : inputs) {
        if (unitOf(edited(place).Input[input]).isEmpty())
            withoutUnit << QString::number(input + 1);
    }
    // The units of all listed inputs are looked at before anything is stored, so one missing unit
    // keeps the whole list from being saved.
    if (!withoutUnit.isEmpty())
        return failure("No units assigned to position(s) " + withoutUnit.join(',') + ". Not saved.");
    // The change starts from the record in force, so edits of inputs outside the list stay
    // unsaved.
    return store(place.board, [&](AiBoardParam &board) {
        for (const int input : inputs)
            board.Panel[place.panel].Input[input] = edited(place).Input[input];
    });
}

Result<void> AuxInputs::saveAll()
{
    // Boards are stored one after another, and the first refusal ends the loop. Boards before it
    // are then already in force.
    for (int board = 0; board < m_boards.count(); ++board) {
        if (const auto stored = store(board, [&](AiBoardParam &inForce) { inForce = m_boards[board]; });
            !stored)
            return stored;
    }
    return {};
}

Result<void> AuxInputs::saveType(AuxPanel place)
{
    // Only the first input's thermocouple type is copied, because store spreads it over the panel.
    // Edited calibrations of the inputs stay out of this change.
    return store(place.board, [&](AiBoardParam &board) {
        AiPanelParam &panel = board.Panel[place.panel];
        const AiPanelParam &chosen = edited(place);
        panel.Kind = chosen.Kind;
        panel.Input[0].Chan.TCType = chosen.Input[0].Chan.TCType;
        panel.SubType = chosen.SubType;
        panel.Linearisation = chosen.Linearisation;
        std::memcpy(&panel.Constants, &chosen.Constants, sizeof panel.Constants); // they may be misaligned
    });
}

Result<void> AuxInputs::store(int board, const Change &change)
{
    // The change is tried on a copy, so a refusal below leaves the tester's record as it was.
    AiBoardParam before = m_tester.AiBoardParams[board], after = before;
    change(after);
    // Both copies are settled before they are compared. Otherwise a stored panel with mixed
    // thermocouple types would show changed inputs that nobody edited.
    for (AiBoardParam *each : {&before, &after})
        settleThermocouples(*each);
    for (int panel = 0; panel < records::auxPanelsPerBoard; ++panel) {
        // Each panel of the board is checked before the first write, so a needed input on the last
        // panel also stops changes to the first.
        const auto changed = changedInputs(before.Panel[panel], after.Panel[panel]);
        if (const auto checked = checkNotNeeded(m_tester, {board, panel}, changed); !checked)
            return checked;
    }
    // The second file is tested before the first is changed, so an unreadable one stops the save
    // with neither written. After both writes the edited board is settled too, or hasChanges would
    // report the settled types as edits.
    return m_tester.AIextThermParams.checkReadable()
        .and_then([&] {
            return m_tester.AiBoardParams.change(board, [&](AiBoardParam &stored) { stored = after; });
        })
        // Both files have a record for each board.
        .and_then([&] { return m_tester.AIextThermParams.change(board, [](records::AIextThermParam &) {}); })
        .map([&] { settleThermocouples(m_boards[board]); });
}

std::optional<RawInputs> rawInputsIn(const Answer &answer, const AiBoardParam &board)
{
    using Words = std::array<quint16, records::auxInputsPerBoard>;
    constexpr qsizetype statusSize = 2;
    if (!answer.isGood() || answer.data.size() < statusSize + qsizetype(sizeof(Words)))
        return std::nullopt;
    // The words follow a status of two bytes, and a shorter answer was refused above.
    auto words = platform::valueAt<Words>(answer.data, statusSize);
    constexpr quint16 thermistorMask = 0x7FFF; // the rest is a flag of the board
    for (std::size_t input = 0; input < words.size(); ++input) {
        const AiPanelParam &panel = board.Panel[input / records::auxInputsPerPanel];
        // With the flag set, a standard thermistor's word 0x8123 becomes 0x0123. Other panels keep
        // all 16 bits.
        if (panel.Kind == PanelKind::Thermistor && panel.SubType == metrology::Standard)
            words[input] &= thermistorMask;
    }
    RawInputs raw;
    std::ranges::copy(words, raw.begin());
    return raw;
}

std::optional<AuxValues> auxValues(const AiBoardParam &board, int number, const RawInputs &raw)
{
    const quint16 kind = board.Panel[number].Kind;
    // The test relies on the order of PanelKind, where the kinds with sensors lie from Voltage to
    // ThermT.
    if (kind < PanelKind::Voltage || kind > PanelKind::ThermT)
        return std::nullopt;
    records::VBAiBoardParam converted{};
    AiBoardToVB(board, converted);
    const records::VBAiPanelParam &panel = converted.Panel[number];
    const double parallelOhms = panel.Constants[metrology::ParallelR];
    AuxValues values{};
    for (std::size_t index = 0; index < values.size(); ++index) {
        const records::VBAiParam &input = panel.Input[index];
        // raw holds the whole board, panel after panel. Input 3 of panel 2 is therefore at 2 ×
        // auxInputsPerPanel + 3.
        const double reading = raw[std::size_t(number) * values.size() + index];
        // All of the current goes through the resistor beside the thermistor.
        const bool hasNoThermistor = kind == PanelKind::Thermistor && panel.SubType != metrology::Standard
                                     && metrology::scaled(input, reading) == parallelOhms;
        // A conversion that ends in infinity or no number gives 0, so callers get finite values.
        const double value = hasNoThermistor ? 0 : metrology::inputValue(panel, input, reading);
        values[index] = std::isfinite(value) ? value : 0;
    }
    return values;
}

} // namespace calibration
