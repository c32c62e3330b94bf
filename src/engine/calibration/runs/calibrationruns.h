#pragma once

#include "engine/calibration/runs/auxprocessor.h"
#include "engine/calibration/runs/calsheet.h"
#include "engine/calibration/runs/run.h"

// The runs of the calibration window. They leave their constants in the sheet's new values.
namespace engine::calibration {

enum class CalMode { Current, Voltage, ECC, ELC, dsPIC, dsPICVerify };

struct CalRequest {
    CalMode mode = CalMode::Current;
    int range = metrology::fullRange;
    std::array<double, 2> percents{}; // of the low and the high point
    Control control = Control::ConstantOutput;
    double shuntOhms = 1;                // 1: there is none
    std::optional<QString> meterAddress; // without one the operator types the readings
    bool meterHasSecondDisplay = false;
};

// What all of them begin with: meter, channel, and the look at an auxiliary processor.
class CalibrationRun : public Run
{
protected:
    CalibrationRun(Station &station, CalSheet &sheet, AuxProcessor &processor, CalRequest request);

    void refuse(const char *sentence);

    CalSheet &m_sheet;
    AuxProcessor &m_processor;
    const CalRequest m_request;

private:
    void checkProcessor();
};

// Current or voltage. The external controls have no measurement: their runs end at once.
class TwoPointRun final : public CalibrationRun
{
public:
    TwoPointRun(Station &station, CalSheet &sheet, AuxProcessor &processor, CalRequest request);

private:
    void measureCurrent(int index);
    void measureVoltage(int index);
    void useMeter(bool forCurrent);
    // False when both points read the same.
    bool enterCurrentConstants();
    bool enterVoltageConstants();

    metrology::CalPoints CalVals;
};

// "Cal DAC": the output's constants alone, from the channel's own readings into a short.
class DacRun final : public Run
{
public:
    DacRun(Station &station, CalSheet &sheet, const CalRequest &request);

private:
    void measure(metrology::Point &point, int range, double percent);
    void awaitStatus();
    void finish(int range);

    CalSheet &m_sheet;
    metrology::Point m_low, m_high; // from the reading to the DAC word
};

} // namespace engine::calibration
