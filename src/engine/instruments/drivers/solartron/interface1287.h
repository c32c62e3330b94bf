#pragma once

#include "engine/instruments/drivers/outside/sweepfile.h"
#include "engine/instruments/drivers/solartron/gpiblink.h"

namespace engine::instruments {

// Its current ranges count from 1 (2 A) to 8 (200 nA).
inline constexpr int automatic1287Range = 0;
int RangeOf1287Named(const QString &name);
int RangeOf1287ForCurrent(float amperes);
double ShuntOf1287Range(int range);
double FullScaleOf1287Range(int range);

// The commands for the 1287, which holds the cell at its potential or current while the 1260 measures. Each
// function expects that the 1287 is addressed.
class Interface1287
{
public:
    enum class Occasion { Start, Restart };

    Interface1287(GpibLink &link, const SweepFile &file);

    // Before the cell is polarised. False when it gives no voltage.
    bool measureOpenCircuit();
    void setUp(Occasion occasion);
    // The generator's signal is divided by 100 at this input, unless the amplitude is large.
    void chooseInput();
    void polarise();
    void changeRange(int range);
    void Restart1287();
    static void switchOff(GpibLink &link);

    double generatorVolts() const;

    int FixedRange;
    float Vpol = 0;

private:
    bool hasLargeAmplitude() const;
    void setUpPotentiostat(Occasion occasion);
    void setUpGalvanostat();

    GpibLink &m_link;
    const bool m_isGalvanostatic;
    const double AmplitudeI;
    const float DCBiasI; // the file's, negated
    const QString m_bandwidth;
};

} // namespace engine::instruments
