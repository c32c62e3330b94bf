/*
 * Drives the calibration code against a simulated rig of relays, sources and meters, and checks
 * both the results that callers get and the state in which the devices end up. The fixture turns
 * calls that answer through a callback into plain return values: its helpers add steps to one
 * shared sequence and wait for the answer. A test first writes the kind of equipment or the meter
 * model into the session's settings, since the next call works by them, and connects the meter
 * before it reads. The shunt table and the verify points at the end are tested from plain values,
 * without a rig.
 */
#include "calibration/core/channels/ranges.h"
#include "calibration/core/equipment/setpoints.h"
#include "calibration/core/equipment/typedreading.h"
#include "calibration/core/start/leftovers.h"
#include "calibration/tests/core/bench.h"
#include "records/channel.h"
#include "simulator/calibrators/rig.h"
#include "simulator/meter/serialmeter.h"

using namespace calibration;
using namespace test;
using namespace std::chrono_literals;
using simulator::CalibrationRig;

namespace {

// Member order matters: the rig is started with a plain pointer to the bench's board, so the bench
// has to exist before it and outlive it. The constructor's body runs after all that, with the rig
// already there.
struct CalibrationEquipmentTest : testing::Test {
    CalibrationEquipmentTest()
    {
        // The pace isn't part of the fixture and would stay at 10 for later tests, so the
        // destructor sets it back to 1.
        platform::setPace(10);
        // The adapter name has to be on disk before load(), and the shunts are entered after it,
        // because a load begins from the saved settings and these are never saved.
        must(saveAdapterName(sample::sysPath, "tester0"));
        bench.load();
        auto &shunts = settings().equipment.shunts;
        // Gives the first four rows the locations 1, 3, 5 and 7. The index moves on in the second
        // assignment, so that one has to stay last. A RunShunt counts its rows from 1: the 0.05
        // ohm at index 3 is reported as row 4.
        for (std::size_t row = 0; const char *ohms : {"10000", "100", "1.0", "0.05"}) {
            shunts[row].location = QString::number(std::array{1, 3, 5, 7}[row]);
            shunts[row++].Value = ohms;
        }
    }
    ~CalibrationEquipmentTest() override { platform::setPace(1); }

    // Asks the bench on each call instead of keeping a reference, so that the helpers follow to
    // the session that is current after a bench.load().
    Session &session() { return *bench.session; }
    Settings &settings() { return session().settings; }

    // The outcome of what adds its steps.
    template<typename Value>
    Value outcomeOf(const std::function<void(Take<Value>)> &begin)
    {
        // Stays empty until the callback has come, which tells "no answer yet" from an answer that
        // is a failure. If the wait runs out, the test fails and the caller still gets a failure
        // to work with, so Value has to be a Result.
        std::optional<Value> outcome;
        begin([&](const Value &value) { outcome = value; });
        EXPECT_TRUE(eventually([&] { return outcome.has_value(); }));
        return outcome.value_or(failure("It never ended."));
    }
    Result<RunShunt> selectShunt(double amperes)
    {
        return outcomeOf<Result<RunShunt>>(
            [&](const auto &take) { session().equipment.SelectShunt(steps, true, 6, amperes, take); });
    }
    Result<void> selectVoltage(double volts)
    {
        return outcomeOf<Result<void>>(
            [&](const auto &done) { session().equipment.SelectVoltageSource(steps, 1, volts, done); });
    }
    Result<void> rest()
    {
        return outcomeOf<Result<void>>([&](const auto &done) { session().equipment.rest(steps, done); });
    }
    Result<void> connectMeter()
    {
        return outcomeOf<Result<void>>([&](const Done &done) {
            // Connecting makes sense only on an open port, so a failure to open goes straight to
            // the caller. The inner callback copies done, because it may run after the outer
            // function has returned.
            session().meter.OpenMasterCommPort(steps, false, [=, this](const Result<void> &opened) {
                opened ? session().meter.ConnectToMeter(steps, done) : done(opened);
            });
        });
    }
    // Without a shunt the meter's reading is taken as the current itself. The flag charges tells
    // which direction is expected: a discharge comes back with its sign turned, as
    // ReadsAMeterOnASerialPort shows with -0.25 A read as 0.25.
    Result<double> read(const std::optional<RunShunt> &shunt = {}, bool charges = true)
    {
        return outcomeOf<Result<double>>(
            [&](const auto &take) { session().meter.GetAutoMeterReading(steps, charges, shunt, take); });
    }
    Result<void> drive(double amperes)
    {
        return outcomeOf<Result<void>>([&](const auto &done) {
            session().output.SetCalOutput(steps, 0, true, fullRange, amperes, done,
                                          ControlType::ConstantCurrent);
        });
    }

