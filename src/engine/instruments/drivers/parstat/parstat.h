#pragma once

#include "engine/instruments/drivers/outside/analyzer.h"
#include "engine/instruments/drivers/outside/instrumentlibrary.h"
#include "engine/instruments/drivers/parstat/experiment.h"

namespace engine::instruments {

// Unit type 3: a ParSTAT or VersaSTAT, through the library of records/versastatapi.h.
class ParStat final : public Analyzer
{
public:
    ParStat(const UnitContext &context, std::shared_ptr<InstrumentLibrary> library);

    void prepare(const Measurement &measurement) override;
    void beforeSwitching(Switching switching) override;
    void afterSwitching(Switching switching, MuxFault fault, base::Sequence &steps) override;

    void switchOn() override { FindInstrument(); }
    std::optional<SweepOutcome> open() override;
    SweepOutcome sweep() override;
    void StopIT() override;

private:
    struct TFRAParSTATStat {
        bool AutoCurr = false, HasBooster = false, PS4k = false;
    };
    enum class Fetched { All, BadRange, Error };

    void FindInstrument();
    bool OpenParSTAT();
    Result<bool> RunFRATest();
    Result<bool> startExperiment(const SweepFile &file);
    void DumpStartData(const SweepFile &file, const QString &parameters);

    Result<SweepOutcome> follow();
    Result<bool> TestRunning();
    Result<Fetched> ProcessData();
    Result<InstrumentPoint> pointAt(int index, double &CurrentRange);
    void stopForOverload();
    Result<void> Reset();

    void progress(const QString &text); // an empty one clears the line
    void ShowInstrumentError(const QString &text);

    std::shared_ptr<InstrumentLibrary> m_library;
    QString m_dumpFolder; // empty unless Debug.ini asks for it
    bool Connected = false;
    int LastIndex = 0;
    PointsOfSweep m_points;
    double m_currentLimit = 0;  // 0: none
    bool m_mayEndEarly = false; // since the current has come near that limit, or after an overload
    TFRAParSTATStat FRAChanStat;
};

} // namespace engine::instruments
