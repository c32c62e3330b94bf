/*
 * Compares quantities by counting them in units of the last place that the column shows and
 * rounding to whole units. The constructor settles once whether that suits the typed value. If
 * not, m_column stays empty and holds compares the unrounded numbers.
 */
#include "viewer/core/search/comparison.h"

#include "platform/texts/numbermask.h"

namespace viewer {
namespace {

constexpr double secondsPerMinute = 60;

} // namespace

Comparison::Comparison(int field, int op, double value, const GridColumns &columns)
    : m_field(field), m_op(op), m_value(value)
{
    constexpr double tolerance = 1e-6;
    const int column = columnOf(columns, fieldAt(field).column);
    if (column < 0 || columns[column].blank || op == op::EveryNth)
        return;
    const GridColumn &shown = columns[column];
    m_column = {
        .format = shown.format, .factor = shown.factor, .divisor = shown.divisor, .offset = shown.offset};
    m_place = 2 * platform::NumberMask(m_column->format).roundingMargin();
    const double places = placesOf(value);
    // With a last place of 0.01 and no scaling, 4.2 is 420 places and keeps the column, while
    // 4.205 is 420.5 and drops it. The negated test also drops it when the result is not a number.
    if (!(std::abs(places - std::rint(places)) < tolerance))
        m_column.reset();
}

double Comparison::placesOf(double quantity) const
{
    const double inSeconds = fieldAt(m_field).kind == FieldKind::Time ? secondsPerMinute : 1;
    return m_column->scaled(quantity * inSeconds) / m_place;
}

bool Comparison::holds(double quantity) const
{
    if (!m_column)
        return compare(quantity, m_op, m_value, m_field);
    const double shown = std::round(placesOf(quantity)), typed = std::round(placesOf(m_value));
    return m_op == op::Equal ? shown == typed : m_op == op::AtMost ? shown <= typed : shown >= typed;
}

} // namespace viewer
