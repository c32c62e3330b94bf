#pragma once

#include "controls/common/formcontrol.h"

namespace widgets {
class Chart;
}

namespace controls {

// The latest samples of one channel's voltage and current, in the order of their times.
class DetailStripChart : public FormControl
{
    Q_OBJECT

public:
    explicit DetailStripChart(const QString &name, QWidget *parent = nullptr);

    Q_INVOKABLE void AddToChart(double Time, float Voltage, float Current);
    Q_INVOKABLE void ClearChart(); // the axes keep their ranges until the next sample

    widgets::Chart *const Chart1;
    const int Series1; // the voltage's curve
    const int Series2; // the current's

private:
    DetailStripChart(const QString &name, widgets::Chart *chart, QWidget *parent);
};

} // namespace controls
