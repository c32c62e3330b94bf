#include "engine/base/stores/procstore.h"
#include "engine/customer/tests/customerbench.h"
#include "engine/customer/vesk/calcnote.h"
#include "engine/customer/vesk/measuring.h"
#include "engine/customer/vesk/results.h"
#include "engine/link/readings/conversions.h"
#include "records/procedures/stepparam.h"

using namespace engine;
using namespace engine::customer::vesk;
using namespace test;
using records::VBchInfoType;

namespace {

TEST(CalcNotes, AreReadWithoutTheirBlanks)
{
    const CalcNote note = *parseCalcNote(R"(CALC::VAUX_EXT ( 1/2 , /3, x/y,, "1-3,7" , j12, s ) more)");
    EXPECT_EQ(std::tuple(note.cycles, note.jumpStep, note.stops, note.sums),
              std::tuple("1-3,7", 12, false, false));
    EXPECT_EQ(std::tuple(note.limits[0].lower, note.limits[1].lower, note.limits[1].upper),
              std::tuple(1, std::nullopt, 3));
    EXPECT_FALSE(note.limits[0].areBrokenBy(2));
    EXPECT_TRUE(note.limits[2].areBrokenBy(2'000'001));
    EXPECT_TRUE(parseCalcNote("CALC::VOLTAGE(3.1V,4.2 V)")->limits[0].areBrokenBy(4.3F));
    EXPECT_FALSE(parseCalcNote("CALC::ESR(0,1,all,J128)")->jumpStep);
    EXPECT_FALSE(parseCalcNote(" CALC::ESR(0,1)") || parseCalcNote("CALC::ESR"));
}

constexpr quint16 fifth = 65535 / 5; // a volt, and an ampere

struct Measuring : testing::Test {
    Measuring()
    {
        bench.initialize();
        bench.setState(0, records::ChannelState::Active);
    }

    // Ten seconds of discharge with 1 A, from 4 V to 2 V, on a cell whose capacitances add up to 4 F.
    QStringList resultOf(const char *note, const VBchInfoType &next)
    {
        noteFirstStep(note);
        station.VESKTestData[0] = {.Time_Stamp = 1, .measured = {.Dis_Cap = {4, 2}}};
        for (const VBchInfoType &point : {first, last, next})
            followDataPoint(station, 0, point);
        return resultRow(station, 0);
    }

    static void noteFirstStep(const char *note)
    {
        base::procRows(0).legacy.assign(3, {});
        platform::setField(base::procRows(0).legacy[1].Listing, QString(note));
    }

    Bench bench{linkedApi()};
    Station station;
    VBchInfoType first{.RF1 = 2, .cycle = 2, .current = fifth, .voltage = 4 * fifth};
    VBchInfoType last{.RF1 = 2,
                      .cycle = 1 << 24 | 2, // with an alarm input
                      .current = fifth,
                      .voltage = 2 * fifth,
                      .test_time = 1000,
                      .amp_ticks = 1000 * fifth};
};

TEST_F(Measuring, EachQuantityIsShownAndJudgedInItsUnit)
{
    enum Column {
        Voltage = 1,
        FirstAux = 2,
        SecondAux = 3,
        ChgCap = 6,
        Esr = 9,
        InjLkg = 10,
        SdLkg = 11,
        Fail = 13
    };
    const VBchInfoType resting{.RF1 = 4, .Step = 1, .voltage = 3 * fifth};
    const VBchInfoType unchanged{.RF1 = 2, .Step = 1, .current = fifth, .voltage = 2 * fifth};
    const struct {
        const char *note;
        VBchInfoType next;
        int column;
        std::optional<double> shown;
        const char *failure;
    } cases[] = {{"CALC::VOLTAGE(2,2,all)", resting, Voltage, 2, ""},
                 {"CALC::VOLTAGE(3,4,all,,S)", resting, Voltage, {}, "VOLTAGE"},
                 {"CALC::VOLTAGE(3,4,3-9)", resting, Voltage, {}, ""},
                 {"CALC::CHG_CAP(6,9,2)", resting, ChgCap, 5, "CHG_CAP"},
                 {"CALC::ESR(999,1001,all)", resting, Esr, 1000, ""},
                 {"CALC::ESR(0,50,all)", unchanged, Esr, -1000, "ESR"},
                 {"CALC::INJ_LKG(0,2,all)", resting, InjLkg, 1e6, "INJ_LKG"},
                 {"CALC::SD_LKG(0,,all)", resting, SdLkg, 8e5, ""},
                 {"CALC::VAUX(1,2,all)", resting, SecondAux, 0, "VAUX"},
                 {"CALC::VAUX_EXT(,1/,,,all)", resting, FirstAux, {}, "VAUX"}};
    for (const auto &c : cases) {
        const QStringList row = resultOf(c.note, c.next);
        EXPECT_EQ(row[c.column].isEmpty(), !c.shown) << c.note;
        EXPECT_NEAR(row[c.column].toDouble(), c.shown.value_or(0), 1e-5 * std::abs(c.shown.value_or(0)))
            << c.note;
        EXPECT_EQ(row[Fail], c.failure) << c.note;
    }
}

TEST_F(Measuring, AStepThatEndedBeforeTheProgramBeganIsNotJudged)
{
    noteFirstStep("CALC::VOLTAGE(3,4,all,T)");
    followDataPoint(station, 0, {.RF1 = 2, .Step = 1, .voltage = 4 * fifth});
    EXPECT_EQ(station.VESKTestData[0].Fail, "");
}

TEST_F(Measuring, TheImpedanceIsTheDropThatTheSettledSamplesLeadBackTo)
{
    last.RF1 = 27;
    last.aux_data.AsWords[20] = 4 * fifth;
    for (int sample = 3; sample < 20; ++sample)
        last.aux_data.AsWords[20 - sample] = quint16(3 * fifth - 100 * sample);
    resultOf("CALC::AC_IMP(,,all)", {.Step = 1});
    EXPECT_NEAR(station.VESKTestData[0].measured.AC_IMP.sum, 1, 1e-5);
}

} // namespace
