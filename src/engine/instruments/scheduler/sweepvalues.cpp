/*
 * Brings the sweep values of the different set-up files into one form, works out the frequency of
 * each point, and judges from the points received whether any is missing. Sweeps run downwards,
 * and distances between points are counted in steps on a logarithmic scale.
 */
#include "engine/instruments/scheduler/sweepvalues.h"

#include "platform/texts/numbers.h"

namespace engine::instruments {

float SweepValues::frequencyAt(int index) const
{
    // From 1000 Hz with one step per decade, index 2 gives 10^(1 - 2) * 1000 / 10 = 10 Hz.
    return float(std::pow(10.0L, 1 - static_cast<long double>(index) / StepPerDec) * InitFreq / 10);
}

bool PointsOfSweep::isFurtherThan(double steps, double from, double to) const
{
    return std::log10(from / to) * m_values.StepPerDec > steps;
}

void PointsOfSweep::add(double hertz)
{
    // A m_last of 0 means that no point has come yet. With one step per decade, 10 Hz after 1000
    // Hz is 2 steps away, more than 1.5, and so a gap.
    m_hasGap |=
        m_last == 0 ? isFurtherThan(0.5, m_values.InitFreq, hertz) : isFurtherThan(1.5, m_last, hertz);
    m_last = hertz;
}

bool PointsOfSweep::areWhole() const
{
    // At one step per decade down to 1 Hz, a last point at 10 Hz is a whole step short and fails.
    return !m_hasGap && m_last != 0 && !isFurtherThan(0.98, m_last, m_values.EndFreq);
}

SweepValues sweepOf(const formats::FraSetupText &text)
{
    return {numberOf(text.InitFreq).value_or(0), numberOf(text.EndFreq).value_or(0),
            numberOf(text.Amplitude).value_or(0) / 1000, text.StepPerDec};
}

SweepValues sweepOf(const formats::ModuLabExperiment &experiment)
{
    return {numberOf(experiment.StartFrequency).value_or(0), numberOf(experiment.EndFrequency).value_or(0),
            numberOf(experiment.AcLevel).value_or(0), experiment.NumPoints};
}

SweepValues sweepOf(const formats::InHouseFraFile &file)
{
    return {file.load.InitFreq, file.load.FinalFreq, file.load.Amplitude, int(file.load.StepsPerDecade)};
}

// The analyzers count in singles.
Result<void> checkSweep(const SweepValues &values, const QString &path)
{
    const auto isSound = [](double value) {
        // A NaN fails both comparisons and is refused too.
        return value >= std::numeric_limits<float>::min() && value <= std::numeric_limits<float>::max();
    };
    if (isSound(values.InitFreq) && isSound(values.EndFreq) && isSound(values.Amplitude)
        && values.StepPerDec > 0)
        return {};
    return failure(
        QString("The frequencies, the amplitude and the steps per decade in \"%1\" must be numbers above 0.")
            .arg(path));
}

std::optional<double> numberOf(QString text)
{
    return platform::parseFloat(text.replace(u',', u'.'));
}

} // namespace engine::instruments
