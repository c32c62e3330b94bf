/*
 * Checks the arithmetic on counters wider than 64 bits and the conversion between sensor readings
 * and temperatures. The first part joins a low word of 64 bits with a high word and decides by the
 * charge whether the high word of an energy can be believed. The second compares the sensor tables
 * with fixed values, converts there and back, and tries inputs outside the tables. The reference
 * values of one test explain limits used in the next two.
 */
#include "formats/sensortables.h"
#include "formats/wideint.h"

#include <gtest/gtest.h>

using namespace formats;

TEST(WideIntegers, CarryAndSignReachTheHighWord)
{
    constexpr quint64 allOnes = ~quint64(0);
    // 2^64 - 1 has more digits than a double holds and rounds to 2^64.
    EXPECT_EQ(Int80PartsToDouble(allOnes, 0), 0x1p64);
    EXPECT_EQ(Int80PartsToDouble(allOnes, 0xFFFF), -1);
    // Bit 15 of the high word is the sign of an 80-bit number, but an ordinary digit in 96 bits,
    // so the same words give -2^79 here and 2^79 below.
    EXPECT_EQ(Int80PartsToDouble(0, 0x8000), -0x1p79);
    EXPECT_EQ(Int96ToDouble({0, 0x8000}), 0x1p79);
    EXPECT_EQ(Int96ToDouble(Negate96({5, 0})), -5);
    // The low words overflow to 0 and carry 1, so the high word is 1 + 1 + 1 = 3.
    EXPECT_TRUE((Add80({allOnes, 1}, {1, 1}) == T80Bit{0, 3}));
    EXPECT_TRUE((Sub80Parts(0, 0, 1, 0) == T80Bit{allOnes, 0xFFFF}));
    EXPECT_TRUE((Sub80({7, 2}, {0, 1}) == T80Bit{7, 1}));
}

TEST(WideIntegers, AnEnergyIsOneThatItsChargeBearsOut)
{
    constexpr quint64 half = quint64(1) << 63;
    // With this charge an energy of 2^63 means an average raw voltage of 50000, which 16 bits can
    // hold. Five times the charge with 3 * 2^63 means 30000.
    constexpr qint64 longCharge = half / 50000, longest = 5 * longCharge;
    const struct {
        qint64 charge;
        T80Bit counter;
        double energy, in80Bits;
    } cases[] = {
        {longCharge, {half, 0}, 0x1p63, 0x1p63},
        {longest, {half, 1}, 0x3p63, 0x3p63},
        {-longCharge, {half, 0xFFFF}, -0x1p63, -0x1p63},
        {-longest, {half, 0xFFFE}, -0x3p63, -0x3p63},
        {1000, {5000, 77}, 5000, 0x4Dp64},
        {longCharge, {half, 0xFFFF}, 0x1p63, -0x1p63},
        {-1000, {quint64(-5000), 0}, -5000, 0x1p64},
        {0, {quint64(-100), 0}, -100, 0x1p64},
    };
    for (const auto &[charge, counter, energy, in80Bits] : cases) {
        for (const int systemType : {0, 1, 2, 3, 4, 5, 6, 7}) {
            // These system types use all 80 bits without asking the charge. The other four types,
            // among them 7, apply the check.
            const bool isWide = systemType == 0 || (systemType >= 4 && systemType <= 6);
            // The comparison allows a few units in the last place, so 2^64 - 5000 passes as 2^64.
            EXPECT_DOUBLE_EQ(std::apply(Int80PartsToDouble, energyIn({charge, counter}, systemType)),
                             isWide ? in80Bits : energy)
                << systemType << ' ' << charge;
        }
    }
}

TEST(SensorTables, HoldTheReferenceValues)
{
    struct Case {
        quint8 type;
        float degrees, reading;
    };
    for (const Case &c : {Case{1, -260, -6.232f},
                          {1, -5, -0.1915f},
                          {1, 100, 4.279f},
                          {1, 390, 20.255f},
                          {2, -260, -6.441f},
                          {2, 105, 4.3025f},
                          {2, 1370, 54.819f},
                          {3, -200, -7.890f},
                          {3, 1190, 68.980f},
                          {4, -200, 18.52f},
                          {4, 100, 138.51f},
                          {4, 850, 390.48f},
                          {5, -10, 0},
                          {5, 10, 0.135f},
                          {5, 1500, 26.729f},
                          {5, 2300, 36.931f}})
        EXPECT_FLOAT_EQ(ThermoTempToVolt(c.degrees, c.type), c.reading) << +c.type << " at " << c.degrees;
}

TEST(SensorTables, ConvertBothWaysOverTheWholeRange)
{
    for (quint8 type = 1; type <= 5; ++type) {
        const SensorTable &table = sensorTable(type);
        // TempLo and TempHi count tens of degrees, and steps of 7 mostly fall between them, where
        // values are interpolated. The upper end is left out, as its reading is not converted
        // back. Type 5 starts at 0 because it reads 0 at -10 as well, from which no negative
        // temperature could be recovered.
        for (int degrees = type == 5 ? 0 : table.TempLo * 10; degrees < table.TempHi * 10; degrees += 7)
            EXPECT_NEAR(ThermoVoltToTemp(ThermoTempToVolt(float(degrees), type), type), degrees, 0.002)
                << +type;
    }
}

TEST(SensorTables, ExtrapolateBelowTheTableAndGiveBackWhatTheyCannotConvert)
{
    // The lowest reading tested above for type 1 is -6.232 at -260 degrees; beyond it the line is
    // continued.
    EXPECT_NEAR(ThermoVoltToTemp(-6.3f, 1), -273.1, 0.05);
    // Unknown types and readings at or above the top come back unchanged, such as 20.255, which is
    // type 1 at 390 degrees. A caller cannot tell such a result from a temperature.
    for (const auto &[reading, type] :
         {std::pair{3.f, 0}, {20.255f, 1}, {25.f, 1}, {-1.f, 5}, {-3.f, 6}, {3.f, 255}})
        EXPECT_EQ(ThermoVoltToTemp(reading, quint8(type)), reading) << type;
    for (const auto &[degrees, type] : {std::pair{25.f, 0}, {-400.f, 2}, {1e30f, 2}, {25.f, 10}})
        EXPECT_EQ(ThermoTempToVolt(degrees, quint8(type)), degrees) << type;
    // NaN equals nothing, itself included, so it needs isnan().
    EXPECT_TRUE(std::isnan(ThermoVoltToTemp(NAN, 2)));
}
