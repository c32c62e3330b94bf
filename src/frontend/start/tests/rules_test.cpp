#include "formats/procedure/fixedrows.h"
#include "frontend/start/advanced/setpoints.h"
#include "frontend/start/advanced/steptable.h"
#include "frontend/start/history/historybox.h"
#include "frontend/start/history/historyfile.h"
#include "frontend/start/pages/generalpage.h"
#include "frontend/start/rules/checks.h"
#include "frontend/start/rules/fieldtexts.h"
#include "frontend/start/rules/offers.h"
#include "frontend/start/rules/typedkeys.h"
#include "frontend/start/tests/desk.h"
#include "frontend/startup/files/restartpoint.h"
#include "platform/files/files.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionflags.h"

namespace {

using namespace frontend;
using namespace frontend::start;
using namespace test;
using testing::ElementsAre;

TEST(TimeTexts, AreWrittenAndRead)
{
    for (const auto &[seconds, text] : {std::pair{3723.5, "01:02:03.500"},
                                        {90000, "25:00:00.000"},
                                        {-0.5, "-01:59:59.500"},
                                        {359999.9996, "99:59:60.000"}})
        EXPECT_EQ(SecToStr(seconds), text);
    for (const auto &[text, seconds] : {std::pair{"90", 90.0},
                                        {" 1:30,5", 90.5},
                                        {"2:01:00:00", 176400},
                                        {"1:2:3:4:5:6", 183845},
                                        {"", 0},
                                        {"soon", 0}})
        EXPECT_EQ(StrToSec(text), seconds) << text;
}

TEST(Numbers, MayHaveTheirOwnUnitAndNoOther)
{
    struct Case {
        Unit unit;
        const char *good, *bad;
    };
    for (const Case &c : {Case{Unit::Ampere, "2,5 A", "45 mA"}, Case{Unit::Ampere, "1E-5 amps", "A"},
                          Case{Unit::Volt, " 12\t", "1.234,5"}, Case{Unit::Ohm, "1 000 Ω", "1k"},
                          Case{Unit::AmpereHour, "2.5Ah", "2500 mAh"}, Case{Unit::WattHour, "", "9 Ah"},
                          Case{Unit::Time, "-01:59:59.500", "90 min"}, Case{Unit::Time, "90 s", "1:30 h"},
                          Case{Unit::Ampere, "12 500,5", "0 5"}, Case{Unit::Volt, "1,000", "0 500"},
                          Case{Unit::Ohm, "2,5", "2,500"}, Case{Unit::Count, "1 000", "1 2"},
                          Case{Unit::Count, "1,000,000", "10x"}}) {
        EXPECT_TRUE(checkAmount(c.good, c.unit)) << c.good;
        EXPECT_FALSE(checkAmount(c.bad, c.unit)) << c.bad;
    }
    for (const auto &[text, count] :
         {std::pair{"1,000", 1000.0}, {"1.000.000", 1e6}, {"1\u00a0000", 1000}, {"2.5", 2.5}, {"", 0}})
        EXPECT_EQ(countIn(text), count) << text;
    EXPECT_EQ(numberIn("1,000"), 1);
}

TEST(Numbers, AreToldFromCodesAlsoWhereBothComeAtOnce)
{
    for (const char *amount : {"0.050", "10000", "1:30:00", "1500 mA", "00 mA", "12 500,5", "-1.25", "2.000"})
        EXPECT_TRUE(isAmount(amount)) << amount;
    for (const char *code :
         {"40012351", "40012351 ", "CELL-07", "#40012", "500mA.000", "10-0815", "P7.0002", "00012", "0077A"})
        EXPECT_FALSE(isAmount(code)) << code;
    for (const char *current : {"0.050", "1500 mA", "1500 ", "12500mA"})
        EXPECT_TRUE(isCurrent(current)) << current;
}

TEST(Dates, AreToldFromCodes)
{
    for (const char *date : {"31/12/2026", "3.12.26", "2026-03-12", "31 Dec 2026"})
        EXPECT_TRUE(isDate(date)) << date;
    for (const char *code : {"4711-12-345", "4711-12-31", "32-12-2026", "12-45-26", "12-NMC-26", "12-05"})
        EXPECT_FALSE(isDate(code)) << code;
}

TEST(Numbers, OfAnArchivedTestAreClear)
{
    const auto restored = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    QLocale::setDefault(QLocale::German);
    QWidget window;
    widgets::FieldChecks checks(window, [](const QString &) {});
    GeneralPage page(checks);
    RestartPoint point;
    point.ParallelR = 2.125;
    page.showRates(point);
    const QString shown = child<QLineEdit>(page, "ParREdit").text();
    EXPECT_TRUE(checkAmount(shown, Unit::Ohm)) << shown.toStdString();
    EXPECT_EQ(page.options().parallelR, 2.125);
}

TEST(History, ListsKeepTheirOrderAndNeverChangeTheField)
{
    struct Case {
        HistoryOrder order;
        QStringList before;
        QString typed;
        QStringList after;
    };
    using enum HistoryOrder;
    for (const Case &c :
         {Case{Appended, {"b", "Li-ion"}, " Li-ion ", {"b", "Li-ion"}},
          Case{Appended, {"b", "Li-ion"}, "LI-ION", {"b", "Li-ion", "LI-ION"}},
          Case{Alphabetical, {"5", "b", "100"}, "25", {"100", "25", "5", "b"}},
          Case{ByValue, {"4", "10", "3.5", "abc"}, "3.50", {"abc", "3.5", "3.50", "4", "10"}}}) {
        HistoryBox box("box", c.order);
        box.setEntries(c.before);
        EXPECT_EQ(box.currentText(), "");
        box.setEditText(c.typed);
        box.AddToHistory();
        EXPECT_EQ(box.entries(), c.after);
        EXPECT_EQ(box.currentText(), c.typed);
    }
}

TEST(History, KeepsTheNewestFileNames)
{
    EXPECT_THAT(newestNames({"a", "b", " ", "c", "d"}, "e", 3), ElementsAre("e", "d", "c"));
    EXPECT_THAT(newestNames({"a", "b"}, " a ", 3), ElementsAre("b", "a"));
    EXPECT_THAT(newestNames({"a"}, " ranDOM", 3), ElementsAre("a"));
    EXPECT_THAT(newestNames({"a"}, "b", -1), ElementsAre());
}

TEST(Offers, AreAllChambersOfTheListOfSeveralTypes)
{
    Laboratory lab;
    lab.setKey(u"System_Settings", u"Environmental_Chamber", "1000");
    putFile(sample::sysPath + "\\ChamberMaster.ini",
            "[General_Settings]\nChamberCount=3\n[Chamber_001]\nType=51\n[Chamber_003]\nType=55\n");
    lab.bind();
    state().positions[5].EVchamber = 2;
    EXPECT_THAT(freeChambers(), ElementsAre(1, 3));
}

TEST(SetPoints, AreHeldAgainstTheChannelAndStoredAsChecked)
{
    const records::TVBChParm channel{.chg = {.Imax = 10, .Ratio1 = 0, .Ratio2 = 10, .Ratio4 = 1},
                                     .dis = {.Imax = 5},
                                     .minV = 1,
                                     .maxV = 5};
    const std::pair<SetPointEntry, const char *> cases[] = {
        {{"Charge", "2NNN", "Current", "1"}, "1"},
        {{"Charge", "2NNN", "Current", "1.01"}, "The entered current is out of range"},
        {{"Charge", "ANNN", "Current", " 9,5"}, "9.5"},
        {{"Charge", "4NNN", "Current", "-1"}, "The entered current is out of range"},
        {{"Charge", "2NNN", "Current", "0.800E-03"}, "0.0008"},
        {{"Charge", "4NNN", "Current", "0.123456789"}, "Invalid entry"},
        {{"Charge", "1NNN", "Current", "0"}, "Invalid entry"},
        {{"Charge", "5NNN", "Current", "0"}, "Invalid entry"},
        {{"Charge", "4NNN", "Current", "1A"}, "Invalid entry"},
        {{"Charge", "4NNN", "Voltage", "5.1"}, "The entered voltage is out of range"},
        {{"Dischrge", "4NNN", "Voltage", "0.9"}, "The entered voltage is out of range"},
        {{"Dischrge", "4NNN", "Power", "25.1"}, "The entered power is out of range"},
        {{"AC Imp", "4NNN", "Resis", "0.9"}, "The entered resistance is out of range"},
        {{"Dischrge", "4NNN", "Resis", "2,500"}, "\"2,500\" may be 2.5 or 2500 ohms. Type one of these."},
        {{"", "", "Voltage", "4"}, "Cannot edit this mode"},
    };
    for (const auto &[entry, outcome] : cases) {
        const Result<QString> checked = checkSetPoint(entry, channel);
        EXPECT_EQ(checked ? *checked : checked.error(), outcome) << entry.typed.toStdString();
    }
}

TEST(StepTable, ShowsTheFirstLettersOfACalledName)
{
    for (const auto &[called, shown] :
         {std::pair("QuickCheck", "QuickChe"), {"循环测试容量", "循环测试容量"}}) {
        const StepTable table(
            {{},
             formats::fixedRow({.SType = "SubRout ", .Value = called}, formats::ProcedureVariant::Engine)});
        EXPECT_EQ(table.text(0, StepTable::Val), shown);
    }
}

class Checks : public Desk
{
protected:
    using Change = std::function<void(StartEntries &)>;

