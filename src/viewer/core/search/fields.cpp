#include "viewer/core/search/fields.h"

#include "platform/numbers.h"

namespace viewer {
namespace {

constexpr double sixty = 60, sixDecimals = 1e6;

QString &withoutCommas(int which, QString &text)
{
    return which <= field::Step ? text.remove(u',') : text.replace(u',', u'.');
}

} // namespace

QStringList fieldNames()
{
    return {"Record Number", "Cycle P Number", "Cycle C Number", "Step Number", "Test Time", "Step Time",
            "Capacity/Ah",   "Energy/Wh",      "Current/A",      "Voltage/V",   "Mode",      "ES Code",
            "SubR"};
}

QStringList operatorsOf(int which)
{
    const bool counts = which >= field::RecordNumber && which <= field::CycleC;
    const int last = which == field::Mode ? op::Equal : counts ? op::EveryNth : op::AtLeast;
    return QStringList{"=", "<=", ">=", "= nth"}.first(last + 1);
}

double quantityOf(const Record &record, int which)
{
    switch (which) {
    case field::RecordNumber:
        return record.RecNum;
    case field::CycleP:
        return record.CycleNumProc;
    case field::CycleC:
        return double(record.cycle());
    case field::Step:
        return record.StepNum;
    case field::TestTime:
        return record.TestTime / sixty;
    case field::StepTime:
        return record.StepTime / sixty;
    case field::Capacity:
        return record.Capacity;
    case field::Energy:
        return record.Energy;
    case field::Current:
        return record.Current;
    case field::Voltage:
        return record.Voltage;
    default:
        return record.EndCode;
    }
}

bool compare(double quantity, int how, double value, int which)
{
    if (how != op::Equal)
        return how == op::AtMost ? quantity <= value : quantity >= value;
    return isTime(which) ? std::rint(quantity * sixDecimals) == std::rint(value * sixDecimals)
                         : quantity == value;
}

std::optional<double> typedDecimal(int which, QString text)
{
    return platform::parseFloat(withoutCommas(which, text));
}

std::optional<qint64> typedInteger(int which, QString text)
{
    return platform::parseInt64(withoutCommas(which, text));
}

double HmsToMinutes(const QString &text)
{
    const auto number = [](const QString &part) { return typedDecimal(field::TestTime, part).value_or(0); };
    if (!text.contains(u':'))
        return number(text) / sixty;
    if (text.count(u':') == 1)
        return number(text.section(u':', 0, 0)) * sixty + number(text.section(u':', 1)) / sixty;
    return number(text.section(u':', 0, 0)) * sixty + number(text.section(u':', 1, 1))
           + number(text.section(u':', 2)) / sixty;
}

} // namespace viewer
