/*
 * Checks the readers of half-cycles and spectra against small files put together in the legacy,
 * the NG and the indexed format. Where a file grows or the reading is cancelled, the outcome is
 * compared with that of a fresh reader, since both must end with the same content. The legacy
 * files here deliver a half-cycle only once something has ended it, which is why the expected
 * lists leave out a discharge at the very end.
 */
#include "datamgmt/cycles/cyclevalues.h"
#include "datamgmt/cycles/files/filespectra.h"
#include "formats/tests/indexed/indexedfile.h"
#include "formats/tests/legacy/legacyfile.h"
#include "formats/tests/ng/ngfile.h"

using namespace datamgmt;
using testing::ElementsAre;
namespace legacy = test::legacy;

namespace {

const GoOn always = [](int) { return true; };

// A cycle of six records, with 2 V less and 1 A more in step 3 than in step 1.
void addCycle(legacy::FileBuilder &file, int cycle)
{
    const int first = 6 * cycle;
    for (int i = 0; i < 6; ++i) {
        const bool charge = i < 3;
        file.add({.number = first + i + 1,
                  .mode = charge ? 1 : 2,
                  .step = charge ? 1 : 3,
                  .cycle = cycle,
                  .seconds = 60.0 * (first + i),
                  .volts = charge ? 5.0 : 3.0,
                  .amps = charge ? 1.0 : 2.0,
                  .ampHours = 0.1 * (i % 3 + 1)});
    }
}

std::vector<int> recordsOf(const FileCycles &cycles)
{
    std::vector<int> records;
    for (const formats::THalfCycleData &halfCycle : cycles.halfCycles)
        records.push_back(int(halfCycle.RecNum));
    return records;
}

} // namespace

TEST(FileCycles, FollowTheTestThroughItsEndAndARestart)
{
    legacy::FileBuilder file;
    addCycle(file, 0);
    FileCyclesReader reader(file.save());
    ASSERT_TRUE(reader.readOn(true, always).value());
    // Records 4 to 6 are a discharge that may still go on, so it is not in the list yet.
    EXPECT_THAT(recordsOf(reader.cycles()), ElementsAre(3));

    addCycle(file, 1);
    file.add({.number = 13, .mode = 7, .step = 5, .endCode = 193}).save();
    ASSERT_TRUE(reader.readOn(true, always).value());
    EXPECT_THAT(recordsOf(reader.cycles()), ElementsAre(3, 6, 9, 12));

    // The restart goes on with the discharge that had ended at record 12, so the half-cycle
    // already taken is void and now ends at 14.
    file.section().add({.number = 14, .mode = 2, .step = 3, .cycle = 1}).records(15, 15).save();
    ASSERT_TRUE(reader.readOn(true, always).value());
    EXPECT_THAT(recordsOf(reader.cycles()), ElementsAre(3, 6, 9, 14));

    FileCyclesReader fresh(reader.name());
    ASSERT_TRUE(fresh.readOn(true, always).value());
    EXPECT_EQ(recordsOf(fresh.cycles()), recordsOf(reader.cycles()));
    EXPECT_EQ(fresh.cycles().stepEnds.size(), reader.cycles().stepEnds.size());
}

TEST(FileCycles, TheResistanceAtTheEndOfAStepBelongsToItsCycle)
{
    legacy::FileBuilder file;
    for (int cycle = 0; cycle < 3; ++cycle)
        addCycle(file, cycle);
    FileCyclesReader reader(file.save());
    // Without step ends first: the second call then has to go through the points from the
    // beginning, although the half-cycles are already there.
    ASSERT_TRUE(reader.readOn(false, always).value());
    EXPECT_TRUE(reader.cycles().stepEnds.empty());
    ASSERT_TRUE(reader.readOn(true, always).value());
    for (const int step : {1, 3}) {
        std::vector<double> found;
        // Step 1 ends in the charge, yet its resistance is asked for at the discharge. Three
        // cycles give two values, as the last discharge is still open.
        for (CycleValues at(reader.cycles(), {.DCResStep = step}); at.next();) {
            if (!at.isCharge())
                found.push_back(at.valueOf(CycleCurve::DCRES).value_or(-1));
        }
        // From a charge of 1 A to a discharge of 2 A: 2 V for 3 A.
        EXPECT_THAT(found, ElementsAre(testing::DoubleNear(2 / 3., 1e-3), testing::DoubleNear(2 / 3., 1e-3)))
            << step;
    }
}