    CalibrationBench bench;
    Operator user;
    Sequence steps;
    std::unique_ptr<CalibrationRig> rig = must(CalibrationRig::start({bench.board.get()}, "boards0"));
};

TEST_F(CalibrationEquipmentTest, ReadsAChannelThroughTheShuntThatFits)
{
    settings().meter.model = MeterModel::KS34465A;
    must(connectMeter());
    // The refused current comes first, so the readings near 2 A further down also show that the
    // refusal left nothing behind.
    EXPECT_FALSE(drive(6));
    must(drive(2));
    for (const auto &[kind, ohms] :
         {std::pair(Equipment::AutoCalibrator, 0.05), {Equipment::ModularAutoCalibrator, 0.05}}) {
        settings().equipment.equipment = kind;
        // At 2 A the 0.05 ohm shunt drops 0.1 V, and at 0.001 A the 100 ohm shunt in row 2 drops
        // 0.1 V as well. The reading through the shunt has to come back in amperes, hence near 2
        // and not near 0.1.
        const RunShunt shunt = must(selectShunt(2));
        EXPECT_EQ(shunt.ohms, ohms);
        EXPECT_EQ(shunt.row, 4);
        EXPECT_NEAR(must(read(shunt)), 2, 0.01) << int(kind);
        EXPECT_EQ(must(selectShunt(0.001)).row, 2);

        // No output may be set without one.
        EXPECT_FALSE(selectShunt(50));
        // Lets go of this kind of equipment before the settings name the next one.
        must(rest());
    }
    using Outputs = std::vector<std::pair<quint16, quint8>>;
    // The return type is plain auto, so this is a copy, and the comparison below doesn't touch the
    // device any more.
    const Outputs outputs = rig->relays->with([](const auto &device) { return device.outputs; });
    // The order of the writes counts as much as their values. The recorded list goes on with later
    // selections and rests, so just its first nine entries are compared.
    const Outputs selection{{888, 128}, {890, 6}, {890, 7}, {888, 1}, {890, 14},
                            {890, 15},  {888, 6}, {890, 2}, {890, 3}};
    EXPECT_TRUE(std::ranges::equal(selection, std::span(outputs).first(selection.size())));
}

TEST_F(CalibrationEquipmentTest, PutsAVoltageOnAChannel)
{
    settings().meter.model = MeterModel::HP34410A;
    must(connectMeter());
    for (const Equipment kind :
         {Equipment::AutoCalibrator, Equipment::ModularAutoCalibrator, Equipment::AutoVSource}) {
        settings().equipment.equipment = kind;
        must(selectVoltage(2.5));
        // These two calls merely add their steps. Waiting for the reading that is added behind
        // them covers them too.
        session().meter.SetMeter(steps, Meter::Quantity::Voltage);
        session().meter.InitLabMeter(steps, Meter::Quantity::Voltage);
        const auto volts = outcomeOf<Result<double>>(
            [&](const auto &take) { session().meter.ReadLabMeter(steps, true, take); });
        EXPECT_NEAR(must(volts), 2.5, 0.05) << int(kind);
        // The board reports 16 bits for 5 V, so 2.5 V is about 32768. The status may lag behind
        // the meter and is therefore polled.
        EXPECT_TRUE(eventually(
            [&] { return std::abs(bench.board->status(0).voltage / 65535.0 * 5 - must(volts)) < 0.01; }));
        must(rest());
        // 40000 is about 3.05 V, well above the 2.5 V selected before, so the channel is no longer
        // held by the source.
        EXPECT_TRUE(eventually([&] { return bench.board->status(0).voltage > 40000; }));
    }
}

// The next start doesn't know that equipment any more, as nobody had saved the settings.
TEST_F(CalibrationEquipmentTest, IsSwitchedOffAfterTheProgramWasKilled)
{
    settings().equipment.equipment = Equipment::AutoVSource;
    must(selectVoltage(2.5));
    // Stands for the next start. The choice of equipment went with the old session, so whatever is
    // found to be switched on must have been noted outside the settings.
    bench.load();
    QString told;
    switchOffLeftovers(session(), [&](const QString &text) { told = text; });
    EXPECT_TRUE(eventually([&] { return !told.isEmpty(); }));
    EXPECT_TRUE(told.endsWith("Switched off now: Auto V Source.")) << told.toStdString();
    EXPECT_EQ(rig->source->with([](const auto &device) { return device.volts; }), 0);

    // Another start has nothing left to tell, so the first one has also cleared what was noted.
    told.clear();
    bench.load();
    switchOffLeftovers(session(), [&](const QString &text) { told = text; });
    EXPECT_TRUE(told.isEmpty());
}

TEST_F(CalibrationEquipmentTest, IsSwitchedOffWithoutEvents)
{
    for (const Equipment kind : {Equipment::AutoCalibrator, Equipment::AutoVSource}) {
        settings().equipment.equipment = kind;
        must(selectVoltage(2.5));
        // The file is looked for right after the call, with no waiting in between: at exit nothing
        // may depend on events that are processed later.
        switchOffAtExit(session());
        EXPECT_FALSE(platform::fileExists(sample::sysPath + "\\Switched On.txt")) << int(kind);
        bench.load();
    }
    // The last pass had put 2.5 V on this source, so 0 shows that the device itself was reached
    // and not just the file removed.
    EXPECT_EQ(rig->source->with([](const auto &device) { return device.volts; }), 0);
}

TEST_F(CalibrationEquipmentTest, NamesTheDeviceThatDoesNotObey)
{
    settings().equipment.equipment = Equipment::ModularAutoCalibrator;
    rig->modules->with([](auto &device) { device.faults.lostRequests = 1; });
    EXPECT_TRUE(selectShunt(1)); // after a repeat
    rig->modules->with([](auto &device) { device.status = "Relay stuck"; });
    EXPECT_THAT(selectShunt(1).error().toStdString(),
                testing::HasSubstr("Modular AutoCalibrator at 192.168.127.15 reports \"Relay stuck\""));
    // The modules have to be well again, or their complaint would hide the silence of the source
    // that is tested next.
    rig->modules->with([](auto &device) { device.status = "OK"; });
    rig->source->setFaults({.silent = true});
    EXPECT_THAT(selectVoltage(1).error().toStdString(),
                testing::HasSubstr("Auto V Source at 192.168.127.16 doesn't answer"));
    // The message has to name the address from the settings, so it changes with them.
    settings().equipment.VSource_IPAddr = "192.168.127.20";
    EXPECT_THAT(selectVoltage(1).error().toStdString(), testing::HasSubstr("at 192.168.127.20 doesn't"));

    // Index 1 is row 2, the 100 ohm shunt that 0.001 A would need.
    settings().equipment.shunts[1].location.clear();
    EXPECT_THAT(selectShunt(0.001).error().toStdString(),
                testing::HasSubstr("Shunt locations have not been defined"));
}

TEST_F(CalibrationEquipmentTest, ReadsNoZeroFromAMeterThatFails)
{
    settings().meter.model = MeterModel::KS34470A;
    must(connectMeter());
    must(drive(1));
    // Spoils a single reading. It must end as an error and not as a number, and the next one is
    // good again without any question to the operator.
    rig->meter->with([](auto &device) { device.overloads = 1; });
    EXPECT_THAT(read().error().toStdString(), testing::HasSubstr("overloaded"));
    EXPECT_NEAR(must(read()), 1, 0.01);
    EXPECT_THAT(user.seen(), testing::IsEmpty());

    rig->meter->with([](auto &device) {
        device.garbled = 1;
        device.errors = {-410, 550};
    });
    // The answers are queued before the reading begins, one for each of the three messages and in
    // their order. A Yes is needed for the question whether to connect.
    for (const platform::Button button : {platform::Button::Ok, platform::Button::Yes, platform::Button::Ok})
        user.willAnswer(button);
    EXPECT_NEAR(must(read()), 1, 0.01); // once more
    EXPECT_THAT(user.seen(), testing::ElementsAre("Querry Interrupted: increase meter delay",
                                                  "Meter Not in Remote.  Attempt to Connect?",
                                                  "Attempt to Connect to Meter Successful."));
    // The meter still sees +1 A while a discharge is expected. The reading succeeds nevertheless,
    // and the operator is told.
    EXPECT_TRUE(read({}, false));
    EXPECT_EQ(user.seen().last(), "Unexpected current direction");

    rig->meter->setFaults({.silent = true});
    EXPECT_THAT(read().error().toStdString(), testing::HasSubstr("Not reading meter properly"));
    settings().meter.IP = "192.168.127.99";
    // The open connection would still lead to the old address, so it is closed before connecting
    // to one where no meter of the rig answers.
    session().meter.close();
    EXPECT_EQ(connectMeter().error(), "Meter is not available.");
}

TEST_F(CalibrationEquipmentTest, ReadsAMeterOnASerialPort)
{
    // This meter gets its current from the function given here and not from the rig, so no output
    // has to be driven.
    const auto meter =
        must(simulator::SerialMeter::start(1, [] { return simulator::Meter::Input{.amperes = -0.25}; }));
    settings().meter.model = MeterModel::HP34401A;
    must(connectMeter());
    EXPECT_EQ(must(read({}, false)), 0.25);
    // A meter on a serial port has to be put into remote mode by a command of its own.
    EXPECT_TRUE(meter->with([](const auto &device) { return device.heard.contains("SYST:REM;:SYST:BEEP"); }));
}

TEST_F(CalibrationEquipmentTest, IsAtRestHoweverARunEnds)
{
    settings().equipment.equipment = Equipment::AutoCalibrator;
    settings().prompts.meterModeChange = true;
    settings().meter.model = MeterModel::KS34465A;
    must(connectMeter());
    const auto connects = [&](int connection) { // it obeys without an answer
        return eventually([&] {
            return rig->relays->with([&](const auto &device) { return device.latches[2] == connection; });
        });
    };
    for (const int afterMs : {0, 20, 150, 300, 500}) { // in the midst of one wait or another
        must(selectShunt(2));
        EXPECT_TRUE(connects(6));
        bool hasCome = false;
        calibration::Run &run = session().run;
        // The reading is added to the run's own steps and not to those of the fixture, so that
        // run.stop() ends it too.
        must(run.start({.isAutomatic = true}, [&] {
            run.setOutput({}, 2);
            session().meter.GetAutoMeterReading(run.steps, true, {}, [&](const auto &) { hasCome = true; });
        }));
        processEventsFor(std::chrono::milliseconds(afterMs));
        run.stop();
        // The checks below mean nothing while the run is still ending, so the test gives up here
        // if it never becomes idle.
        ASSERT_TRUE(eventually([&] { return run.checkIdle().has_value(); }));
        EXPECT_TRUE(connects(0));
        EXPECT_EQ(bench.board->status(0).RF1 & records::modeCodeMask, simulator::Idle);
        processEventsFor(100ms);
        // Looked at twice, as a step left over from the stopped run could switch the output on
        // again later. The mask leaves out the other bits of RF1.
        EXPECT_EQ(bench.board->status(0).RF1 & records::modeCodeMask, simulator::Idle);
        EXPECT_FALSE(hasCome);
    }
}

TEST_F(CalibrationEquipmentTest, TakesAReadingFromTheOperator)
{
    const auto typed = [&](const TypedReading &reading) {
        // The outer optional tells whether the callback has come, the inner one whether there is a
        // number: after Cancel it has come with none.
        std::optional<std::optional<double>> value;
        InputMeterReading(session(), steps, reading, [&](const auto &given) { value = given; });
        EXPECT_TRUE(eventually([&] { return value.has_value(); }));
        return value.value_or(std::nullopt);
    };
    // Three answers in turn: a text with a unit, which is refused, the OK to that refusal, and
    // "1,5", which counts as 1.5 with its decimal comma.
    user.willAnswer(platform::Button::Ok, "1,5 A");
    user.willAnswer(platform::Button::Ok);
    user.willAnswer(platform::Button::Ok, "1,5");
    EXPECT_EQ(typed({.kind = TypedReading::Kind::ECC, .setValue = 1.48, .isInVolts = true}), 1.5);
    EXPECT_THAT(user.seen(), testing::ElementsAre("Enter Meter Reading in Volts", "Invalid Value, try again",
                                                  "Enter Meter Reading in Volts"));
    user.willAnswer(platform::Button::Cancel);
    EXPECT_EQ(typed({}), std::nullopt);
}

TEST(TheShuntTable, IsSortedForTheModularAutoCalibratorOnly)
{
    EquipmentSettings equipment;
    for (std::size_t row = 0; const char *ohms : {"0.001", "1", "0,1", "0.01", "10", "0.5", "5", "2"}) {
        // Each offset equals its own resistance, so a sort that moved the values without their
        // offsets would be noticed.
        equipment.shunts[row].VOffset = ohms;
        equipment.shunts[row++].Value = ohms;
    }
    const auto ohmsOf = [&](Equipment kind) {
        equipment.equipment = kind;
        std::vector<double> ohms;
        for (const RunShunt &shunt : must(LoadShuntTable(equipment))) {
            EXPECT_EQ(shunt.offset, shunt.ohms);
            ohms.push_back(shunt.ohms);
        }
        return ohms;
    };
    // The modular kind takes all eight rows, largest first. The other kind takes the first four in
    // the order in which they were entered.
    EXPECT_THAT(ohmsOf(Equipment::ModularAutoCalibrator),
                testing::ElementsAre(10, 5, 2, 1, 0.5, 0.1, 0.01, 0.001));
    EXPECT_THAT(ohmsOf(Equipment::AutoCalibrator), testing::ElementsAre(0.001, 1, 0.1, 0.01));
    // One value that isn't a number refuses the whole table instead of dropping its row.
    equipment.shunts[2].Value = "x";
    EXPECT_FALSE(LoadShuntTable(equipment));
}

TEST(VerifyPoints, ThatAreEmptyAreSwitchedOffInAmperes)
{
    const CalibrationBench bench;
    VerificationPoints points;
    // Range 4 is found at index 3. High is empty and Low is a blank, and both count as 0 A while
    // the value type is 1. With type 0 an empty point is an error.
    points.ranges[3] = {"", "2", " ", 1};
    for (const auto &[point, amperes] :
         {std::pair(VerifyPoint::High, 0.0), {VerifyPoint::Mid, 2.0}, {VerifyPoint::Low, 0.0}})
        EXPECT_EQ(must(GetVerifyPointCurrent(bench.session->tester, points, 0, 4, true, point)), amperes);
    points.ranges[3].valueType = 0;
    EXPECT_FALSE(GetVerifyPointCurrent(bench.session->tester, points, 0, 4, true, VerifyPoint::High));
}

} // namespace
