/*
 * Keeps verification records by type and target, and judges whether they still hold for the
 * tester. A stored record never changes: replace() and noteConstants() put a new object in its
 * place. What ties a record to the tester is a text of the constants, kept with the record and
 * compared with one made afresh. A record without that text counts as in force, so noteConstants()
 * has to run before the constants are replaced.
 */
#include "calibration/core/results/verifydata.h"

#include "calibration/core/constants/constants.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"

namespace calibration {

QString TodayDateText()
{
    // The C locale keeps the month names English whatever the system's language, so that dateOf()
    // can read the text back.
    return QLocale::c().toString(QDate::currentDate(), "d MMMM yyyy");
}

QDate dateOf(const VerifyParam &record)
{
    return QLocale::c().toDate(record.Date, "d MMMM yyyy");
}

bool isRecent(const VerifyParam &record)
{
    constexpr int daysUntilOld = 30;
    const QDate date = dateOf(record);
    // 29 days old is recent, 30 isn't. A date after today gives negative days and is recent too; a
    // text that is no date isn't.
    return date.isValid() && date.daysTo(QDate::currentDate()) < daysUntilOld;
}

bool hasReadings(const VerifyParam &record)
{
    return std::ranges::any_of(record.points, &VerifyParam::Point::hasReading);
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

VerifyType VerifyData::typeOfNext(VerifyType type, const Tester &tester, const Target &target) const
{
    // With an as-found record of 10 days ago and other constants since, the answer is PostCal.
    // Once that record is 30 days old, the caller's type stands.
    const VerifyParam *found = find(VerifyType::PreCal, target);
    return found && isRecent(*found) && !isInForce(tester, target, *found) ? VerifyType::PostCal : type;
}

bool VerifyData::noteConstants(const Tester &tester)
{
    bool hasNoted = false;
    for (const auto &[key, record] : m_records) {
        if (!record->constants.isEmpty() || !tester.ChParms.has(key.second.channel))
            continue;
        // This exchanges only the pointer inside the entry, so the loop over the map stays valid.
        noteConstants(key, constantsText(tester, key.second));
        hasNoted = true;
    }
    return hasNoted;
}

void VerifyData::noteConstants(const Key &key, const QString &constants)
{
    const auto found = m_records.find(key);
    if (found == m_records.end())
        return;
    // The stored object is const and copies of the data may still use it, hence a new one.
    VerifyParam noted = *found->second;
    noted.constants = constants;
    found->second = std::make_shared<const VerifyParam>(std::move(noted));
}

VerifyData VerifyData::inForce(const Tester &tester) const
{
    VerifyData kept;
    for (const auto &[key, record] : m_records) {
        const auto &[type, target] = key;
        const auto found = m_records.find({VerifyType::PreCal, target});
        // Left on 3 May and found on 10 May with the constants in force: the later record is kept
        // under both types. On the same day the as-left record stays.
        const bool isOutdated = type == VerifyType::PostCal && found != m_records.end()
                                && isInForce(tester, target, *found->second)
                                && dateOf(*record) < dateOf(*found->second);
        const auto &latest = isOutdated ? found->second : record;
        if (type == VerifyType::PreCal || isInForce(tester, target, *latest))
            kept.m_records[key] = latest;
    }
    return kept;
}

QString constantsText(const Tester &tester, const Target &target)
{
    // Nine significant digits tell any two floats apart, so even the smallest change of a constant
    // shows in the text.
    constexpr int digitsOfAFloat = 9;
    const SlopeOffset constants = slopeOffsetOf(tester, target);
    QStringList texts;
    for (const double value :
         {constants.slope, constants.offset, constants.outputSlope, constants.outputOffset})
        texts << platform::formatGeneral(value, digitsOfAFloat);
    return texts.join(u' ');
}

bool isInForce(const Tester &tester, const Target &target, const VerifyParam &record)
{
    return record.constants.isEmpty() || record.constants == constantsText(tester, target);
}

} // namespace calibration
