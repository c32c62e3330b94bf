#pragma once

#include "controls/common/formcontrol.h"

#include <array>
#include <optional>

namespace widgets {
class Chart;
}

namespace controls {

// Up to ten curves, fed a point at a time and drawn in the order of arrival.
class AdvancedStripChartX : public FormControl
{
    Q_OBJECT

public:
    enum AxisCode : short { BottomAxis, LeftAxis, RightAxis };
    static constexpr int mostCurves = 10;

    explicit AdvancedStripChartX(const QString &name, QWidget *parent = nullptr);

    // The lowest free handle from 1, or 0 when all are taken. Beyond MaxDataPt the oldest points fall away.
    Q_INVOKABLE int AddCurve(short Axis, int Color, const QString &Legend, int MaxDataPt);
    Q_INVOKABLE void SetAxis(int Axis, bool MinAuto, bool MaxAuto, double Min, double Max,
                             const QString &Title);
    // A number that can't be a handle is ignored. False for a curve that is gone, or a point that is none.
    Q_INVOKABLE bool AddDataPoint(int Handle, double X, double Y);
    Q_INVOKABLE void RemoveCurve(int Handle);
    Q_INVOKABLE void RemoveAllCurves();
    Q_INVOKABLE void ClearAllCurves();

    QList<QPointF> points(int Handle) const;

    widgets::Chart *const Chart;

private:
    AdvancedStripChartX(const QString &name, widgets::Chart *chart, QWidget *parent);

    std::array<std::optional<int>, mostCurves> m_curves; // by handle - 1: the chart's number of the curve
};

} // namespace controls