TEST(FileCycles, AChargeWithoutARestHasNoVoltageOfOne)
{
    FileCycles cycles;
    // CR1 is (4.2 - 4.1) / 1 = 0.1. The second charge leaves VEnd1 unset, which must give no value
    // at all rather than 0 V and a resistance of 4.2.
    cycles.halfCycles = {{.HCMode = formats::TModeType::C, .VEnd = 4.2F, .VEnd1 = 4.1F, .IEnd = 1},
                         {.HCMode = formats::TModeType::C, .VEnd = 4.2F, .IEnd = 1}};
    CycleValues at(cycles, {});
    ASSERT_TRUE(at.next());
    EXPECT_NEAR(at.valueOf(CycleCurve::CV1).value(), 4.1, 1e-6);
    EXPECT_NEAR(at.valueOf(CycleCurve::CR1).value(), 0.1, 1e-6);
    ASSERT_TRUE(at.next());
    EXPECT_FALSE(at.valueOf(CycleCurve::CV1));
    EXPECT_FALSE(at.valueOf(CycleCurve::CR1));
}

TEST(FileCycles, AStepWithTheCurrentOfTheNextTellsNoResistance)
{
    legacy::FileBuilder file;
    file.add({.number = 1, .step = 1, .volts = 3.5, .amps = 1.1});
    // The voltage changes by 0.1 V but the current does not change, so 0 stands for no resistance
    // and nothing is divided by zero.
    file.add({.number = 2, .step = 3, .volts = 3.6, .amps = 1.1});
    FileCyclesReader reader(file.save());
    ASSERT_TRUE(reader.readOn(true, always).value());
    ASSERT_EQ(reader.cycles().stepEnds.size(), 1U);
    EXPECT_EQ(reader.cycles().stepEnds[0].resistance, 0);
}

// From a charge of 1 A to a discharge of 2 A: 0.6 V for 3 A.
TEST(FileCycles, KnowTheDischargeOfAnNgDriveCycle)
{
    const auto file = test::NgFile()
                          .point({.number = 1,
                                  .mode = 1,
                                  .step = 1,
                                  .volts = 4,
                                  .current = 10000,
                                  .state = test::charging | 3})
                          .section({.chanData = test::Image(512).put<quint8>(351, 1)})
                          .point({.number = 2,
                                  .mode = 26,
                                  .step = 2,
                                  .volts = 3.4,
                                  .current = 10000,
                                  .state = test::discharging | 3});
    FileCyclesReader reader(test::putFile("C:\\T.001", file));
    ASSERT_TRUE(reader.readOn(true, always).value());
    ASSERT_EQ(reader.cycles().stepEnds.size(), 1U);
    // The record of mode 26 must count as a discharge: with its current left positive, the change
    // would be 1 A and the result 0.6.
    EXPECT_NEAR(reader.cycles().stepEnds[0].resistance, 0.2, 1e-3);
}

