/*
 * Reads the shunts typed in the settings into numbers and picks one that can carry a given
 * current. One parser serves the numbered rows and the external shunts, so both obey the same
 * checks. The pick is the first entry whose permitted drop exceeds the drop at that current, which
 * makes the order of the table decide. An external shunt is checked by the same rule, as a table
 * of one.
 */
#include "calibration/core/equipment/shunts.h"

#include "platform/texts/numbers.h"

namespace calibration {
namespace {

constexpr int relayShuntCount = 4;

Result<RunShunt> shuntIn(const Shunt &texts, const QString &name)
{
    // An empty max Vdrop leaves infinity, so that such a shunt suits any finite current.
    RunShunt shunt{.maxDrop = std::numeric_limits<double>::infinity(),
                   .location = int(numberIn(texts.location).value_or(0))};
    for (const auto &[text, value, what] : {std::tuple(&texts.Value, &shunt.ohms, "value"),
                                            {&texts.ShuntPwr, &shunt.maxDrop, "max Vdrop"},
                                            {&texts.VOffset, &shunt.offset, "Voffset"}}) {
        const auto number = numberIn(*text);
        // An empty text keeps the default, and other text must be a finite number. An empty value
        // therefore leaves 0 ohms and fails at the check after the loop.
        if (number && std::isfinite(*number))
            *value = *number;
        else if (!text->trimmed().isEmpty())
            return failure(QString("The %1 of %2 is no number: \"%3\". Correct it in the tab \"Calibration "
                                   "Settings\".")
                               .arg(what, name, *text));
    }
    if (shunt.ohms <= 0)
        return failure(QString("The value of %1 must be above 0. Correct it in the tab \"Calibration "
                               "Settings\".")
                           .arg(name));
    return shunt;
}

} // namespace

Result<RunShunt> shuntOfRow(const EquipmentSettings &equipment, int row)
{
    auto shunt = shuntIn(equipment.shunts.at(std::size_t(row - 1)), QString("shunt S%1").arg(row));
    if (shunt)
        shunt->row = row;
    return shunt;
}

Result<std::vector<RunShunt>> LoadShuntTable(const EquipmentSettings &equipment)
{
    const bool isModular = equipment.equipment == Equipment::ModularAutoCalibrator;
    std::vector<RunShunt> table;
    for (int row = 1; row <= (isModular ? shuntCount : relayShuntCount); ++row) {
        if (isModular && numberIn(equipment.shunts[std::size_t(row - 1)].Value).value_or(0) == 0)
            continue; // that place has no module
        const auto shunt = shuntOfRow(equipment, row);
        if (!shunt)
            return failure(shunt.error());
        table.push_back(*shunt);
    }
    // With the largest resistance first, shuntFor finds the one with the highest voltage to
    // measure that still stays below its limit. Equal ones keep the order of their rows. The table
    // of the other equipment isn't sorted.
    if (isModular)
        std::ranges::stable_sort(table, std::greater(), &RunShunt::ohms);
    return table;
}

std::optional<RunShunt> shuntFor(const std::vector<RunShunt> &table, double amperes)
{
    // The limit itself is excluded: 0.25 ohm at 2 A drops 0.5 V, so a maximum of 0.5 V isn't
    // enough. The sign of the current doesn't matter.
    const auto found = std::ranges::find_if(
        table, [=](const RunShunt &shunt) { return shunt.maxDrop > std::abs(amperes) * shunt.ohms; });
    return found == table.end() ? std::nullopt : std::optional(*found);
}

Result<RunShunt> GetExternalShunt(const EquipmentSettings &equipment)
{
    const int number = equipment.extShuntUsed;
    if (number < 1 || number > extShuntCount)
        return failure("Choose the external shunt in the tab \"Calibration Settings\".");
    auto shunt = shuntIn(equipment.ExtShunts[std::size_t(number - 1)], QString("Ext. Shunt %1").arg(number));
    if (shunt)
        shunt->external = number;
    return shunt;
}

Result<void> CheckExternalShunt(const RunShunt &shunt, double amperes)
{
    if (shuntFor({shunt}, amperes))
        return {};
    return failure(QString("External Shunt ES%1 is not suitable for %2 A.")
                       .arg(shunt.external)
                       .arg(platform::shownNumber(amperes, 3)));
}

} // namespace calibration
