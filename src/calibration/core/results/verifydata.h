#pragma once

#include "calibration/core/equipment/shunts.h"
#include "calibration/core/results/target.h"
#include "calibration/core/tester/tester.h"

#include <map>
#include <memory>

// Every verification that counts: the last one of each channel, direction and range, as found and as left.
namespace calibration {

enum class VerifyType { PreCal, PostCal };

struct VerifyParam {
    // As for a point without readings: it never passes. One that is switched off is all zeros.
    struct Point {
        double SetVal = 0;  // the commanded current, or the meter's voltage
        double MeasVal = 0; // the meter's
        double ChVal = 1;   // the channel's own
        double UncComb = 0; // expanded; 0 when there is none

        bool isSwitchedOff() const { return SetVal == 0 && MeasVal == 0 && ChVal == 0; }
        bool hasReading() const { return !isSwitchedOff() && (MeasVal != 0 || ChVal != 1); }
    };
    std::array<Point, 3> points; // from point 1
    double MaxVal = 0;           // full scale
    QString Date;                // "7 September 2026"
    QString Operator, OperatorID, OperatorComment;
    QString MeterSerialNumber, MeterCalibrationDueDate, MeterComment1, MeterComment2;
    struct UsedShunt {
        double ShuntValue = 0; // 0 when the meter has read the current itself
        QString ShuntCalibratedBy, ShuntCalibratedWith, EquipmentSerialNumber, EquipmentCalibrationDue;
        bool operator==(const UsedShunt &) const = default;
    };
    std::array<UsedShunt, 3> shunts; // of the points, as a smaller current may need another one
    QString constants;               // constantsText() while it was measured; empty when nobody knows
};

// A new record with today's date, the operator and the meter. Fill in its points, and store it when all of
// them are there.
VerifyParam newVerification(const Settings &settings, double fullScale);
// As the settings describe it; without one the meter has read the current itself.
VerifyParam::UsedShunt usedShunt(const EquipmentSettings &equipment, const std::optional<RunShunt> &shunt);
QString TodayDateText();
QDate dateOf(const VerifyParam &record);
// Of the calibration that is under way, and not of the one before.
bool isRecent(const VerifyParam &record);
bool hasReadings(const VerifyParam &record);

// A record is replaced as a whole or not at all. Copies share the records, so that another thread can write
// them into the logs.
class VerifyData
{
public:
    using Key = std::pair<VerifyType, Target>;

    const VerifyParam *find(VerifyType type, const Target &target) const;
    void replace(VerifyType type, const Target &target, VerifyParam record);
    // What another look counts as. Since the constants were replaced it no longer tells how the target was
    // found, which stays known, but how it was left.
    VerifyType typeOfNext(VerifyType type, const Tester &tester, const Target &target) const;
    // Records without a note are taken for verifications of the constants in force. Says whether there were
    // any.
    bool noteConstants(const Tester &tester);
    void noteConstants(const Key &key, const QString &constants);

    // What can be certified of the constants in force: without what was left so with others. What was found
    // on a later day, and needed no calibration or got none, was left as it was found.
    VerifyData inForce(const Tester &tester) const;

    // In the order of the logs.
    const std::map<Key, std::shared_ptr<const VerifyParam>> &all() const { return m_records; }

private:
    std::map<Key, std::shared_ptr<const VerifyParam>> m_records;
};

// Slope and offset in force, and what else was calibrated.
QString constantsText(const Tester &tester, const Target &target);
// Whether the target still has the constants that were verified. A new calibration replaces them, and so does
// a person here or in the tester program.
bool isInForce(const Tester &tester, const Target &target, const VerifyParam &record);

} // namespace calibration
