/*
 * Checks that the thermistor equations undo each other, and that a calibrated input gives back its
 * two reference temperatures through inputValue.
 */
#include "metrology/auxiliary/inputs.h"
#include "metrology/auxiliary/thermistors.h"
#include "metrology/auxiliary/twopointfit.h"
#include "records/devices/auxiliary.h"
#include "testing/support.h"

using namespace metrology;

namespace {

TEST(Thermistors, HaveInverseEquations)
{
    // The first pair has D = 0 and takes the three-term form; the second needs the four-term
    // solution.
    for (const auto &[D, C] : {std::pair(0.0, 8.76741e-8), {6e-8, 1e-6}}) {
        const double ohms = ThermistorResistanceSH(D, C, 2.34125e-4, 1.129148e-3, 40);
        EXPECT_NEAR(SteinhartHartTemperature(D, C, 2.34125e-4, 1.129148e-3, ohms), 40, 1e-5);
    }
    EXPECT_NEAR(BetaTemperature(10000, 298.15, 3950, BetaThermistorResistance(10000, 298.15, 3950, -5)), -5,
                1e-9);
}

TEST(AuxiliaryInputs, ReadTheirReferenceTemperaturesOnceTheyAreCalibrated)
{
    struct Case {
        quint16 kind, mode, equation;
        float parallelOhms;
    };
    // Covers a thermocouple, then a thermistor by its own fitted equation, with and without a
    // parallel resistor, and with the other linearisation.
    for (const Case &c :
         {Case{2}, Case{3, 0}, Case{3, 1, 0, 20000}, Case{3, 2, 0, 0}, Case{3, 3, 1, 20000}}) {
        const records::VBAiPanelParam panel{
            .Kind = c.kind,
            .SubType = c.mode,
            .Linearisation = c.equation,
            .Constants = {0, 0, c.parallelOhms, 3950, 298.15f, 10000, 1.129e-3f, 2.341e-4f, 8.775e-8f}};
        const auto input = test::must(fitted(panel, {.Chan = {.TCType = 2}}, {60, 4000}, {10, 20000}));
        // Mode 0 gets the wider tolerance: for the thermistor, its constants are rounded to whole
        // numbers.
        for (const auto &[raw, celsius] : {std::pair(4000, 60), std::pair(20000, 10)})
            EXPECT_NEAR(inputValue(panel, input, raw), celsius, c.mode == 0 ? 0.2 : 0.01) << c.kind << c.mode;
        EXPECT_FALSE(fitted(panel, input, {60, 4000}, {10, 4000}));
        // The drift of 500 exceeds the 160 counts that 1% of the 16000 between the points allows.
        EXPECT_FALSE(fitted(panel, input, {60, 4000}, {10, 20000, 500})) << "it has moved";
    }
}

} // namespace
