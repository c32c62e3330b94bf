#pragma once

#include "viewer/core/columns/gridcolumns.h"
#include "viewer/core/search/fields.h"

namespace viewer {

// Compares a field of the records with a typed value as the field's column shows both: 4.199969 is 4.2 where
// there are two decimals. Exactly, where the typed value has more digits than the column, or none shows it.
class Comparison
{
public:
    Comparison() = default;
    Comparison(int field, int op, double value, const GridColumns &columns);

    bool holds(double quantity) const;
    bool operator==(const Comparison &) const = default;

private:
    double placesOf(double quantity) const;

    int m_field = field::None, m_op = op::None;
    double m_value = 0;
    std::optional<GridColumn> m_column;
    double m_place = 1; // the last one that is shown
};

} // namespace viewer
