#pragma once

#include "chamber/core/controller.h"
#include "widgets/views/chart.h"

#include <QLabel>
#include <QTimer>

namespace chamber {

// The last half minute of each chamber, while somebody looks.
class ChartsPage : public QWidget
{
public:
    explicit ChartsPage(Controller &controller);

private:
    struct Curves {
        int chamber;
        widgets::Chart *chart;
        int temperature, humidity;
        QLabel *temperatureText, *humidityText;
    };

    QWidget *makeChart(int chamber, const QString &port);
    void update(const Curves &curves) const;

    Controller &m_controller;
    std::vector<Curves> m_curves;
    int m_seconds = 0;
    QTimer m_timer;
};

} // namespace chamber
