/*
 * Checks what the program keeps on disk and which locks it holds: channel tables, settings, dates,
 * and the start beside other programs. The tests prepare or damage files in the system folder, let
 * the bench or loadSettings() read them, and then compare values, notes and bytes. Tests that
 * write their own .ini files rely on a folder that has none yet.
 */
#include "calibration/core/settings/dates.h"
#include "calibration/tests/core/bench.h"
#include "formats/rootconfig.h"
#include "platform/processes/instancelock.h"
#include "records/channel.h"

using namespace calibration;
using namespace test;

namespace {

// The bench keeps its tables here as well, so chData.cfg can be reached through this path once a
// CalibrationBench exists.
const QString systemFolder = "C:\\Trevik\\System\\Lab1";

QString inSystem(const QString &name)
{
    return systemFolder + u'\\' + name;
}

TEST(TheTables, LeaveAFileAloneThatCouldNotBeRead)
{
    CalibrationBench bench;
    const QString path = inSystem("chData.cfg");
    const QByteArray before = contentOf(path);
    must(platform::removeFile(path));
    // A folder with the file's name makes reading fail although the path exists, which is a
    // different case from a missing file.
    must(platform::makeFolders(path));
    bench.load();
    EXPECT_THAT(bench.faults, testing::ElementsAre(testing::Truly([](const QString &fault) {
                    return fault.contains("hData.cfg", Qt::CaseInsensitive);
                })));
    // A change that can't be stored must not be made in memory either: maxV stays at 5.
    EXPECT_FALSE(bench.session->tester.ChParms.change(0, [](records::ChParm &each) { each.maxV = 1; }));
    EXPECT_EQ(bench.session->tester.ChParms[0].maxV, 5.f);
}

TEST(TheTables, CompleteAShortFileBeforeTheyStoreBehindItsEnd)
{
    CalibrationBench bench;
    const QString path = inSystem("chData.cfg");
    const QByteArray whole = contentOf(path);
    // Leaves two whole records and 7 bytes of a third.
    putFile(path, whole.left(2 * sizeof(records::ChParm) + 7));
    bench.load();
    EXPECT_EQ(bench.faults.size(), 1);
    // Index 4 lies behind the end of the shortened file, so the records before it have to be
    // filled up first. The file then has exactly five records, the first two untouched.
    must(bench.session->tester.ChParms.change(4, [](records::ChParm &each) { each.maxV = 4; }));
    const QByteArray now = contentOf(path);
    EXPECT_EQ(now.size(), 5 * sizeof(records::ChParm));
    EXPECT_EQ(now.left(2 * sizeof(records::ChParm)), whole.left(2 * sizeof(records::ChParm)));
    // A record in the gap gets a usable slope of 1. Zeros would wipe out any reading multiplied by
    // it.
    EXPECT_EQ(platform::valueAt<records::ChParm>(now, 3 * sizeof(records::ChParm)).chg.Vslope, 1.f);
}

TEST(TheStart, IsRefusedBesideAnotherCalibrationProgram)
{
    auto first = takeLock();
    EXPECT_EQ(takeLock().error(), "Trevik calibration is already running.");
    // Overwriting the result destroys the lock it held, and the next attempt gets it.
    first = failure({});
    EXPECT_TRUE(takeLock());
}

TEST(TheStart, KeepsTheTesterProgramFromStartingLater)
{
    CalibrationBench bench;
    const auto held = must(lockSystem());
    // must() accepts the attempt itself, and the false inside says that somebody else has the
    // lock. The locks are kept in named variables, because they last only as long as these do.
    EXPECT_FALSE(must(platform::InstanceLock::tryAcquireFile(must(formats::readRootConfig()).systemLock())));
    EXPECT_FALSE(lockSystem());

    const auto boards = must(lockAdapter(bench.session->tester));
    EXPECT_FALSE(must(platform::InstanceLock::tryAcquireAdapter("tester0")));
    EXPECT_FALSE(lockAdapter(bench.session->tester));
}

TEST(TheStart, IsRefusedBesideARunningTesterAndWithoutASystem)
{
    // This has to come before the bench, which sets up the system whose absence is tested here.
    EXPECT_EQ(prepareSystem().error(), "C:\\DuvEzav.cfg does not exist.  Please check settings.");
    CalibrationBench bench;
    const auto tester = must(platform::InstanceLock::tryAcquire("TvkTest32"));
    EXPECT_EQ(prepareSystem().error(),
              "Please shut down the TvkTest32 program before running Trevik Calibration.");
}

TEST(TheSettings, ComeBackAsTheyWereSaved)
{
    // The first pass has no CalibrateCS.ini, and saving must not create one. The second finds one
    // with a foreign section, which has to survive the saving.
    for (const bool isService : {false, true}) {
        must(platform::makeFolders(systemFolder));
        if (isService)
            putFile(inSystem("CalibrateCS.ini"), "[Own]\r\nKey=1\r\n");
        Settings settings;
        settings.calibrate.ranges = {true, false, true, false};
        settings.meter.model = MeterModel::KS34465A;
        settings.meter.highZ = false;
        settings.operatorName = "Ana";
        settings.report.customer = "Łódź Battery";
        settings.operatorDate = QDate(2026, 3, 4);
        settings.equipment.equipment = Equipment::ModularAutoCalibrator;
        settings.equipment.VSource_IPAddr = "192.168.127.20";
        settings.equipment.shunts[0].Value = "0.1";
        settings.equipment.shunts[4].Value = "0.5";
        // Entered with a decimal comma, and so compared below as a number and not as text.
        settings.equipment.ExtShunts[1].Value = "0,25";
        settings.equipment.extShuntUsed = 2;
        settings.equipment.ShuntCalPoints[0].low = 0.000025;
        settings.report.testEquipment = {{.model = "A"}, {.model = "B"}};
        must(saveSettings(systemFolder, settings));

        const auto [loaded, notes] = loadSettings(systemFolder);
        EXPECT_THAT(notes, testing::IsEmpty());
        EXPECT_EQ(loaded.calibrate.ranges, settings.calibrate.ranges);
        EXPECT_EQ(loaded.meter.model, MeterModel::KS34465A);
        EXPECT_FALSE(loaded.meter.highZ);
        EXPECT_EQ(loaded.operatorName, "Ana");
        EXPECT_EQ(loaded.report.customer, "Łódź Battery");
        EXPECT_EQ(loaded.operatorDate, QDate(2026, 3, 4));
        EXPECT_EQ(loaded.equipment.equipment, Equipment::ModularAutoCalibrator);
        EXPECT_EQ(loaded.equipment.VSource_IPAddr, "192.168.127.20");
        EXPECT_EQ(loaded.equipment.shunts[0].Value, "0.1");
        EXPECT_EQ(loaded.equipment.shunts[4].Value, "0.5");
        EXPECT_EQ(numberIn(loaded.equipment.ExtShunts[1].Value), 0.25);
        EXPECT_EQ(loaded.equipment.extShuntUsed, 2);
        EXPECT_EQ(loaded.equipment.ShuntCalPoints[0].low, 0.000025);
        EXPECT_EQ(loaded.report.testEquipment, settings.report.testEquipment);
        EXPECT_EQ(platform::fileExists(inSystem("CalibrateCS.ini")), isService);
    }
    EXPECT_TRUE(contentOf(inSystem("CalibrateCS.ini")).contains("Key=1"));
}

TEST(TheSettings, OfTheServiceInstallationCountWithoutTheOperators)
{
    // A single key is given. The model and the equipment then come from the defaults and not from
    // an operator's file.
    putFile(inSystem("CalibrateCS.ini"), "[Meter Settings]\r\nNPLC=10\r\n");
    const auto [loaded, notes] = loadSettings(systemFolder);
    EXPECT_EQ(loaded.meter.NPLC, "10");
    EXPECT_EQ(loaded.meter.model, MeterModel::HP34410A);
    EXPECT_EQ(loaded.equipment.equipment, Equipment::AutoCalibrator);
}

TEST(TheSettings, ReadTheCurrentItselfUntilSomebodyHasNamedAShunt)
{
    const Settings first = loadSettings(systemFolder).settings;
    EXPECT_EQ(first.equipment.shunts[3].readsShunt, 0);
    // Even an empty Calibrate.ini changes the default of readsShunt from 0 to 1: it depends on
    // whether the file exists, not on what it says.
    putFile(inSystem("Calibrate.ini"), "");
    EXPECT_EQ(loadSettings(systemFolder).settings.equipment.shunts[3].readsShunt, 1);
}

TEST(TheSettings, OfOlderVersionsAreUnderstood)
{
    // The odd spelling of the serial number's key is the one that has to be found in such files,
    // so it must not be corrected. The single criteria type applies to current and voltage alike,
    // and the shunt's number is taken from the name of the key Use_Ext_Shunt_2.
    putFile(inSystem("Calibrate.ini"),
            "[Verification Settings]\r\nPassing Criteria Type=2\r\n"
            "[Advanced Calibration Settings]\r\nShunt 2 Calibration Equipmen Serial Numbert=77\r\n"
            "Use_Ext_Shunt_2=1\r\n"
            "[Meter Settings]\r\n8846A Meter=1\r\nHigh Z_in=2\r\n"
            "[Operator Information]\r\nDate=30Sep2020\r\n");
    const auto [loaded, notes] = loadSettings(systemFolder);
    EXPECT_EQ(loaded.verification.current.type, 2);
    EXPECT_EQ(loaded.verification.voltageCriteria.type, 2);
    EXPECT_EQ(loaded.equipment.shunts[1].SerialNr, "77");
    EXPECT_EQ(loaded.equipment.extShuntUsed, 2);
    EXPECT_EQ(loaded.meter.model, MeterModel::None); // without Fluke.txt
    EXPECT_FALSE(loaded.meter.highZ);
    EXPECT_EQ(loaded.operatorDate, QDate(2020, 9, 30));
    EXPECT_EQ(notes.size(), 1);
}

TEST(Dates, AreRepaired)
{
    // A year of two digits belongs to this century here: 20 becomes 2020.
    EXPECT_EQ(FormatRegDate("5Sep20", false).date, QDate(2020, 9, 5));
    // There is no month 13, so the date is refused with a note that quotes it, and no other order
    // of day and month is made up.
    const RegDate refused = FormatRegDate("13-31-2020", false);
    EXPECT_FALSE(refused.date.isValid());
    EXPECT_EQ(refused.note,
              "Date \"13-31-2020\" in Calibrate.ini needs to match operating systems's Short Date "
              "Format.");
    EXPECT_FALSE(FormatRegDate("x", true).date.isValid());
    // Six spellings of one day, with the month as a word, shortened or as a number.
    for (const char *typed :
         {"30 June 2027", "June 30, 2027", "Jun. 30 2027", "30 Jun 27", "2027-06-30", "2027/6/30"})
        EXPECT_EQ(FixShuntCalDate(typed).value_or(QDate()), QDate(2027, 6, 30)) << typed;
    for (const char *typed : {"soon", "", "31/31/2027"})
        EXPECT_FALSE(FixShuntCalDate(typed)) << typed;
    EXPECT_EQ(AbbreviateMonthName(u"September"), "Sep");
    // Only full names are shortened, so a name that is already cut gives no result.
    EXPECT_FALSE(AbbreviateMonthName(u"Sept"));
}

} // namespace
