#include "calibration/core/results/verifydata.h"

namespace calibration {

QString TodayDateText()
{
    return QLocale::c().toString(QDate::currentDate(), "d MMMM yyyy");
}

VerifyParam newVerification(const Settings &settings, double fullScale)
{
    VerifyParam record;
    record.MaxVal = fullScale;
    record.Date = TodayDateText();
    record.Operator = settings.operatorName;
    record.OperatorID = settings.operatorID;
    record.OperatorComment = settings.operatorComment;
    record.MeterSerialNumber = settings.meter.serialNumber;
    record.MeterCalibrationDueDate = settings.meter.calibrationDue;
    record.MeterComment1 = settings.meter.comment;
    return record;
}

VerifyParam::UsedShunt usedShunt(const EquipmentSettings &equipment, const std::optional<RunShunt> &shunt)
{
    if (!shunt)
        return {};
    const Shunt &typed = shunt->external > 0 ? equipment.ExtShunts.at(std::size_t(shunt->external - 1))
                                             : equipment.shunts.at(std::size_t(shunt->row - 1));
    return {.ShuntValue = shunt->ohms,
            .EquipmentSerialNumber = typed.SerialNr,
            .EquipmentCalibrationDue = typed.CalDue};
}

const VerifyParam *VerifyData::find(VerifyType type, const Target &target) const
{
    const auto found = m_records.find({type, target});
    return found == m_records.end() ? nullptr : found->second.get();
}

void VerifyData::replace(VerifyType type, const Target &target, VerifyParam record)
{
    m_records[{type, target}] = std::make_shared<const VerifyParam>(std::move(record));
}

} // namespace calibration
