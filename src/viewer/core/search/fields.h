#pragma once

#include "viewer/core/grid/record.h"

#include <QStringList>

#include <optional>

// What the filter and find can ask of a record, numbered as their lists and files have it.
namespace viewer {

namespace field {
enum : int {
    None = -1,
    RecordNumber,
    CycleP,
    CycleC,
    Step,
    TestTime,
    StepTime,
    Capacity,
    Energy,
    Current,
    Voltage,
    Mode,
    ESCode,
    SubR, // the filter only
    Count,
};
} // namespace field

namespace op {
enum : int { None = -1, Equal, AtMost, AtLeast, EveryNth };
} // namespace op

QStringList fieldNames();
QStringList operatorsOf(int field);

constexpr bool isTime(int field)
{
    return field == field::TestTime || field == field::StepTime;
}

// Of a field that is a number; times in minutes.
double quantityOf(const Record &record, int field);
// Times are equal when they agree in six decimals.
bool compare(double quantity, int op, double value, int field);

// A comma is a point, but in record, cycle and step numbers it groups the thousands.
std::optional<double> typedDecimal(int field, QString text);
std::optional<qint64> typedInteger(int field, QString text);
// "h:m:s"; a part that is no number counts 0.
double HmsToMinutes(const QString &text);

} // namespace viewer
