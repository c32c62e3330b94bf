#pragma once

#include <QString>

#include <vector>

// What of a channel can be charted.
namespace frontend {

// All curves on one axis are of one kind.
enum class CurveKind {
    None,
    Voltage,
    Current,
    Power,
    Capacity,
    Energy,
    Resistance,
    DiffCapacity,
    Celsius,
    Fahrenheit,
    Kelvin,
    Bar,
    Psi,
    KiloPascal,
    Arbitrary,
};

struct ChartItem {
    QString text;
    CurveKind kind = CurveKind::None;
    int AuxIndex = -1; // among the channel's auxiliary inputs
};

// The same seven for every channel, then its auxiliary inputs.
std::vector<ChartItem> chartItemsOf(int channel);
QString axisTitle(CurveKind kind);
bool isByMass(CurveKind kind);

bool isChartable(int channel);

} // namespace frontend
