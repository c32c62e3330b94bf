/*
 * Checks the arithmetic behind the curves without any data file: half-cycles are filled in by
 * hand, and each curve must give the value worked out from them. The first cycle has little more
 * than what the ratios and the fade rate of the second one need. Impedance values and the choice
 * of a frequency are checked on records made in the same way.
 */
#include "datamgmt/cycles/catalogue/impedancecurves.h"
#include "datamgmt/cycles/cyclevalues.h"
#include "testing/support.h"

using namespace datamgmt;
using enum CycleCurve;
using formats::THalfCycleData, formats::TModeType;
using testing::ElementsAre;

namespace {

constexpr double near = 1e-6;

// Two cycles. The second is fully filled in.
FileCycles twoCycles()
{
    FileCycles file;
    file.halfCycles = {
        {.HalfCycleNumCalc = 1, .HCMode = TModeType::C, .Capacity = 2, .Energy = 8, .TimeAct = 60},
        {.HalfCycleNumCalc = 2, .HCMode = TModeType::D, .Capacity = 1.6F, .Energy = 5, .TimeAct = 60},
        {.HalfCycleNumCalc = 3,
         .HalfCycleTime = 600,
         .HCMode = TModeType::C,
         .Capacity = 1.5F,
         .MeanV = 3.9F,
         .MeanP = 4,
         .MeanI = 1.1F,
         .MeanR = 3.5F,
         .MeanS = 0.3F,
         .Energy = 6,
         .TimeAct = 90,
         .TimeTot = 120,
         .VStart = 3,
         .VEnd = 4.2F,
         .VEnd1 = 4.1F,
         .VEnd2 = 4,
         .IEnd = 0.5F,
         .PulseRFirst = 0.1F,
         .PulseRMean = 0.2F,
         .PulseRLast = 0.3F},
        {.CycleNumProc = 7,
         .HalfCycleNumCalc = 4,
         .HalfCycleTime = 720,
         .HCMode = TModeType::D,
         .Capacity = 1.2F,
         .MeanV = 3.5F,
         .MeanP = 3,
         .MeanI = 1,
         .MeanR = 3.4F,
         .MeanS = 0.25F,
         .Energy = 4.5F,
         .TimeAct = 72,
         .TimeTot = 100,
         .VStart = 4.1F,
         .VEnd = 2.6F,
         .VEnd1 = 2.8F,
         .VEnd2 = 3,
         .IEnd = 0.5F,
         .PulseRFirst = 0.4F,
         .PulseRMean = 0.5F,
         .PulseRLast = 0.6F,
         .DCIRFirst = 0.01F,
         .DCIRMean = 0.02F,
         .DCIRLast = 0.03F,
         .ACImpFirst = 0.04F,
         .ACImpMean = 0.05F,
         .ACImpLast = 0},
    };
    file.halfCycles.back().VarData[49] = 50;
    // Only the middle entry belongs to both the second cycle and step 3. The first has that step
    // in another cycle, the last has another step in that cycle; taking either would give 9 or 8
    // instead of 0.7.
    file.stepEnds = {{1, 0, 3, 9}, {3, 7, 3, 0.7F}, {4, 7, 2, 8}};
    return file;
}

// Of the second cycle.
std::optional<double> valueOf(CycleCurve curve, CycleOptions options = {.FadeRateInitCyc = 1, .DCResStep = 3},
                              int number = 0)
{
    const FileCycles file = twoCycles();
    CycleValues at(file, options);
    std::optional<double> value;
    // Half-cycles 0 and 1 are the first cycle and are passed over. A half-cycle that lacks the
    // curve keeps what the one before it gave.
    while (at.next())
        value = at.index() < 2 || !at.valueOf(curve, number) ? value : at.valueOf(curve, number);
    return value;
}

} // namespace

TEST(CycleValues, AreThoseOfEachCurve)
{
    // Worked from the fields above: CR1 is (4.2 - 4.1) / 0.5, CF is 1.5 * 3600 / (4.2 - 3) = 4500,
    // Dcoef is 1.5 / 1.6 with the discharge of the first cycle, and FADR is (1 - 1.2 / 1.6) / 2 =
    // 0.125.
    const std::pair<CycleCurve, double> expected[] = {
        {CC, 1.5},       {DC, 1.2},     {CE, 6},       {DE, 4.5},      {CV, 3.9},      {DV, 3.5},
        {CP, 4},         {DP, 3},       {CTT, 120},    {DTT, 100},     {CAT, 90},      {DAT, 72},
        {CV0, 4.2},      {DV0, 2.6},    {CI0, 0.5},    {DI0, 0.5},     {CV1, 4.1},     {DV1, 2.8},
        {CV2, 4},        {DV2, 3},      {CR1, 0.2},    {DR1, 0.4},     {CR2, 0.4},     {DR2, 0.8},
        {Dcoef, 0.9375}, {Deff, 1.2},   {CFPR, 0.1},   {DFPR, 0.4},    {CMPR, 0.2},    {DMPR, 0.5},
        {CLPR, 0.3},     {DLPR, 0.6},   {MCI, 1.1},    {MDI, 1},       {MCR, 3.5},     {MDR, 3.4},
        {MCS, 0.3},      {MDS, 0.25},   {CF, 4500},    {DF, 2880},     {Ccoef, 0.8},   {Ceff, 0.75},
        {FDCIR, 0.01},   {MDCIR, 0.02}, {LDCIR, 0.03}, {FACIMP, 0.04}, {MACIMP, 0.05}, {FADR, 0.125},
        {DCRES, 0.7},
    };
    for (const auto &[curve, value] : expected)
        EXPECT_NEAR(valueOf(curve).value_or(-1), value, 1e-6 * std::max(1.0, value * 3))
            << infoOf(curve).code;
    EXPECT_EQ(valueOf(LACIMP), std::nullopt) << "not measured";
    EXPECT_EQ(valueOf(VARiable, {}, 50), 50);
    EXPECT_EQ(std::size(expected) + 1, cycleCurves().size());
}