    Checks()
    {
        const auto put = [&](const char *name, Step step) { lab.putProcedure(name, {step, endStep()}); };
        put("Rated", charge("0.5C"));
        put("Cold", Step("EnvChmbr"));
        put("Caller", Step("SubRout ", "", "Cold"));
        put("Endless", Step("SubRout ", "", "Endless"));
        put("自环", Step("SubRout ", "", "自环"));
        for (const char *name : {"Taken.003", "Lot_000.001", "Lit_0000.001", "QuickCheck_77.001"})
            putFile(archiveFolder + name, "");
        lab.bind();
        state().positions[0].Stat = ChannelState::Selected;
    }

    // The refusal, or else the procedure to start.
    static QString verdictOn(const Change &change)
    {
        StartEntries entries{.procedure = "QuickCheck.000",
                             .page = {.name = {"Cell", "name"}, .chamber = {0, "chamber"}}};
        change(entries);
        const auto checked = checkStart(entries, std::bind_front(platform::findFiles, archiveFolder));
        return checked ? *checked : checked.error().text;
    }

    static Change named(int screen, const QString &name)
    {
        return [=](StartEntries &entries) { entries.screen = screen, entries.page.name.value = name; };
    }

    static Change running(
        const QString &procedure, const Change &more = [](auto &) {})
    {
        return [=](StartEntries &entries) { entries.procedure = procedure, more(entries); };
    }

