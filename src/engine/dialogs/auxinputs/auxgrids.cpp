/*
 * Supplies the two table models of the window for auxiliary inputs: one with a row for each input,
 * the other with a row for each input a channel lists. Their columns are functions that work out a
 * cell's text when it is asked for, so a refresh is enough to show new readings. Edited
 * descriptions and the "In use" flags are held in the first model, the channel's inputs in the
 * second.
 */
#include "engine/dialogs/auxinputs/auxgrids.h"

#include "engine/dialogs/auxinputs/assignments.h"
#include "engine/link/readings/auxinput.h"
#include "engine/link/readings/auxvalues.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

namespace engine::dialogs {
namespace {

using link::auxinput::Place;
using widgets::Column;

constexpr char widestValue[] = "-00000.000 psi";

// A kind that isn't in the table, such as that of a panel without a kind, reads as unused.
QString typeText(int input)
{
    using namespace records::PanelKind;
    static constexpr std::pair<int, const char *> texts[] = {
        {Voltage, "  Voltage "},  {Thermocouple, "Thermocple"},   {Thermistor, "Thermistor"},
        {Pressure, " Pressure "}, {R950Thermistor, "R950AiTemp"}, {SmartBattery, "Smart Batt"}};
    for (const auto &[kind, text] : texts) {
        if (kind == Place(input).panelParameters().Kind)
            return text;
    }
    return "  Unused  ";
}

// A channel may still list an input of a board that has been taken out.
QString valueText(int input)
{
    if (input >= auxInputCount())
        return {};
    // The field for the unit may hold zero characters, which are shown as spaces.
    return platform::formatMask(u"0.000", link::AuxInputValue(input)) + u' '
           + platform::narrowFieldText(Place(input).parameters().RGE.engUnit).replace(QChar(0), u' ');
}

// Takes a plain function pointer, so the lambdas passed to it can't capture anything.
Column numbers(const QString &title, int (*numberOf)(int input))
{
    return {title, [numberOf](int input) { return QString::number(numberOf(input)); }};
}

} // namespace

// The columns are made before m_descriptions and m_inUse exist. That works because they only keep
// the pointer to the model; nothing may ask for a cell until ShowInUse() has filled the flags and
// set the number of rows.
AuxInputModel::AuxInputModel() : TableModel(columnsOf(this)), m_descriptions(auxDescriptions())
{
    ShowInUse();
}

std::vector<Column> AuxInputModel::columnsOf(AuxInputModel *model)
{
    // Changes only the model's copy. It reaches the records when the owner passes descriptions()
    // to storeAuxDescriptions().
    const auto describe = [model](int input, const QString &text) {
        model->m_descriptions[input] = text;
        return true;
    };
    return {numbers("A Pos", [](int input) { return input + 1; }),
            numbers("Brd", [](int input) { return Place(input).board + 1; }),
            numbers("Panel", [](int input) { return Place(input).panel + 1; }),
            numbers("P Pos", [](int input) { return Place(input).onPanel + 1; }),
            {.title = "Type", .cell = typeText, .widest = "Thermocple"},
            numbers("Raw value", [](int input) { return Place(input).raw(); }),
            {.title = "Adj. value", .cell = valueText, .alignment = Qt::AlignRight, .widest = widestValue},
            {.title = "Description",
             .cell = [model](int input) { return model->m_descriptions[input]; },
             .store = describe,
             .widest = "Negative tab of cell 000"},
            {"In use",
             [model](int input) { return QString(model->m_inUse[std::size_t(input)] ? "YES" : "NO"); }}};
}

void AuxInputModel::ShowInUse()
{
    // The flags must be renewed before the refresh, which sets the number of rows that index them.
    m_inUse = inputsInUse();
    refresh(auxInputCount());
}

ChannelAuxModel::ChannelAuxModel()
    : TableModel({column(this, "#", "000", [](int row, int) { return QString::number(row + 1); }),
                  column(this, "A Pos", {}, [](int, int input) { return QString::number(input + 1); }),
                  column(this, "Value", widestValue, [](int, int input) { return valueText(input); })})
{}

// Turns a function of row and input into one of the row alone. The input is looked up at each
// call, so the columns follow a change of channel, and a row without an input stays blank.
Column ChannelAuxModel::column(const ChannelAuxModel *model, const QString &title, const QString &widest,
                               std::function<QString(int, int)> text)
{
    const auto cell = [model, text](int row) {
        const std::optional<int> input = model->inputAt(row);
        return input ? text(row, *input) : QString();
    };
    return {.title = title, .cell = cell, .widest = widest};
}

void ChannelAuxModel::ShowChannelAux(int channel)
{
    m_inputs = inputsOf(channel);
    // An empty list still gets one row, which is blank, so a view has a row to make current.
    refresh(std::max(int(m_inputs.size()), 1));
}

std::optional<int> ChannelAuxModel::inputAt(int row) const
{
    // A row of -1 becomes a huge unsigned number in the cast, so this one comparison rejects it
    // along with rows past the end.
    return std::size_t(row) < m_inputs.size() ? std::optional(m_inputs[std::size_t(row)]) : std::nullopt;
}

} // namespace engine::dialogs
