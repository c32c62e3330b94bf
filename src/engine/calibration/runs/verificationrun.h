#pragma once

#include "engine/calibration/runs/run.h"

namespace engine::calibration {

// The meter's adjustment to the ambient temperature.
struct Acal {
    enum { NotPerformed, UnderWay, Performed } state = NotPerformed;
    static constexpr int expectedSeconds = 12;
    int seconds = 0;
    QString temperature;
};

class AcalRun : public Run
{
public:
    AcalRun(Station &station, Acal &acal, const QString &meterAddress);
    ~AcalRun() override;

protected:
    AcalRun(Station &station, Acal &acal);
    void adjustMeter();

    Acal &m_acal;
};

struct VerRequest {
    bool isVoltage = false;
    int range = metrology::fullRange;
    Direction direction = Direction::Charge;
    std::array<double, 3> percents{};
    metrology::Shunt shunt;
    metrology::UncertaintyBudget budget;
    QString meterAddress;
};

// For the low, mid and high point: the meter's average and deviation, the tester's, and the uncertainty.
using VerResults = std::array<std::array<QString, 5>, 3>;

// Compares the channel with the meter at three points.
class VerificationRun final : public AcalRun
{
public:
    VerificationRun(Station &station, Acal &acal, VerResults &results, VerRequest request);

private:
    void measure(int index);
    void ConfigureMeter();
    quint16 rawOf(const Average &average) const
    {
        return m_request.isVoltage ? average.raw.Vin : average.raw.Iin;
    }
    std::array<QString, 5> currentResults() const;
    std::array<QString, 5> voltageResults() const;

    VerResults &m_results;
    const VerRequest m_request;
    quint16 m_lowRaw = 0;
};

} // namespace engine::calibration
