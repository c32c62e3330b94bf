#pragma once

#include "editors/waveform/core/level.h"

#include <QWidget>

class QCheckBox;
class QLabel;
class QLineEdit;

namespace widgets {
class Chart;
}

namespace waveform {

// The currents and powers over time, with what the user wants to see of them.
class PlotPanel : public QWidget
{
    Q_OBJECT

public:
    PlotPanel();

    void setTitle(const QString &title);
    void PlotWaveform(const Levels &levels);

private:
    struct AxisEnd {
        QLineEdit *field;
        QCheckBox *automatic;
        QString text = "0"; // the last that was a number

        double value() const { return numberIn(text).value_or(0); }
    };
    struct AxisOptions {
        int axis;
        AxisEnd min, max;
    };

    QWidget *axisBox(const QString &name, int axis, bool minIsAutomatic);
    AxisEnd axisEnd(const QString &name, bool isAutomatic);
    void takeEnd(AxisEnd &end);
    void scaleAxes();

    QLabel *m_title;
    widgets::Chart *m_chart;
    QCheckBox *m_dischargeNegative;
    int m_current, m_power;
    std::vector<std::unique_ptr<AxisOptions>> m_axes;
    const Levels *m_levels = nullptr;
};

} // namespace waveform
