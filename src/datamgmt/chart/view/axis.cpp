/*
 * Gives an axis its limits, ticks, labels and look from the user's settings. apply makes a linear
 * and a logarithmic ticker from them, and setScale hands one to the plot. fit then chooses the
 * limits: it turns to the linear scale where a logarithmic one is impossible, rounds automatic
 * ends to whole steps and has the linear ticker keep that step. The ticker's step also decides how
 * many decimals the labels show.
 */
#include "datamgmt/chart/view/axis.h"

#include "platform/texts/numbers.h"

namespace datamgmt {
namespace {

// GridPenStyle is an index into this table; numbers beyond it give a solid line.
QPen penOf(const TGridStyle &grid)
{
    static constexpr Qt::PenStyle styles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine,
                                              Qt::DashDotDotLine};
    return QPen(printing::toQColor(grid.GridColor), grid.GridWidth,
                grid.GridPenStyle < std::size(styles) ? styles[grid.GridPenStyle] : Qt::SolidLine);
}

// A mask that ends with an optional decimal gets as many as the labels need.
QString maskFor(const QString &mask, double step)
{
    constexpr int mostDecimals = 12;
    const qsizetype point = mask.indexOf(u'.');
    if (point < 0 || !mask.endsWith(u'#') || !(step > 0))
        return mask;
    // The small term keeps a rounding error in the logarithm from adding a decimal to steps such
    // as 0.001.
    int needed = int(std::ceil(-std::log10(step) - 1e-9));
    // A step of 0.0025 has a decimal more than its first digit.
    const double digits = step * std::pow(10, needed);
    needed = std::min(needed + (std::abs(digits - std::round(digits)) > 1e-6), mostDecimals);
    return mask + QString(std::max<qsizetype>(needed - (mask.size() - point - 1), 0), u'#');
}

} // namespace

// Labels in the user's format, at his increment or at one that suits the range.
template<typename Base>
class Ticker : public Base
{
public:
    Ticker(const TAxisSettings &settings, double leastStep) : m_settings(settings), m_leastStep(leastStep) {}

    double stepFor(const QCPRange &range)
    {
        m_kept = {}; // it may have suited another width
        return getTickStep(range);
    }
    // The range was rounded to this step; left alone, the ticker might now choose another.
    void keepStep(const QCPRange &range, double step) { m_kept = {range, step}; }

protected:
    // QCustomPlot asks for the step before the labels, so m_step is set when getTickLabel needs
    // it. The step that fit kept holds only for exactly that range; after a zoom it is chosen
    // anew.
    double getTickStep(const QCPRange &range) override
    {
        if (range == m_kept.first)
            return m_step = m_kept.second;
        m_step = Base::getTickStep(range);
        if (m_leastStep > 0 && range.size() >= m_leastStep) // the base class likes 2.5
            m_step = std::max(std::floor(m_step / m_leastStep), 1.0) * m_leastStep;
        // An increment whose labels would cover each other counts as automatic.
        constexpr int mostTimesDenser = 2;
        // With 5 ticks wanted on a range of 100, an increment must be above 10 to be used. Decades
        // have no fixed increment, so the logarithmic axis ignores it.
        if (!isLogarithmic && !m_settings.AutIncr
            && m_settings.Increment > range.size() / (mostTimesDenser * Base::tickCount()))
            m_step = m_settings.Increment;
        return m_step;
    }
    int getSubTickCount(double) override { return std::clamp(m_settings.MinorTicks, 0, 100); }
    QString getTickLabel(double tick, const QLocale &, QChar, int) override
    {
        constexpr int digits = 6;
        constexpr double smallest = 1e-3;
        // The user's mask may have too few decimals for small decades and would show them as 0.
        if (isLogarithmic && std::abs(tick) < smallest)
            return platform::localized(platform::formatGeneral(tick, digits));
        // A step of 1 adds no decimals, so a logarithmic axis uses the mask as it is.
        return platform::shownNumber(maskFor(m_settings.Format.Numeric, isLogarithmic ? 1 : m_step), tick);
    }

private:
    static constexpr bool isLogarithmic = std::is_same_v<Base, QCPAxisTickerLog>;

    const TAxisSettings m_settings;
    const double m_leastStep;
    double m_step = 0;
    std::pair<QCPRange, double> m_kept;
};

Axis::Axis(QCPAxisRect *parent, AxisType type) : QCPAxis(parent, type)
{
    grid()->setZeroLinePen(Qt::NoPen);
    grid()->setAntialiased(false);
    setTickLengthIn(0);
    setTickLengthOut(5);
    setSubTickLengthIn(0);
    setSubTickLengthOut(2);
    // Creates both tickers, which setTickCount and fit use without a check.
    apply({}, DefaultChartFont);
}

Axis::~Axis() = default;