    static Change regime(
        const QByteArray &lines, const Change &more = [](auto &) {})
    {
        return [=](StartEntries &entries) {
            putFile(procedureFolder + "RegimeFiles\\Life.qrf", lines);
            running("Life.qrf", more)(entries);
        };
    }

    static void expectAll(std::initializer_list<std::pair<Change, const char *>> cases)
    {
        for (int number = 0; const auto &[change, verdict] : cases)
            EXPECT_EQ(verdictOn(change), verdict) << "case " << number++;
    }
};

constexpr char passes[] = "QuickCheck.000";

TEST_F(Checks, OfTheName)
{
    const char *invalid = "You must enter a valid filename.";
    expectAll({
        {named(0, QString(250, u'x')), passes},
        {named(10, QString(251, u'x')), invalid},
        {named(3, QString(26, u'x')), invalid},
        {named(6, QString(17, u'x')), invalid},
        {named(0, ""), invalid},
        {named(0, "  "), passes},
        {named(0, "..\\up"), invalid},
        {named(2, "Ta*"), invalid},
        {named(0, "Zelle €ä"), passes},
        {named(0, "CELL-08\u2028"), passes}, // a field's line end
        {named(0, "電池"), passes},
        {named(0, QString(84, u'電')), // no file's name is that long
         "The file name is too long. Letters of other scripts count as two or three."},
        {named(0, "tAKEN"),
         "Filename is not unique, Enter another data file identifier.  Use 'Random' if don't care."},
        {named(6, "77"), "Filename is not unique, Enter another max. 25 character data file identifier.  Use "
                         "'Random' if don't care."},
        {named(11, "Taken"), "Filename is not unique, Enter another max. 25 character data file identifier."},
        {[](auto &e) { named(0, "Taken")(e), e.advanced.AppendToArchive = -1; }, passes},
        {[](auto &e) { named(7, "")(e), e.advanced.JumpStart = -1; }, passes},
        {[](auto &e) { e.screen = 5, e.page.lot.value.fill(u'x', 21); },
         "The LOT no. must not be more than 20 characters."},
        {[](auto &e) { e.screen = 2, e.page.batch.value.fill(u'x', 26); },
         "The batch name must not be more than 25 characters."},
        {[](auto &e) { e.page.comment.value = "3 Ω, 3 µF"; }, passes},
        {[](auto &e) { e.page.comment.value.fill(u'電', 86); },
         "The comment must not be more than 255 characters. Letters of other scripts count as two or three."},
        {[](auto &e) { e.page.comment.value = "älter, 5 €"; }, passes},
        {[](auto &e) { e.screen = 11, e.page.chartType.value = -1; }, "You must select a chart type."},
    });
}

TEST_F(Checks, OfProcedureAndOptions)
{
    const Change suspended = [](auto &e) { e.options.suspendedChannel = true; };
    lab.putProcedure("Plain", {Step("SubRout ", "", "Rated"), endStep()});
    expectAll({
        {running(""), "You must select a test procedure."},
        {running("Endless.000"), "Sub routines cause an infinite loop. "},
        {running("自环.000"), "Sub routines cause an infinite loop. "},
        {running("Dövrə.000"),
         "The tester has no place for a letter of \"Dövrə.000\". Save it under another name."},
        {running(" Plain.000"), "\" Plain\" begins or ends with a blank. Save it under another name."},
        {running("Plain .000", suspended),
         "\"Plain \" begins or ends with a blank. Save it under another name."},
        {running("Plain .000", [](auto &e) { e.advanced.JumpStart = -1; }), "Plain .000"},
        {running("Plain.000"), "You must enter a valid C-rate."},
        {running("Rated.000", [](auto &e) { e.options.cRate = 2; }), "Rated.000"},
        {running("Rated.000", suspended), "Rated.000"},
        {running("Rated.000", [&](auto &e) { suspended(e), e.aim.test = "Before.001"; }),
         "Channel 1 has another test now, or none. If you still mean it, close this window and open it "
         "again."},
        {running("Caller.000"), "You must select a chamber."},
        {running("Caller.000", [](auto &e) { e.page.chamber.value = 2; }), "Caller.000"},
        {running("Cold.000", suspended),
         "Multiple channels in environmental chambers are incompatible with Suspend-Modify-Resume."},
        {running("Plain.000", suspended), "Subroutines are incompatible with Suspend-Modify-Resume"},
        {running("Plain.000", [](auto &e) { e.advanced.JumpStart = -1; }), "Plain.000"},
        {[](auto &e) { e.options.canPosition = 0; }, "You must select a CAN profile."},
        {[](auto &e) { e.options.cycles = 40000; }, "The number of cycles must not be more than 32767."},
        {[](auto &e) { e.options.cycles = -3; }, "The number of cycles must not be less than 0."},
        {[](auto &e) { e.advanced.AdvStart = -1, e.atPauseStep = true; },
         "You cannot start a procedure at a pause step."},
        {[](auto &e) { e.advanced.AdvStart = -1, e.lacksStep = true; }, "The procedure has no step 0."},
        {[](auto &) { settings().SystemType = 7; }, passes},
        {[](auto &) { state().chParms[0].minV = 2; }, "Channel voltage is below system minimum."},
    });
}

// The engine goes on with the called one, or with its waveform.
TEST_F(Checks, OfASuspendedTestThatHasCalledAProcedure)
{
    const auto inCalled = [](const QString &name, quint8 flags = 0) {
        return [=](StartEntries &entries) {
            records::VBPositionData &position = state().positions[0];
            position.SubLvl = 1;
            position.Flags = flags;
            platform::setField(position.ProcName, name);
            entries.options.suspendedChannel = true;
        };
    };
    expectAll({
        {inCalled("Wrong"), "The test is in \"Wrong\", which its procedure has called. Only that one can be "
                            "changed now."},
        {inCalled("QUICKCHECK"), passes},
        {inCalled("Sine", records::waveformRunsFlag), passes},
    });
}

TEST_F(Checks, OfARegimeLookAtEveryLine)
{
    const QByteArray line = "QuickCheck.000\r\n";
    const StandIn analyzer(dll::HasUnassignedFRA, [](const char *const *name) -> qint16 {
        return QByteArray(*name) == "Capacity.000" ? 4 : -1;
    });
    settings().ChannelNumberOffset = 100;
    expectAll({
        {regime(line.repeated(254)), passes},
        {regime(line.repeated(255)), "More than 255 lines in the regime file"},
        {regime(""), "You must select a test procedure."},
        {regime(line + "Gone.000"), "The procedure Gone.000 refered to in      Life.qrf does not exist."},
        {regime(line + "Caller.000"), "The procedure Caller.000 refered to in Life.qrf calls a subroutine. "
                                      "This is not compatiple with regime files."},
        {regime(line + "Cold.000"), "You must select a chamber."},
        {regime(line + "Cold.000", [](auto &e) { e.page.chamber = {}; }), passes}, // which Start asks about
        {regime(line + "Rated.000"), "You must enter a valid C-rate."},
        {regime(line + "Capacity.000"), "No FRA assigned to channel  105"},
        {regime(line, named(0, "a.b")),
         "'.' is not a legal character. Enter another character data file identifier."},
        {regime(line, named(0, "lot")), "Filename is not unique. Enter another data file identifier."},
        {regime(line, named(0, "Lit")), passes},
        {regime(line, [](auto &) { state().positions[1].Stat = ChannelState::Selected; }),
         "Cannot start regimes with more than one channel selected."},
    });
}

TEST_F(Checks, FindAStepThatWaitsForACanBusNobodyReads)
{
    Step wait = Step("  Rest  ").end("SOC", ">= ", "50", "002");
    wait.Ends[0].aiId = "CAN";
    lab.putProcedure("Signal", {wait, endStep()});
    lab.putProcedure("Outer", {Step("SubRout ", "", "Signal"), endStep()});
    lab.putProcedure("Wake", {Step("  Rest  ").report("Send CAN", "atStart: NormM|256|1|1"), endStep()});
    lab.putProcedure("Drive",
                     {Step("ZodeZaro", "", "City").limit("CAN", "IChg:MaxCharge|IThr:0"), endStep()});
    const auto lacks = [](const Change &change) {
        StartEntries entries;
        change(entries);
        return lacksCanProfile(entries);
    };
    EXPECT_TRUE(lacks(running("Outer.000")));
    EXPECT_TRUE(lacks(regime("QuickCheck.000\r\nSignal.000\r\n")));
    EXPECT_TRUE(lacks(running("Wake.000"))) << "sends a message";
    EXPECT_TRUE(lacks(running("Drive.000"))) << "is limited by a signal";
    EXPECT_FALSE(lacks(running("QuickCheck.000")));
    EXPECT_FALSE(lacks(running("Signal.000", [](auto &e) { e.options.canPosition = 0; })));
}

TEST_F(Checks, NameWhatOnlyANewTestWouldCallInVain)
{
    lab.putProcedure("Caller", {Step("SubRout ", "", "Gone"), endStep()});
    StartEntries entries;
    regime("QuickCheck.000\r\nCaller.000\r\n")(entries);
    EXPECT_THAT(missingCalls(entries), ElementsAre("Gone.000"));
    entries.options.suspendedChannel = true;
    EXPECT_THAT(missingCalls(entries), testing::IsEmpty());
}

} // namespace