TEST(CycleValues, FollowTheOptions)
{
    const CycleOptions specific{.basis = 2, .FadeRateInitCyc = 1, .DCResStep = 3};
    // A basis of 2 halves amounts such as DC and DF, doubles resistances such as DR1, and leaves
    // DV, the ratios and DCRES as they are.
    const std::pair<CycleCurve, double> halved[] = {{DC, 0.6},     {MDS, 0.125},  {DF, 1440},
                                                    {DR1, 0.8},    {FDCIR, 0.02}, {Ccoef, 0.8},
                                                    {FADR, 0.125}, {DCRES, 0.7},  {DV, 3.5}};
    for (const auto &[curve, value] : halved)
        EXPECT_NEAR(valueOf(curve, specific).value_or(-1), value, 1e-3) << infoOf(curve).code;
    // The charge counts against the discharge: (4.5 - 6) over 72 / 60 hours is -1.25.
    EXPECT_NEAR(*valueOf(DP, {.Accumulated = true}), -1.25, near);
    EXPECT_EQ(valueOf(FADR, {.FadeRateInitCyc = 5}), std::nullopt);

    const FileCycles file = twoCycles();
    CycleValues at(file, {.UsePCycle = true, .Accumulated = true});
    for (int i = 0; i < 4; ++i)
        ASSERT_TRUE(at.next());
    // The fourth half-cycle has 7 as its CycleNumProc, where counting would give 2. Its 720
    // minutes are 12 hours.
    EXPECT_EQ(at.valueOf(CycleXQuantity::CycleNumber), 7);
    EXPECT_EQ(at.valueOf(CycleXQuantity::Time), 12);
    EXPECT_FALSE(at.next());
}

TEST(ImpedanceValues, AreThoseOfEachCurve)
{
    const formats::TFRARecord capacitive{.FRAFreq = 1000, .fZreal = 10, .fZImag = -10};
    const formats::TFRARecord inductive{.FRAFreq = 1000, .fZreal = 0, .fZImag = 10};
    // With 2 * pi * 1000 = 6283.19, Cap is 1 / (6283.19 * 10) and Ind is 10 / 6283.19. Mag is the
    // root of 100 + 100.
    EXPECT_NEAR(valueOf(ImpedanceCurve::Cap, capacitive), 15.915494e-6, 1e-11);
    EXPECT_EQ(valueOf(ImpedanceCurve::Ind, capacitive), 0);
    EXPECT_NEAR(valueOf(ImpedanceCurve::Ind, inductive), 1.5915494e-3, 1e-9);
    EXPECT_NEAR(valueOf(ImpedanceCurve::Mag, capacitive), 14.142136, near);
    // On the axes the angle departs from that of atan2: (0, -1) gives 270 instead of -90, (-1, 0)
    // gives 0 instead of 180, and (0, 0) gives 90.
    const std::tuple<double, double, double> angles[] = {{1, -1, -45}, {-1, 1, 135}, {-1, -1, -135},
                                                         {0, -1, 270}, {0, 0, 90},   {-1, 0, 0}};
    for (const auto &[Zr, Zi, angle] : angles)
        EXPECT_NEAR(PhaseAngle(Zr, Zi), angle, near);
}

TEST(ImpedanceValues, AFrequencyChoosesOnePointOfEachSweep)
{
    formats::TImpedData sweep;
    // The sweep falls from 10,000 to 100 Hz with ten points to a decade, so i = 10 is 1000 Hz.
    // 1100 lies between two points, 1000 and 1259, and two are expected for it; 5 is below the
    // lowest and finds none.
    for (int i = 0; i <= 20; ++i)
        sweep.FRARec.push_back({.FRAFreq = float(std::pow(10, 4 - i / 10.0))});
    for (const auto &[text, count] : {std::pair("All", 21), {"1000", 1}, {"1100", 2}, {"5", 0}}) {
        FrequencyChoice choice{QString(text)};
        choice.begin(sweep);
        EXPECT_EQ(std::ranges::count_if(sweep.FRARec, [&](auto &point) { return choice.holds(point); }),
                  count)
            << text;
    }
}
