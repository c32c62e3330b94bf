/*
 * Checks how the scheduler's configuration is read, completed and written back, and how it copes
 * with a failing driver. The settings tests write System.ini by hand, load it, and look at both
 * the loaded values and the file. The assignment tests do the same with the files that map mux
 * channels to test channels, where -1 stands for none. The last test replaces the drivers by
 * fakes.
 */
#include "engine/instruments/scheduler/scheduler.h"

#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "testing/bench/fratester.h"

namespace {

using namespace engine::instruments;
using namespace test;
using testing::ElementsAre;

const QString iniPath = Bench::sysPath + "\\System.ini";
const QString assignPath = Bench::sysPath + "\\FRAAssign.cfg";

TEST(FraSettings, AreCompletedWithoutLosingTheKeysOfOthers)
{
    Bench bench(engine::linkedApi());
    bench.initialize();
    putFile(iniPath,
            "[FRA_Settings]\nMaxFRA=2\nUse_DHCP=0\nUseVirtualModulab=1\n"
            "[FRA_000]\nFRA_Type=2\nMuxSettlingTime=3\nMUX_Chans=0\n[FRA_001]\nFRA_Type=5\nLow_V=0.1");
    const FraSettings settings = must(loadFraSettings());
    ASSERT_EQ(settings.FRASettings.size(), 2u);
    // The settling time of 3 is raised to 10, the channel count of 0 becomes 8, and the missing
    // upper voltage is filled in as 50.
    EXPECT_EQ(settings.FRASettings[0].MuxSettlingTime, 10);
    EXPECT_EQ(settings.FRASettings[0].MUXChans, 8);
    EXPECT_EQ(settings.FRASettings[0].HiV, 50);

    const auto ini = must(platform::IniFile::load(iniPath));
    EXPECT_EQ(ini.readString(u"FRA_Settings", u"Use_DHCP"), "0");
    EXPECT_EQ(ini.readString(u"FRA_Settings", u"UseVirtualModulab"), "1");
    EXPECT_FALSE(ini.hasKey(u"FRA_000", u"Mux_First_Address"));
    EXPECT_EQ(ini.readString(u"FRA_001", u"Low_V"), "0.1");
    EXPECT_EQ(ini.readString(u"FRA_001", u"PortOf1470"), "1470");

    putFile(iniPath, "[Hardware_Configuration]\nEDA_Boards=1\n[EDA_Settings]\nEDA_High_V=4.5");
    // The second load reads what the first one left behind, so a conversion of the older section
    // must give the same values again.
    for (int load = 0; load < 2; ++load) {
        const TFRASettings older = must(loadFraSettings()).FRASettings.at(0);
        EXPECT_EQ(std::tuple(older.FRAType, older.HiV, older.LoV), std::tuple(FraType::Eda, 4.5f, -5.0f));
    }
}

TEST(FraAssignment, ComesFromTheNewestKindOfFile)
{
    Bench bench(engine::linkedApi());
    bench.initialize();
    must(platform::removeFile(assignPath));
    const FraSettings settings{{{.MUXChans = 3}, {.MUXChans = 2}}};
    const auto loaded = [&] { return must(loadAssignment(settings, 4)); };

    // Without a file the four test channels are dealt out in order over 3 + 2 mux channels, and
    // the fifth gets none.
    EXPECT_EQ(loaded(), (Assignment{{0, 1, 2}, {3, -1}}));
    // The older lists hold one channel per line, counted from 1, with 0 for none. They fill only
    // the first unit's three entries, so the 4 and 2 here go unused.
    putFile(Bench::sysPath + "\\EDAAssign.cfg", "\"3\"\n0\n\"1\"\n4\n2");
    EXPECT_EQ(loaded(), (Assignment{{2, -1, 0}, {-1, -1}}));
    putFile(assignPath, "4\n0\n2\n1");
    EXPECT_EQ(loaded(), (Assignment{{3, -1, 1}, {-1, -1}}));
    // Unit 2, mux channel 4 of three, test channel 5 of four and the line x fit nothing and are
    // dropped. Saving then writes a line for each mux channel, with 0 where none is assigned.
    putFile(assignPath, "franum\tmuxchan\ttestchan\n1\t2\t1\n2\t1\t2\n0\t4\t2\n0\t1\t5\nx\n0\t3\t4");
    must(SaveFRAAssignment(loaded()));
    EXPECT_THAT(
        must(platform::readLines(assignPath)),
        ElementsAre("FRANum\tMuxChan\tTestChan", "0\t1\t0", "0\t2\t0", "0\t3\t4", "1\t1\t0", "1\t2\t1"));
}

TEST(FraAssignment, AFileThatCannotBeReadAssignsNothing)
{
    FraTester tester({"FRA_Type=0", "FRA_Type=0"});
    // Puts a folder in the file's place, so the path exists but cannot be read as a file.
    must(platform::makeFolders(assignPath));
    tester.switchOn();
    EXPECT_EQ(tester.engine->FRATestChanStat(0), -1);
    EXPECT_TRUE(eventually([&] { return !tester.user.seen().filter("FRAAssign.cfg").isEmpty(); }));
}

struct FakeDriver : FraDriver {
    explicit FakeDriver(bool throwing) : throws(throwing) {}
    void SetMux(const Measurement &) override {}
    std::optional<bool> pollMux() override { return true; }
    std::optional<SweepOutcome> measure() override
    {
        // The throw takes the type of the other branch; a default outcome ends the measurement at
        // once.
        return throws ? throw std::runtime_error("broken") : SweepOutcome{};
    }
    void StopIT() override {}
    bool isBusy() const override { return false; }
    void Show() override {}

    bool throws;
};

TEST(FraScheduler, AnExceptionFailsOnlyItsOwnMeasurement)
{
    const QByteArray unit = "FRA_Type=3\nMUX_Chans=1\nMuxSettlingTime=0";
    FraTester tester({unit, unit});
    tester.putSweep("Sweep.FRA", formats::FraSetupText{.FRAType = FraType::ParStat});
    tester.switchOn();
    // Exchanges the drivers after the tester is switched on and before anything is queued. Unit 0
    // throws, while channel 1 on the other unit and channel 2, beyond the two mux channels, must
    // still complete.
    scheduler().Init([](FraSettings &, int FRANum) { return std::make_unique<FakeDriver>(FRANum == 0); });
    tester.startAround({fraStep()}, {0, 1, 2});
    EXPECT_TRUE(tester.entryReaches(0, FraWaiting));
    EXPECT_TRUE(tester.reaches(1, records::ChannelState::Completed));
    EXPECT_TRUE(tester.reaches(2, records::ChannelState::Completed)) << "without a mux channel";
    EXPECT_EQ(profileNamed(0, "..\\System\\x", FraType::ParStat).FRAProcName, "");
}

} // namespace
