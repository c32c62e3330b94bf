#pragma once

#include "engine/instruments/drivers/modulab/testinfo.h"
#include "engine/instruments/drivers/outside/analyzer.h"
#include "engine/instruments/drivers/outside/instrumentlibrary.h"
#include "records/devices/modulabapi.h"

namespace engine::instruments {

// Unit type 6: a ModuLab, through the library of records/modulabapi.h, which runs the experiment's file.
class TModuLabBox final : public Analyzer
{
public:
    TModuLabBox(const UnitContext &context, std::shared_ptr<InstrumentLibrary> library);
    ~TModuLabBox() override { CloseModulab(); }

    void prepare(const Measurement &measurement) override;
    std::optional<SweepOutcome> open() override;
    SweepOutcome sweep() override;
    void StopIT() override;
    void switchOff() override { CloseModulab(); }

private:
    static void onNewResults(void *box, const ModuLabResult *results, qint32 count);

    Result<void> OpenModuLab();
    void CloseModulab();
    bool RunFRATest();
    Result<void> LoadTestInfo();
    void stopExperiment();

    std::shared_ptr<InstrumentLibrary> m_library;
    const bool m_isVirtual;
    const QString TrevikPath;
    QString DataFileName;
    ModuLabInstrument *Instrument = nullptr; // kept from one measurement to the next
    // For the thread on which the results come: the factors of the experiment; null before it is known.
    std::atomic<const formats::ExternalBooster *> m_booster = nullptr;
};

} // namespace engine::instruments
