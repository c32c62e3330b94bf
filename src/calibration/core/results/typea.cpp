/*
 * Keeps repeated readings and their statistics for each channel in TA.cfg, and exports them as
 * text. enterTypeA fills one point of a TypeAPoints, storeTypeA puts the finished points of tester
 * and meter into the channel's record, and exportTypeA reads all records back. Storing and
 * exporting share one index order, verification type, mode and range, where mode 0 is discharge
 * and range 0 the voltage.
 */
#include "calibration/core/results/typea.h"

#include "formats/config/recordfile.h"
#include "metrology/uncertainty.h"
#include "platform/files/files.h"
#include "platform/texts/numbers.h"

namespace calibration {
namespace {

QString pathOf(const Tester &tester)
{
    return tester.paths().inSystem("TA.cfg");
}

QByteArray valueText(double value)
{
    return platform::shownNumber(u"0.000000E+00", value).toLatin1();
}

// They end with two zeros in a row.
QByteArray readingsText(std::span<const float> readings)
{
    QByteArray text;
    for (bool wasZero = false; const float reading : readings) {
        text += '\t' + valueText(reading);
        // The exchange must come first, since it also remembers this reading for the next round.
        // 1.5, 0, 1.6, 0, 0 is written in full and ends there; the single zero doesn't stop it.
        if (std::exchange(wasZero, reading == 0) && reading == 0)
            break;
    }
    return text;
}

void addLines(QByteArray &text, int channel, std::size_t type, const TTypeAUnc::Half &half)
{
    for (std::size_t range = 0; range <= fullRange; ++range) {
        for (std::size_t point = 0; point < 3; ++point) {
            for (std::size_t mode = 0; mode < 2; ++mode) {
                const TypeAPoints &points = half[type][mode][range];
                // The label takes type 0 for before calibration, so it relies on the values of
                // VerifyType that storeTypeA uses as an index.
                text += QString("%1\t%2\t%3\t%4\t%5\t")
                            .arg(type == 0 ? "Pre-Cal" : "PostCal")
                            .arg(channel + 1)
                            .arg(range == 0 ? "V" : QString::number(range))
                            .arg(point + 1)
                            .arg(mode == 0 ? "Dchg" : "Chg")
                            .toLatin1()
                        + valueText(points.resolution[point]) + '\t' + valueText(points.average[point]) + '\t'
                        + valueText(points.deviation[point]) + readingsText(points.readings[point]) + "\r\n";
            }
        }
    }
}

} // namespace

void enterTypeA(TypeAPoints &points, std::size_t index, double resolution, std::span<const double> readings)
{
    // The statistics cover all readings, even those that find no room in the record below.
    const metrology::Statistics statistics = metrology::statisticsOf(readings);
    points.resolution[index] = resolution;
    points.average[index] = float(statistics.average);
    points.deviation[index] = statistics.deviation;
    std::span stored(points.readings[index]);
    // Without the zeros, a shorter series would leave the tail of an earlier one behind it, and
    // readingsText would find no end mark.
    std::ranges::fill(stored, 0.f);
    std::ranges::transform(readings.first(std::min(readings.size(), stored.size())), stored.begin(),
                           [](double reading) { return float(reading); });
}

Result<void> storeTypeA(const Tester &tester, VerifyType type, const Target &target,
                        const TypeAPoints &ofTester, const TypeAPoints &ofMeter)
{
    return formats::updateRecords<TTypeAUnc>(
        pathOf(tester), {target.channel, 1}, [&](int, TTypeAUnc &stored) {
            const auto verifyType = std::size_t(type), mode = std::size_t(target.charges),
                       range = std::size_t(target.range);
            // Tester and meter are set together, so that both halves describe the same
            // verification. The record's other entries stay as they were.
            stored.Tester[verifyType][mode][range] = ofTester;
            stored.Meter[verifyType][mode][range] = ofMeter;
        });
}

Result<void> exportTypeA(const Tester &tester, const QString &path)
{
    std::vector<TTypeAUnc> channels(std::size_t(tester.channelCount()));
    const auto read = formats::readRecords<TTypeAUnc>(
        pathOf(tester), tester.channelCount(),
        [&](int channel, const TTypeAUnc &stored) { channels[std::size_t(channel)] = stored; });
    // Nothing is written after a failed read, so earlier exports stay untouched.
    if (!read)
        return read;
    // The meter's text starts as a copy of the tester's and so must be declared after it to get
    // the titles.
    QByteArray ofTester = "VerType\tChn\tRng\tPnt\tMode\tResolution\tAverage  \tStdDeviation\tReadings\r\n",
               ofMeter = ofTester;
    for (std::size_t type = 0; type < 2; ++type) {
        for (int channel = 0; channel < tester.channelCount(); ++channel) {
            addLines(ofTester, channel, type, channels[std::size_t(channel)].Tester);
            addLines(ofMeter, channel, type, channels[std::size_t(channel)].Meter);
        }
    }
    // The path is only the beginning of both names. The meter's file is written only once the
    // tester's has succeeded.
    return platform::replaceFile(path + " - Tester.txt", ofTester).and_then([&] {
        return platform::replaceFile(path + " - Meter.txt", ofMeter);
    });
}

} // namespace calibration
