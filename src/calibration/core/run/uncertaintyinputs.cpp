/*
 * Reads the uncertainties that the operator typed into the settings, and either checks them or
 * builds the budget from them. The checks return the reason why a calibration can't go ahead,
 * while the budget reports no failure and puts a 0 or its own default in place of what it can't
 * read. UncertaintyInputsReady therefore belongs before uncertaintyBudgetOf wherever a gap must
 * not pass unnoticed.
 */
#include "calibration/core/run/uncertaintyinputs.h"

namespace calibration {
namespace {

// Zero, negative and infinite values count as missing. So does NaN, which fails the comparison
// with 0.
std::optional<double> positive(const QString &text)
{
    const auto value = numberIn(text);
    return value && *value > 0 && std::isfinite(*value) ? value : std::nullopt;
}

Result<void> checkShunt(const EquipmentSettings &equipment, const RunShunt &shunt, const QString &name)
{
    if (FetchShuntUncPPM(equipment, shunt))
        return {};
    return failure(name + " must have a valid uncertainty. Aborting calibration...");
}

} // namespace

// An external shunt goes before a row of the table, and with neither there is no value. Both are
// numbered from 1: shunt 3 is found at index 2. A number beyond the list makes at() throw.
std::optional<double> FetchShuntUncPPM(const EquipmentSettings &equipment, const RunShunt &shunt)
{
    const auto at = [](const auto &shunts, int number) {
        return positive(shunts.at(std::size_t(number - 1)).Unc);
    };
    return shunt.external > 0 ? at(equipment.ExtShunts, shunt.external)
           : shunt.row > 0    ? at(equipment.shunts, shunt.row)
                              : std::nullopt;
}

metrology::UncertaintyBudget uncertaintyBudgetOf(const Session &session)
{
    const Settings &settings = session.settings;
    metrology::UncertaintyBudget budget;
    metrology::TFMeterUnc &meter = budget.FMeterUnc;
    meter.RelUnc = settings.meter.model == MeterModel::KS34470A ? metrology::accuracyOf34470A
                                                                : metrology::accuracyOf34465A;
    // Factors by index of the chosen unit: "5" with index 1 gives 5 * 1e-6. An index outside 0 to
    // 3 is clamped, so 7 counts as 3 and leaves the value unscaled.
    constexpr double units[] = {1e-9, 1e-6, 1e-3, 1};
    for (std::size_t range = 0; range < meter.CalUnc.size(); ++range)
        meter.CalUnc[range] = positive(settings.meter.uncertainties[range]).value_or(0)
                              * units[std::clamp(settings.meter.uncertaintyUnits[range], 0, 3)];
    const QString NPLC = session.meter.NPLC();
    meter.ResFactor = MeterResFactor(settings.meter.model, NPLC).value_or(0);
    meter.NPLC = int(numberIn(NPLC).value_or(meter.NPLC));
    // This and the values below keep the default of the budget when their text isn't a number.
    // Unlike the meter's uncertainties they may be 0 or negative.
    budget.temperatureCoefficientPpm =
        numberIn(settings.report.tempCoefficient).value_or(budget.temperatureCoefficientPpm);
    budget.thermalEmfPpm = numberIn(settings.report.thermalEMF).value_or(budget.thermalEmfPpm);
    budget.ambientPpm = numberIn(settings.report.ambientTemperature).value_or(budget.ambientPpm);
    budget.testerVoltagePercent =
        numberIn(settings.verification.voltageCriteria.limit).value_or(budget.testerVoltagePercent);
    return budget;
}

// One range without a positive value is enough to refuse, whether or not the run would use that
// range.
Result<void> checkMeterUncertainties(const Settings &settings)
{
    if (std::ranges::all_of(settings.meter.uncertainties,
                            [](const QString &text) { return positive(text).has_value(); }))
        return {};
    return failure("Meter must have valid DC Voltage calibration uncertainties. Aborting calibration...");
}

Result<void> UncertaintyInputsReady(const Session &session)
{
    const Settings &settings = session.settings;
    if (const auto checked = checkMeterUncertainties(settings); !checked)
        return checked;
    const EquipmentSettings &equipment = settings.equipment;
    const bool hasCurrent = settings.calibrate.type == int(CalType::Current)
                            || settings.calibrate.type == int(CalType::CurrentAndVoltage);
    // The shunts matter only where current is calibrated, so voltage alone, ECC and ELC need no
    // more than the meter.
    if (!hasCurrent)
        return {};
    // An automatic calibrator can switch between shunts, so every row of its table needs a value.
    // Otherwise one shunt is checked: the external one in use, or that of the full range.
    if (session.equipment.isAutoCalibrator()) {
        const auto table = LoadShuntTable(equipment);
        if (!table)
            return failure(table.error());
        for (const RunShunt &shunt : *table) {
            if (const auto checked = checkShunt(equipment, shunt, QString("Shunt %1").arg(shunt.row));
                !checked)
                return checked;
        }
        return {};
    }
    if (!equipment.usesExtShunt)
        return checkShunt(equipment, {.row = fullRange}, QString("Shunt %1").arg(fullRange));
    // Checked first because numbers start at 1; a 0 would otherwise be reported as a missing
    // uncertainty.
    if (equipment.extShuntUsed < 1)
        return failure("Which external shunt should be used?");
    return checkShunt(equipment, {.external = equipment.extShuntUsed},
                      QString("External Shunt %1").arg(equipment.extShuntUsed));
}

} // namespace calibration
