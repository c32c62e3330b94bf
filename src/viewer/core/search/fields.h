#pragma once

#include "viewer/core/columns/columnkinds.h"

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

// What its value is, and how it is typed.
enum class FieldKind : quint8 {
    Number, // of a record, cycle or step
    Time,   // in minutes
    Decimal,
    Code,
    Mode,
    SubLevel,
};

struct Field {
    const char *name;
    FieldKind kind;
    int lastOp;
    double (*quantityOf)(const Record &); // where it is a number
    int column = -1;                      // whose cells may round it
};
const Field &fieldAt(int field);

QStringList fieldNames();
QStringList operatorsOf(int field);

// Times are equal when they agree in six decimals.
bool compare(double quantity, int op, double value, int field);

// A comma is a point, but in record, cycle and step numbers it groups the thousands.
std::optional<double> typedDecimal(int field, QString text);
std::optional<qint64> typedInteger(int field, QString text);
// "h:m:s"; a part that is no number counts 0.
double HmsToMinutes(const QString &text);

} // namespace viewer
