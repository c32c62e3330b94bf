#pragma once

#include "engine/instruments/drivers/outside/analyzer.h"
#include "engine/instruments/drivers/solartron/gpiblink.h"

namespace engine::instruments {

struct TSolartron1470Data {
    double PolarVolt = 0, DCcur = 0;
    double CurrRange = 0; // its full scale in A
    float Freq = 0;
    std::complex<double> impedance;
    double shuntval = 0;
    float VoltMag = 0, CurrMag = 0;
};

// What the two Solartron set-ups do alike: each has an analyzer behind a GPIB converter, and takes one step
// of its sweep on each tick.
class Solartron : public Analyzer
{
public:
    using Analyzer::Analyzer;

    std::optional<SweepOutcome> open() final;
    SweepOutcome sweep() final;
    void StopIT() final;

protected:
    enum class Progress { Running, Complete, Failed };

    virtual bool OpenSolartron();
    virtual void CloseSolartron() { m_gpib.close(); }
    virtual bool start(const SweepFile &file) = 0;
    virtual Progress step() = 0;
    virtual bool bringToRest() = 0; // whether all instruments have heard it

    void startClock();
    void record(const TSolartron1470Data &data);

    GpibLink m_gpib{thread};

private:
    SweepOutcome follow();
    bool RunFRATest();
    quint32 converterAddress() const;
    void CheckPrologixMAC();

    quint64 StartTime = 0, LastTime = 0;
};

} // namespace engine::instruments