void Axis::apply(const TAxisSettings &settings, const TFont &labelFont, double leastStep)
{
    // The new tickers would start with their own default, so the number that suits the plot's size
    // is carried over; 5 serves the first call, from the constructor.
    const int tickCount = m_linear ? m_linear->tickCount() : 5;
    m_settings = settings;
    m_leastStep = leastStep;
    m_linear.reset(new Ticker<QCPAxisTicker>(settings, leastStep));
    m_logarithmic.reset(new Ticker<QCPAxisTickerLog>(settings, leastStep));
    setTickCount(tickCount);
    // Must follow the making of the tickers, since until then the plot still holds the former one.
    setScale(settings.LogAxis);
    setLabelFont(chartFont(settings.Font));
    setLabelColor(printing::toQColor(settings.Font.Color));
    setTickLabelFont(chartFont(labelFont));
    setTickLabelColor(printing::toQColor(labelFont.Color));
    grid()->setVisible(settings.GridStyle.GridON);
    grid()->setPen(penOf(settings.GridStyle));
}

void Axis::setScale(bool isLogarithmic)
{
    setScaleType(isLogarithmic ? stLogarithmic : stLinear);
    if (isLogarithmic)
        setTicker(m_logarithmic);
    else
        setTicker(m_linear);
}

void Axis::setTickCount(int count)
{
    m_linear->setTickCount(count);
    m_logarithmic->setTickCount(count);
}

// The strip that the axis takes up beside the plot, reaching 3 pixels across its line. For a left
// axis with a room of 40 and no offset at a plot that starts at 60, it runs from 20 to 63.
QRectF Axis::ground()
{
    constexpr int reach = 3;
    const QRectF plot = axisRect()->rect();
    const double depth = room() + reach;
    switch (axisType()) {
    case atLeft:
        return {plot.left() - offset() - room(), plot.top(), depth, plot.height()};
    case atRight:
        return {plot.right() + offset() - reach, plot.top(), depth, plot.height()};
    default:
        return {plot.left(), plot.bottom() + offset() - reach, plot.width(), depth};
    }
}

// Sets the range from the extent of the values and the limits the user fixed. Without values it
// starts from 0 to 1. `nearly` is a part of a step or decade: a value that misses a round number
// by less counts as being on it, so 4.0000002 doesn't push the end from 4 to 6 at a step of 2.
void Axis::fit(std::optional<QCPRange> values, std::optional<QCPRange> positiveValues)
{
    constexpr double nearly = 1e-3; // many values come from four-byte numbers
    const auto withSettings = [this](std::optional<QCPRange> extent) {
        QCPRange range = extent.value_or(QCPRange(0, 1));
        const bool isFixed = !m_settings.MinAuto && !m_settings.MaxAuto;
        if (!m_settings.MinAuto)
            range.lower = isFixed ? std::min(m_settings.Min, m_settings.Max) : m_settings.Min;
        if (!m_settings.MaxAuto)
            range.upper = m_settings.Max;
        return range;
    };
    if (m_settings.LogAxis) {
        QCPRange range = withSettings(positiveValues);
        // A logarithm needs positive limits, and a fixed one may be zero or negative; then the
        // linear scale below takes over.
        const bool isPossible = positiveValues && range.lower > 0 && range.upper > range.lower;
        setScale(isPossible);
        if (isPossible) {
            // Ends go to full decades only if the range spans at least one: 3 to 450 becomes 1 to
            // 1000, while 3 to 20 stays, as it would mostly show empty space.
            const bool hasDecades = range.upper >= 10 * range.lower;
            if (hasDecades && m_settings.MinAuto)
                range.lower = std::pow(10, std::floor(std::log10(range.lower) + nearly));
            if (hasDecades && m_settings.MaxAuto)
                range.upper = std::pow(10, std::ceil(std::log10(range.upper) - nearly));
            return setRange(range);
        }
    }

    QCPRange range = withSettings(values);
    if (!(range.upper > range.lower)) {
        // An end that the user fixed stays.
        const double size = std::max({std::abs(range.lower) * 0.1, 1e-6, m_leastStep});
        if (m_settings.MaxAuto)
            range.upper = range.lower + size;
        else if (m_settings.MinAuto)
            range.lower = range.upper - size;
        if (m_settings.MinAuto == m_settings.MaxAuto)
            range = {range.lower - size, range.upper + size};
    }
    const double step = m_linear->stepFor(range);
    // At a step of 2, automatic ends of 0.5 and 9.3 become 0 and 10; fixed ends aren't rounded.
    if (m_settings.MinAuto)
        range.lower = std::floor(range.lower / step + nearly) * step;
    if (m_settings.MaxAuto)
        range.upper = std::ceil(range.upper / step - nearly) * step;
    // Takes the very range that setRange gets, since the ticker compares the two for equality.
    m_linear->keepStep(range, step);
    setRange(range);
}

} // namespace datamgmt
