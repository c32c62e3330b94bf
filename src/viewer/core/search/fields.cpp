/*
 * Describes the fields that can be searched and turns typed text into numbers that fit them.
 * Lookups go by position in one table, which also tells the kind of value, the operators allowed
 * and how to get the quantity from a record. Typed text passes through withPoint before it is
 * parsed, and times are brought to minutes on both sides, so that compare sees like units.
 */
#include "viewer/core/search/fields.h"

#include "platform/texts/numbers.h"

#include <QRegularExpression>

namespace viewer {
namespace {

constexpr double sixty = 60, sixDecimals = 1e6;

template<auto member>
double of(const Record &record)
{
    return double(record.*member);
}

template<auto member>
double minutesOf(const Record &record)
{
    return record.*member / sixty;
}

using enum FieldKind;

// The rows must stand in the order of the field numbers; the assertion below checks only how many
// there are. Mode and SubR have no function, so callers must deal with them before they call
// quantityOf.
constexpr Field fields[] = {
    {"Record Number", Number, op::EveryNth, of<&Record::RecNum>},
    {"Cycle P Number", Number, op::EveryNth, of<&Record::CycleNumProc>},
    {"Cycle C Number", Number, op::EveryNth,
     [](const Record &record) { return double(record.countedCycle()); }},
    {"Step Number", Number, op::AtLeast, of<&Record::StepNum>},
    {"Test Time", Time, op::AtLeast, minutesOf<&Record::TestTime>, entry::TestTime},
    {"Step Time", Time, op::AtLeast, minutesOf<&Record::StepTime>, entry::StepTime},
    {"Capacity/Ah", Decimal, op::AtLeast, of<&Record::Capacity>, entry::Capacity},
    {"Energy/Wh", Decimal, op::AtLeast, of<&Record::Energy>, entry::Energy},
    {"Current/A", Decimal, op::AtLeast, of<&Record::Current>, entry::Current},
    {"Voltage/V", Decimal, op::AtLeast, of<&Record::Voltage>, entry::Voltage},
    {"Mode", Mode, op::Equal, nullptr},
    {"ES Code", Code, op::AtLeast, of<&Record::EndCode>},
    {"SubR", SubLevel, op::AtLeast, nullptr},
};
static_assert(std::size(fields) == field::Count);

// A number may be typed as the grid shows it: "1,234.5", "1.234,5", "1 234,5" or "1’234.5". A record's number
// has no decimals, so that "1.234" is one too.
QString withPoint(int which, QString text)
{
    static const QRegularExpression grouped(R"(\A\d{1,3}([.,]\d{3})+\z)");
    text.removeIf([](QChar c) { return c.isSpace() || c == u'’' || c == u'\''; });
    // Here "1,234" is record 1234, whereas in a decimal field the same text goes on to become
    // 1.234.
    if (fieldAt(which).kind == Number && grouped.match(text).hasMatch())
        return text.remove(u',').remove(u'.');
    // Of two different separators the last is the decimal one: "1.234,5" loses its point here and
    // its comma then becomes one, giving 1234.5.
    if (text.contains(u',') && text.contains(u'.'))
        text.remove(text.lastIndexOf(u',') < text.lastIndexOf(u'.') ? u',' : u'.');
    return text.replace(u',', u'.');
}

} // namespace

const Field &fieldAt(int which)
{
    static constexpr Field unknown = {"", Decimal, op::AtLeast, nullptr};
    return which >= 0 && which < field::Count ? fields[which] : unknown; // a settings file may say anything
}

QStringList fieldNames()
{
    QStringList names;
    for (const Field &each : fields)
        names << each.name;
    return names;
}

QStringList operatorsOf(int which)
{
    // The last operator is also an index into this list: AtLeast is 2 and leaves the first three,
    // Equal is 0 and leaves just "=".
    return QStringList{"=", "<=", ">=", "= nth"}.first(fieldAt(which).lastOp + 1);
}

bool compare(double quantity, int how, double value, int which)
{
    // Anything other than Equal and AtMost is treated as AtLeast.
    if (how != op::Equal)
        return how == op::AtMost ? quantity <= value : quantity >= value;
    return fieldAt(which).kind == Time ? std::rint(quantity * sixDecimals) == std::rint(value * sixDecimals)
                                       : quantity == value;
}

std::optional<double> typedDecimal(int which, QString text)
{
    return platform::parseFloat(withPoint(which, text));
}

std::optional<qint64> typedInteger(int which, QString text)
{
    return platform::parseInt64(withPoint(which, text));
}

double HmsToMinutes(const QString &text)
{
    // Results are in minutes: "90" without a colon is in seconds and gives 1.5, and "1:30:15"
    // gives 60 + 30 + 0.25 = 90.25.
    const auto number = [](const QString &part) { return typedDecimal(field::TestTime, part).value_or(0); };
    if (!text.contains(u':'))
        return number(text) / sixty;
    if (text.count(u':') == 1)
        return number(text.section(u':', 0, 0)) * sixty + number(text.section(u':', 1)) / sixty;
    return number(text.section(u':', 0, 0)) * sixty + number(text.section(u':', 1, 1))
           + number(text.section(u':', 2)) / sixty;
}

} // namespace viewer
