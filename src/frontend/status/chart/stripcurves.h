#pragma once

#include "controls/advancedstripchart.h"
#include "frontend/status/chart/chartitems.h"

#include <map>

namespace frontend {

struct XAxisMode {
    enum Quantity { Clock, TestTime, Voltage, Capacity };

    const char *caption;
    const char *title;
    Quantity quantity;
    double unitSeconds = 1;
};

inline constexpr XAxisMode xAxisModes[] = {{"Time (s)", "Time (s)     ", XAxisMode::Clock},
                                           {"Time (m)", "Time (m)     ", XAxisMode::Clock, 60},
                                           {"Time (h)", "Time (h)     ", XAxisMode::Clock, 3600},
                                           {"Test time (s)", "Test Time(s) ", XAxisMode::TestTime},
                                           {"Test time (m)", "Test Time(m) ", XAxisMode::TestTime, 60},
                                           {"Test time (h)", "Test Time(h) ", XAxisMode::TestTime, 3600},
                                           {"Voltage (V)", "Voltage (V)  ", XAxisMode::Voltage},
                                           {"Capacity (Ah)", "Capacity (Ah)", XAxisMode::Capacity}};

// Which item of which channel is on the strip chart, and their points.
class StripCurves
{
public:
    using Axis = controls::AdvancedStripChartX::AxisCode;

    struct Place {
        int channel;
        int item; // in chartItemsOf(channel)

        auto operator<=>(const Place &) const = default;
    };

    explicit StripCurves(controls::AdvancedStripChartX &chart) : m_chart(chart) {}

    // Takes curves of another kind off the axis. False when the chart is full.
    bool AddStripCurve(Place place, const ChartItem &item, Axis axis);
    void remove(Place place);
    void RemoveAxisCurves(Axis axis);
    std::optional<Axis> axisOf(Place place) const;

    // Gives each curve a point, unless its value can't be computed. Another of xAxisModes clears the chart.
    void update(int xAxisMode, bool isSigned);
    void clearPoints();

private:
    struct CurveSlot {
        int Handle = 0; // 0: no curve
        Axis axis = Axis::LeftAxis;
        int AuxIndex = -1;
        double PrevVoltage = 0;
        double PrevCapacity = 0; // mAh
        double LastDiffCap = 0;
        bool LastCharging = false;
    };
    struct Sample;

    quint32 NextCurveColor();
    void useXAxis(int mode);
    std::optional<double> xOf(const Sample &sample) const;
    std::optional<double> yOf(const Sample &sample, CurveSlot &slot) const;
    static std::optional<double> diffCapacity(const Sample &sample, CurveSlot &slot);

    controls::AdvancedStripChartX &m_chart;
    std::map<Place, CurveSlot> m_slots;
    std::map<Axis, CurveKind> m_axisKind;
    std::chrono::steady_clock::time_point m_start;
    std::size_t m_nextColor = 0;
    int m_xAxisMode = -1;
};

} // namespace frontend
