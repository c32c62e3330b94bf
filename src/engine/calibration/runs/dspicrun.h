#pragma once

#include "engine/calibration/runs/calibrationruns.h"

namespace engine::calibration {

// Compares an auxiliary processor's voltage sense with its DAC at two voltages. Each point is a short test
// with a voltage limit, so that the DAC holds that voltage.
class DsPicRun final : public CalibrationRun
{
public:
    // `verified` gets the differences that a run in the mode dsPICVerify has found.
    DsPicRun(Station &station, CalSheet &sheet, AuxProcessor &processor, CalRequest request,
             std::function<void(const QString &)> verified);
    ~DsPicRun() override { cancel(); }

private:
    bool calibrates() const { return m_request.mode == CalMode::dsPIC; }
    void neutralize();
    void measure(metrology::Point &point, double percent);
    Result<void> StartIt(double LimitV);
    bool followProcedure(metrology::Point &point);
    bool StopIt();
    void finish();
    void windUp() override;

    std::function<void(const QString &)> m_verified;
    std::optional<AuxProcessor::Adjust> m_kept; // to be written back
    metrology::Point m_low, m_high;             // x is the DAC's word, y the sensed one
    QString m_dataFile;                         // of the procedure while it is on the channel
    int m_expectedTicks = 0;
};

} // namespace engine::calibration
