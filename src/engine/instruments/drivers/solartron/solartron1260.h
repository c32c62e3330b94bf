/*
 * Declares the driver that plugs into Solartron by overriding start(), step() and bringToRest(),
 * and that keeps its place in the sweep in plain members from one call to the next. The overrides
 * are private, so callers reach them through the base class.
 */
#pragma once

#include "engine/instruments/drivers/solartron/interface1287.h"
#include "engine/instruments/drivers/solartron/solartron.h"

namespace engine::instruments {

// Unit type 4: a 1260 or 1255 analyzer behind a 1287 interface.
class TSolartronSocket final : public Solartron
{
public:
    using Solartron::Solartron;

    static WindowLook look();

private:
    enum class Model { S1260, S1255 };

    bool start(const SweepFile &file) override;
    Progress step() override;
    bool bringToRest() override;

    bool InitSolartron();
    bool check1287();
    bool identifyAnalyzer();
    bool checkUnit(const QString &query, int silentEvent, int errorEvent, bool mayClear);
    void setUpAnalyzer();
    void startPoint();
    double longestMeasurement() const;
    void ShowTestSetup();

    bool analyzerIsWell();
    bool interfaceIsWell();
    Progress takeReading(std::complex<double> reading);

    SweepFile m_file;
    // Empty until an interface object is put in, so it has to be tested before it is used.
    std::optional<Interface1287> m_1287;
    Model FRAType = Model::S1260;
    int FreqNum = 0;
    float Freq = 0;
    int Range = 1;
    int NoDataCount = 0;
};

} // namespace engine::instruments
