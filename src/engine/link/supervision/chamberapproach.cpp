/*
 * Judges from look to look whether a chamber still gets nearer to its set point, and words a
 * sentence for the operator when it doesn't. Temperature and humidity are made comparable by
 * dividing each distance by its own tolerance, and the greater one counts. The nearest distance so
 * far and the looks since then are kept in the object, so a new set point needs a fresh one.
 */
#include "engine/link/supervision/chamberapproach.h"

#include "platform/texts/numbers.h"
#include "records/system.h"

namespace engine::link {
namespace {

// Both are exceeded before anything is told: the 10th look in a row without an answer, the 61st
// without progress.
constexpr int silentAfter = 9, standsAfter = 60; // looks

struct Lack {
    QString unit;
    float actual = 0, wanted = 0;
    float closeBy = 1; // passes for reached

    float size() const { return std::abs(actual - wanted) / closeBy; }
    QString text(float value) const { return platform::formatFixed(value, 1) + unit; }
};

// Humidity is left out where the chamber tells none: the operator knows of that.
Lack greatestLack(const records::TEVChamberStatus &chamber)
{
    // A step without a temperature leaves -500 in SetTemp, which falls below this and yields an
    // empty Lack of size 0.
    constexpr float noTemperature = -273;
    const Lack temperature =
        chamber.SetTemp > noTemperature ? Lack{" °C", chamber.ActTemp, chamber.SetTemp, 2} : Lack{};
    const Lack humidity = chamber.SetHum >= 0 && chamber.ActHum >= 0
                              ? Lack{" % humidity", chamber.ActHum, chamber.SetHum, 5}
                              : Lack{};
    // 21 °C for 25 °C is 4 / 2 = 2, and 40 % for 55 % is 15 / 5 = 3, so humidity is told. A tie
    // goes to temperature.
    return humidity.size() > temperature.size() ? humidity : temperature;
}

} // namespace

QString ChamberApproach::look(int number, const records::TEVChamberStatus &chamber)
{
    constexpr float progress = 0.05f; // less is noise
    ++m_looks;
    if (chamber.ReadTime == 0)
        return m_looks > silentAfter ? QString("Chamber %1 does not answer").arg(number) : QString();
    const Lack lack = greatestLack(chamber);
    // Compared with the best so far, not with the last look: swinging to and fro is no progress,
    // while slow creeping adds up until it exceeds 0.05, which is 0.1 °C. The first look passes,
    // since m_nearest starts at infinity.
    if (lack.size() < m_nearest - progress) {
        m_nearest = lack.size();
        m_looks = 0;
    }
    if (m_looks <= standsAfter || lack.size() == 0)
        return {};
    return QString("Chamber %1 has %2 and comes no closer to %3")
        .arg(number)
        .arg(lack.text(lack.actual), lack.text(lack.wanted));
}

} // namespace engine::link
