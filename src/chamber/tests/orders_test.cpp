/*
 * Checks how a controller hands stops and set points to its driver, which orders wait or replace
 * one another, and how it treats its settings file. A ScriptedDriver takes the place of a real
 * one: it fails where the Script tells it to and notes the orders it accepts. The Script belongs
 * to the fixture, so it outlives the bench that a test body creates, and the drivers can keep a
 * plain reference to it. Tests change the script while the bench runs and then poll, so most of
 * them first wait for a failure message to be sure that an order has been tried.
 */
#include "chamber/tests/bench/bench.h"

using namespace chamber;
using namespace test;
using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

// Notes what it is told to do. Chambers below `firstSound` are silent.
struct Script {
    // Guards `done` only; the switches below are atomic and are read without it.
    std::mutex mutex;
    std::vector<std::string> done;
    // With three chambers, 1 lets them all answer, 3 leaves only the last, and 4 silences the
    // whole line.
    std::atomic<int> firstSound = 1;
    std::atomic<bool> refusesStops = false;
    std::atomic<bool> isOneSlowLine = false;

    void note(const std::string &what)
    {
        const std::scoped_lock lock(mutex);
        done.push_back(what);
    }
    // Returns a copy, so that a matcher can walk through it while the driver goes on noting.
    std::vector<std::string> seen()
    {
        const std::scoped_lock lock(mutex);
        return done;
    }
};

class ScriptedDriver final : public Driver
{
public:
    ScriptedDriver(const Setup &setup, Manners manners, Script &script)
        : Driver(setup, manners), m_script(script)
    {}

    // Either one name shared by all chambers, or a name for each, which is its number.
    QString lineOf(int chamber) const override
    {
        return m_script.isOneSlowLine ? "all" : QString::number(chamber);
    }
    Result<Reading> read(int chamber) override
    {
        if (m_script.isOneSlowLine) {
            pause(100s);
            // Noted after the pause, so a read that has only begun leaves no trace.
            m_script.note(std::to_string(chamber) + " is read");
        }
        if (chamber < m_script.firstSound)
            return failure("silent");
        return Reading{.celsius = 20};
    }
    Result<void> set(int chamber, const SetPoint &wanted) override
    {
        if (chamber < m_script.firstSound)
            return failure("silent");
        // The cast cuts off decimals: chamber 2 at 30.0 becomes "2 at 30". An order without a
        // temperature becomes "2 at none". Failed orders return earlier and are not noted.
        m_script.note(std::to_string(chamber) + " at "
                      + (wanted.celsius ? std::to_string(int(*wanted.celsius)) : "none"));
        return {};
    }
    Result<void> stop(int chamber) override
    {
        if (m_script.refusesStops)
            return failure("refused");
        m_script.note(std::to_string(chamber) + " stops");
        return {};
    }

private:
    Script &m_script;
};

struct Orders : testing::Test {
    ChamberBench benchOf(const Driver::Manners &manners, double haste = 20)
    {
        return ChamberBench({.type = 31,
                             .settings = "[General_Settings]\nMaxChambers=3\n",
                             .haste = haste,
                             .make = [this, manners](int, const chamber::Setup &setup) {
                                 // The manners are captured by value because this can run after
                                 // benchOf has returned, for instance when changed settings call
                                 // for another driver, and callers also pass temporaries.
                                 return std::make_unique<ScriptedDriver>(setup, manners, script);
                             }});
    }
    bool eventuallyDone(const std::string &what)
    {
        return eventually([&] { return std::ranges::count(script.seen(), what) > 0; });
    }

    Script script;
};

// The two differ in betweenTurns, by which a test below tells whether a failed set point is
// expected to wait.
constexpr Driver::Manners onRequest, inTurn{.betweenTurns = 1s, .endsWhenSilent = true};

} // namespace

