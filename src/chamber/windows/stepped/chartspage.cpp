#include "chamber/windows/stepped/chartspage.h"

#include "chamber/core/stepped/settings.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"

#include <QScrollArea>
#include <QVBoxLayout>

namespace chamber {

using namespace widgets;

namespace {

constexpr std::chrono::milliseconds betweenSamples(1000);
constexpr int samples = 30, chartHeight = 150;
const QColor ofTemperature(200, 40, 40), ofHumidity(30, 90, 200);

// "Temperature: 25.00 | 24.98", the set point first, if there is one.
QString valuesText(const QString &what, const std::optional<float> &wanted, float actual)
{
    const QString reading = platform::formatFixed(actual, 2);
    return what + ": " + (wanted ? platform::formatFixed(*wanted, 2) + " | " + reading : reading);
}

} // namespace

ChartsPage::ChartsPage(Controller &controller) : m_controller(controller)
{
    const auto stored = platform::IniFile::load(controller.host().settingsPath());
    Journal complaints; // the driver has told them
    const auto settings = readSettings(stepped::Serial, stored.value_or(platform::IniFile()), complaints);
    auto *content = new QWidget;
    auto *charts = new QVBoxLayout(content);
    charts->setSpacing(2);
    for (int number = controller.range().first; number <= controller.range().last; ++number) {
        const auto index = size_t(number) - 1;
        const int port = index < settings.chambers.size() ? settings.chambers[index].comPort : 0;
        charts->addWidget(makeChart(number, QString("COM%1").arg(port)));
    }
    charts->addStretch();
    auto *area = new QScrollArea;
    area->setObjectName("ScrollBox");
    area->setWidgetResizable(true);
    area->setWidget(content);
    (new QVBoxLayout(this))->addWidget(area);

    m_timer.callOnTimeout(this, [this] {
        ++m_seconds;
        if (isVisible())
            std::ranges::for_each(m_curves, [this](const Curves &curves) { update(curves); });
    });
    m_timer.start(betweenSamples);
}

QWidget *ChartsPage::makeChart(int chamber, const QString &port)
{
    const QString number = QString::number(chamber);
    auto *chart = new Chart("Chart" + number);
    chart->setFixedHeight(chartHeight);
    chart->setZoomable(false);
    Curves curves{.chamber = chamber,
                  .chart = chart,
                  .temperature = chart->addCurve({.color = ofTemperature, .mostPoints = samples}),
                  .humidity = chart->addCurve({.color = ofHumidity, .mostPoints = samples}),
                  .temperatureText = label("Temperature" + number, "Temperature"),
                  .humidityText = label("Humidity" + number, "Humidity")};
    const QColor ground = palette().window().color();
    setColors(*curves.temperatureText, readableOn(ground, ofTemperature));
    setColors(*curves.humidityText, readableOn(ground, ofHumidity));
    m_curves.push_back(curves);
    return column({label("Title" + number, QString("Chamber: %1 [%2]").arg(number, port)), chart,
                   row({stretch, curves.temperatureText, curves.humidityText, stretch})});
}

void ChartsPage::update(const Curves &curves) const
{
    constexpr float margin = 10;
    const Chamber::Status chamber = m_controller.statusOf(curves.chamber);
    if (!chamber.reading || !chamber.reading->celsius)
        return;
    const float celsius = *chamber.reading->celsius, humidity = chamber.reading->humidity.value_or(celsius);
    curves.chart->append(curves.temperature, QPointF(m_seconds, celsius));
    curves.temperatureText->setText(valuesText("Temperature", chamber.wanted.celsius, celsius));
    if (chamber.reading->humidity) {
        curves.chart->append(curves.humidity, QPointF(m_seconds, humidity));
        curves.humidityText->setText(valuesText("Humidity", chamber.wanted.humidity, humidity));
    }
    curves.chart->setAxisRange(Chart::Left, std::min(celsius, humidity) - margin,
                               std::max(celsius, humidity) + margin);
}

} // namespace chamber