TEST(FileCycles, HaveTheAuxiliaryInputsInOneUnit)
{
    const QByteArray tail = test::packed<float>({212, 1500, 1});
    test::IndexedBytes bytes;
    // Each unit takes three characters. 212 °F become 100 °C and 1500 mV become 1.5 V, while the
    // value with the unit x is kept as it is. The summary ends the one half-cycle.
    bytes.section(60, "F  mV x  ", 3)
        .point({.number = 1, .tail = tail})
        .summary(1)
        .point({.number = 2, .tail = tail});
    FileCyclesReader reader(test::putFile(test::OpenFile::path, bytes));
    ASSERT_TRUE(reader.readOn(false, always).value());
    const FileCycles &cycles = reader.cycles();
    ASSERT_EQ(cycles.halfCycles.size(), 1U);
    EXPECT_NEAR(cycles.auxValue(0, 1), 100, 1e-4);
    EXPECT_FLOAT_EQ(cycles.auxValue(0, 2), 1.5F);
    EXPECT_EQ(cycles.auxValue(0, 3), 1);
    EXPECT_TRUE(std::isnan(cycles.auxValue(0, 4)));
}

TEST(FileCycles, ShowWhatARestartAddsButNoVoltageAsATemperature)
{
    const auto input = [](const char *unit, float value) {
        QByteArray bytes(77, 0);
        legacy::putText(bytes, 14, unit);
        legacy::putText(bytes, 29, legacy::packed(1.0f, value));
        return bytes;
    };
    legacy::FileBuilder file({.auxInputs = input("  C", 25)});
    addCycle(file, 0);
    file.section({.auxInputs = input("  F", 77)});
    addCycle(file, 1);
    // The first input turns from a temperature into a voltage and gives nan from then on, while
    // the second one is new and has 4 V. It has a column from the start, filled with nan, because
    // the inputs of the whole file are counted ahead.
    file.section({.auxInputs = input("  V", 3) + input("  V", 4)});
    addCycle(file, 2);
    addCycle(file, 3);
    FileCyclesReader reader(file.save());
    ASSERT_TRUE(reader.readOn(false, always).value());
    // Four cycles have eight half-cycles, of which the last is open, so there are seven values. 77
    // °F are 25 °C again. The fourth value, of the discharge in cycle 1, is already that of the
    // third section.
    for (const auto &[number, expected] :
         {std::pair(1, "25 25 25 nan nan nan nan"), {2, "nan nan nan 4 4 4 4"}}) {
        QStringList values;
        for (size_t i = 0; i < reader.cycles().halfCycles.size(); ++i)
            values << QString::number(reader.cycles().auxValue(i, number));
        EXPECT_EQ(values.join(u' ').toStdString(), expected);
    }
}

TEST(FileCycles, ACancelledReadingGoesOnWhereItStood)
{
    legacy::FileBuilder file;
    file.records(1, 10'000).add({.number = 10'001, .mode = 2, .step = 3, .seconds = 20'000});
    FileCyclesReader reader(file.save()), fresh(reader.name());
    int cancelled = 0;
    // Each call must get further though it is told to stop every time; starting over would keep
    // this loop from ending. Points are taken in batches of at most 4096, so 10,001 of them allow
    // for more than one cancelled call.
    while (!reader.readOn(true, [](int) { return false; }).value())
        ++cancelled;
    EXPECT_GT(cancelled, 1) << "also within a half-cycle";
    ASSERT_TRUE(fresh.readOn(true, always).value());
    ASSERT_EQ(reader.cycles().halfCycles.size(), 1U);
    EXPECT_EQ(reader.cycles().halfCycles[0].TimeAct, fresh.cycles().halfCycles[0].TimeAct);
    EXPECT_EQ(reader.cycles().stepEnds.size(), fresh.cycles().stepEnds.size());
}

TEST(FileCycles, SayWhyAFileCannotBeRead)
{
    FileCyclesReader missing("C:\\data\\None.001");
    EXPECT_THAT(missing.readOn(false, always).error().toStdString(), testing::HasSubstr("None.001"));
    const QString path = test::putFile("C:\\data\\Text.001", "no data file");
    // The Result itself is tested, so this asks for an error, not for a cancelled reading.
    EXPECT_FALSE(FileSpectraReader(path).readOn(always));
}