TEST_F(Orders, AStopWaitsUntilTheChamberHasTakenItUnlessANewerSetPointComes)
{
    script.refusesStops = true;
    ChamberBench bench = benchOf(onRequest);
    bench.stop(1);
    bench.stop(2);
    // Proves that the stop has been tried and refused; without this the next check could pass
    // before any attempt.
    EXPECT_TRUE(bench.eventuallyTells("Failed stopping chamber 2"));
    EXPECT_TRUE(bench.isStopWaiting(2));
    bench.set(2, {}); // a step without a set point is none
    processEventsFor(100ms);
    EXPECT_TRUE(bench.isStopWaiting(2));
    bench.set(2, 30);
    EXPECT_TRUE(eventuallyDone("2 at 30"));
    EXPECT_FALSE(bench.isStopWaiting(2));

    script.refusesStops = false;
    EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(1); }));
    // The set point got through while stops were still refused, so it comes first. There is no "2
    // stops" after it: the newer order has replaced that stop for good.
    EXPECT_THAT(script.seen(), ElementsAre("2 at 30", "1 stops"));
}

TEST_F(Orders, OfAStopAndASetPointFoundTogetherTheStopHolds)
{
    // Opened and filled before the bench exists, so that the controller finds both flags at its
    // first look.
    ChamberShare share = must(ChamberShare::open());
    share.record(1).SetTempK = 350;
    share.flags(1) = records::EVFlag::StopRequest | records::EVFlag::NewSetPoint;
    const ChamberBench bench = benchOf(onRequest);
    EXPECT_TRUE(eventually([&] { return share.flags(1) == 0; }));
    // Had the set point been obeyed as well, before or after the stop, there would be a second
    // note.
    EXPECT_THAT(script.seen(), ElementsAre("1 stops"));
}

TEST_F(Orders, ASetPointWaitsForAChamberThatIsReadInTurnAndIsTriedOnceOtherwise)
{
    for (const Driver::Manners &manners : {inTurn, onRequest}) {
        script.firstSound = 2;
        // The bench of the previous pass is gone by now, so the list can be cleared without the
        // lock.
        script.done.clear();
        ChamberBench bench = benchOf(manners);
        bench.set(1, 50);
        EXPECT_TRUE(bench.eventuallyTells("Failed setting chamber 1"));
        script.firstSound = 1;
        const bool waits = manners.betweenTurns > 0ms;
        // Read in turn, the chamber must get its 50 within 20 seconds of answering again. On
        // request, a full second must pass without any note, hence the shorter limit.
        EXPECT_EQ(eventually([&] { return script.seen().size() == 1; }, waits ? 20s : 1s), waits);
    }
}

TEST_F(Orders, AnOpenValueReplacesAWaitingOneOnlyWhereItMeansSomething)
{
    for (const bool takesOpenValues : {false, true}) {
        script.firstSound = 2;
        script.done.clear();
        ChamberBench bench = benchOf({.betweenTurns = 1s, .takesOpenValues = takesOpenValues});
        bench.set(1, 50);
        EXPECT_TRUE(bench.eventuallyTells("Failed setting chamber 1"));
        // Carries no temperature. A driver that takes open values gets this in place of the
        // waiting 50; for the other one the 50 stays.
        bench.set(1, {}, 30);
        // Cleared flags show that the second order has been picked up. If the chamber answered
        // earlier, the 50 could be sent first and spoil the test.
        EXPECT_TRUE(eventually([&] { return bench.share.flags(1) == 0; }));
        script.firstSound = 1;
        EXPECT_TRUE(eventuallyDone(takesOpenValues ? "1 at none" : "1 at 50"));
    }
}

TEST_F(Orders, AStopDoesNotWaitUntilTheWholeLineHasBeenRead)
{
    script.isOneSlowLine = true;
    ChamberBench bench = benchOf(inTurn);
    bench.stop(3);
    EXPECT_TRUE(eventuallyDone("3 stops"));
    // Chamber 1 may have been read by then, but the stop must get in before the read of chamber 2
    // is finished.
    EXPECT_THAT(script.seen(), testing::Not(testing::Contains("2 is read")));
}

