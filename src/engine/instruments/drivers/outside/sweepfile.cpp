#include "engine/instruments/drivers/outside/sweepfile.h"

#include "platform/files/files.h"
#include "platform/texts/numbers.h"

namespace engine::instruments {

float SweepValues::frequencyAt(int index) const
{
    return float(std::pow(10.0L, 1 - static_cast<long double>(index) / StepPerDec) * InitFreq / 10);
}

QString SweepFile::rangeName() const
{
    return Range.isEmpty() ? "AUTO" : Range.toUpper().remove(u' ');
}

std::optional<double> numberOf(QString text)
{
    return platform::parseFloat(text.replace(u',', u'.'));
}

std::optional<SweepFile> readSweepFile(const QString &path)
{
    const Result<QByteArray> content = platform::readFile(path);
    if (!content)
        return std::nullopt;
    const Result<formats::FraFile> file = formats::parseFraFile(*content);
    const auto *found = file ? std::get_if<formats::FraSetupText>(&*file) : nullptr;
    const formats::FraSetupText text = found ? *found : formats::FraSetupText();
    return SweepFile{text,
                     path,
                     {numberOf(text.InitFreq).value_or(0), numberOf(text.EndFreq).value_or(0),
                      numberOf(text.Amplitude).value_or(0) / 1000, text.StepPerDec}};
}

// The analyzers count in singles.
Result<void> checkSweep(const SweepValues &values, const QString &path)
{
    const auto isSound = [](double value) {
        return value >= std::numeric_limits<float>::min() && value <= std::numeric_limits<float>::max();
    };
    if (isSound(values.InitFreq) && isSound(values.EndFreq) && isSound(values.Amplitude)
        && values.StepPerDec > 0)
        return {};
    return failure(
        QString("The frequencies, the amplitude and the steps per decade in \"%1\" must be numbers above 0.")
            .arg(path));
}

} // namespace engine::instruments
