#pragma once

#include "formats/datafile/readdata.h"

#include <span>

namespace formats {

struct TDCIRData {
    float DCIR = 0, LastDCIR = 0;
    float FirstHCDCIR = 0, LastHCDCIR = 0, MeanHCDCIR = 0; // of the running half-cycle
    double HCDCIRSum = 0;
    qint32 HCDCIRCount = 0;
    float V1 = 0, V2 = 0, V3 = 0, I2 = 0, I3 = 0; // at the ends of the last three steps
    double T2 = 0, T3 = 0;
    float Ta = 0;
    quint16 LastStep = 0;
    float LastV = 0, LastI = 0;
    double LastStepTime = 0;

    void beginHalfCycle() // in the middle of a step
    {
        FirstHCDCIR = LastHCDCIR = MeanHCDCIR = 0;
        HCDCIRSum = 0;
        HCDCIRCount = 0;
    }
};

// Finds the DC internal resistance where a procedure discharges at no current, at some for up to a minute,
// and at none again.
class DcirFinder
{
public:
    // Sets the point's DCIR to the last one found. `rows` is ProcArrayStr.
    void take(TTimeData &point, std::span<const StepParamStr> rows, const THeaderData &header)
    {
        if (point.StepNum != DCIRData.LastStep)
            leaveStep(point.RecNum, rows, header);
        DCIRData.LastStep = point.StepNum;
        DCIRData.LastV = float(point.Voltage);
        DCIRData.LastI = float(point.Current);
        DCIRData.LastStepTime = point.StepTime;
        point.DCIR = DCIRData.LastDCIR;
    }

    TDCIRData DCIRData;
    bool tellsOfBadValues = false; // the operator hears, once, of a step value that is no number

private:
    void leaveStep(quint32 RecNum, std::span<const StepParamStr> rows, const THeaderData &header);
    bool checkPulsePattern(quint32 RecNum, std::span<const StepParamStr, 3> steps, const THeaderData &header);
};

} // namespace formats