TEST_F(Orders, NoOldReadingPassesAsNew)
{
    ChamberBench bench = benchOf(inTurn, 100);
    EXPECT_TRUE(bench.read(1));
    // Silences chambers 1 and 2, while 3 keeps the controller from giving up.
    script.firstSound = 3;
    EXPECT_TRUE(bench.eventuallyTells("Failed reading chamber 1"));
    EXPECT_FALSE(bench.read(1, 200ms));
    EXPECT_TRUE(eventually([&] { return !bench.controller->statusOf(1).reading; })) << "after 90 seconds";
    EXPECT_TRUE(bench.read(3));
    EXPECT_FALSE(bench.controller->wantsToEnd()) << "one chamber still answers";
    script.firstSound = 4;
    EXPECT_TRUE(bench.eventuallyTells("Shut down due to frozen communication "));
    EXPECT_TRUE(eventually([&] { return bench.controller->wantsToEnd(); }));
}

TEST_F(Orders, AChangedSettingsFileMakesANewDriverAndLosesNoOrder)
{
    ChamberBench bench = benchOf(inTurn);
    // No chamber answers, so the order for chamber 3 is still waiting when the driver is replaced.
    script.firstSound = 4;
    bench.set(3, 70);
    EXPECT_TRUE(bench.eventuallyTells("Failed setting chamber 3"));
    putFile(bench.systemFolder + "\\EVType31.ini", "[General_Settings]\nMaxChambers=5\n");
    // The range grows from 3 to 5 only with the new settings. Chambers answer again after that, so
    // "3 at 70" has to come from an order carried over.
    EXPECT_TRUE(eventually([&] { return bench.controller->range().last == 5; }));
    script.firstSound = 1;
    EXPECT_TRUE(eventuallyDone("3 at 70"));
    EXPECT_TRUE(bench.read(5));
}

TEST(Settings, LeaveAChamberThatIsSwitchedOffWithoutAReading)
{
    const auto chamber = ChamberBench::onTcp<simulator::ModbusUnit>(1, 502);
    ChamberBench bench({.type = 31});
    ASSERT_TRUE(bench.read(1));
    putFile(bench.systemFolder + "\\EVType31.ini", "[Chamber_001]\nActive=0\n");
    EXPECT_TRUE(eventually([&] { return !bench.controller->statusOf(1).reading; }));
    EXPECT_FALSE(bench.read(1, 200ms));
}

TEST(Settings, AreLeftAloneWhileSomebodyWritesThem)
{
    Host host({.systemFolder = "C:\\Trevik\\System\\Lab1", .type = 31}, must(ChamberShare::open()));
    putFile(host.settingsPath(), "[General_Set");
    // The first look meets new content and holds back; the second finds it unchanged and reports
    // it. One look alone therefore never counts as a change here.
    EXPECT_FALSE(host.noteWhetherSettingsChanged());
    EXPECT_TRUE(host.noteWhetherSettingsChanged());
}

TEST_F(Orders, RubbishInTheSettingsIsNamedAndReplaced)
{
    ChamberBench bench(
        {.type = 31, .settings = "[General_Settings]\nMaxChambers=many\n[Chamber_001]\nPort=-7\n"});
    EXPECT_TRUE(bench.eventuallyTells(
        "EVType31.ini: \"MaxChambers\" of [General_Settings] can't be many; 1 is used."));
    EXPECT_TRUE(bench.eventuallyTells("\"Port\" of [Chamber_001] can't be -7; 502 is used."));
    // ReadTempAddr was not in the file above: besides replacing bad values, the defaults of absent
    // ones are written too.
    EXPECT_THAT(contentOf(bench.systemFolder + "\\EVType31.ini").toStdString(),
                testing::AllOf(testing::HasSubstr("MaxChambers=1"), testing::HasSubstr("ReadTempAddr=360")));
}
