#include "editors/waveform/windows/plotpanel.h"

#include "platform/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/views/chart.h"

#include <QGridLayout>
#include <QShortcut>

namespace waveform {
namespace {

constexpr QColor lime(0, 255, 0);

// A curve of steps; where the levels are of another mode it has a gap.
class StepCurve
{
public:
    explicit StepCurve(std::size_t levels) { m_points.reserve(2 * levels); }

    void add(const TQWFStep &level, double value)
    {
        m_points.emplace_back(level.Time, value);
        m_points.emplace_back(level.Time + level.Duration, value);
        m_open = true;
    }
    void leave(double time)
    {
        if (m_open)
            m_points.emplace_back(time, std::numeric_limits<double>::quiet_NaN());
        m_open = false;
    }
    const std::vector<QPointF> &points() const { return m_points; }

private:
    std::vector<QPointF> m_points;
    bool m_open = false;
};

} // namespace

PlotPanel::PlotPanel()
    : m_title(widgets::label("ChartTitle", "Waveform")),
      m_chart(new widgets::Chart("WFChart")),
      m_dischargeNegative(widgets::checkBox("DischNegCB", "Plot discharge negative", true))
{
    using widgets::Chart;
    m_title->setAlignment(Qt::AlignCenter);
    m_chart->setAxisTitle(Chart::Bottom, "Time / [s]");
    m_chart->setAxisTitle(Chart::Left, "Current / [A]");
    m_chart->setAxisTitle(Chart::Right, "Power / [W]");
    m_current = m_chart->addCurve({.legend = "Current", .color = Qt::red, .axis = Chart::Left});
    m_power = m_chart->addCurve({.legend = "Power", .color = lime, .axis = Chart::Right});
    connect(m_dischargeNegative, &QCheckBox::clicked, this, [this] {
        if (m_levels)
            PlotWaveform(*m_levels);
    });

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_title);
    layout->addWidget(m_chart, 1);
    QWidget *axes =
        widgets::row({axisBox("Time", Chart::Bottom, false), axisBox("Current", Chart::Left, true),
                      axisBox("Power", Chart::Right, true), widgets::stretch});
    layout->addWidget(widgets::group("Plot options", widgets::column({m_dischargeNegative, axes})));
    scaleAxes();
}

QWidget *PlotPanel::axisBox(const QString &name, int axis, bool minIsAutomatic)
{
    auto &options = *m_axes.emplace_back(std::make_unique<AxisOptions>(
        AxisOptions{axis, axisEnd(name + "Min", minIsAutomatic), axisEnd(name + "Max", true)}));
    auto *content = new QWidget;
    auto *grid = new QGridLayout(content);
    grid->setContentsMargins({});
    for (int row = 0; AxisEnd * end : {&options.min, &options.max}) {
        grid->addWidget(widgets::label(end->field->objectName() + "Label", row == 0 ? "Min" : "Max"), row, 0);
        grid->addWidget(end->field, row, 1);
        grid->addWidget(end->automatic, row++, 2);
        connect(end->automatic, &QCheckBox::clicked, this, &PlotPanel::scaleAxes);
        connect(end->field, &QLineEdit::editingFinished, this, [this, end] { takeEnd(*end); });
        auto *takeBack = new QShortcut(Qt::Key_Escape, end->field);
        takeBack->setContext(Qt::WidgetShortcut);
        connect(takeBack, &QShortcut::activated, end->field, [end] { end->field->setText(end->text); });
    }
    return widgets::group(name + " axis", content);
}

PlotPanel::AxisEnd PlotPanel::axisEnd(const QString &name, bool isAutomatic)
{
    constexpr int digits = 8;
    QLineEdit *field = widgets::textField(name + "Edit", "0");
    field->setFixedWidth(field->fontMetrics().horizontalAdvance(QString(digits, u'0')));
    return {field, widgets::checkBox(name + "AutoCB", "Auto", isAutomatic)};
}

void PlotPanel::takeEnd(AxisEnd &end)
{
    const QString typed = end.field->text();
    if (typed == end.text)
        return;
    if (numberIn(typed)) {
        end.text = typed;
        return scaleAxes();
    }
    end.field->setText(end.text);
    platform::notify({.text = "Invalid input"});
}

void PlotPanel::scaleAxes()
{
    for (const auto &options : m_axes) {
        const auto &[axis, min, max] = *options;
        const auto unless = [](const AxisEnd &end, double value) {
            return end.automatic->isChecked() ? std::nullopt : std::optional(value);
        };
        m_chart->setAxisRange(axis, unless(min, min.value()),
                              unless(max, std::max(min.value(), max.value())));
    }
}

void PlotPanel::setTitle(const QString &title)
{
    m_title->setText(title);
}

void PlotPanel::PlotWaveform(const Levels &levels)
{
    m_levels = &levels;
    StepCurve current(levels.size()), power(levels.size());
    for (const TQWFStep &level : levels) {
        const bool isBelow = level.LevelType != 'C' && m_dischargeNegative->isChecked();
        const double value = isBelow ? -double(level.ModeValue) : double(level.ModeValue);
        for (const auto &[mode, curve] : {std::pair('I', &current), {'P', &power}}) {
            if (level.Mode == mode)
                curve->add(level, value);
            else
                curve->leave(level.Time);
        }
    }
    for (const auto &[id, curve] : {std::pair(m_current, &current), {m_power, &power}}) {
        m_chart->clear(id);
        m_chart->append(id, curve->points());
    }
}

} // namespace waveform
