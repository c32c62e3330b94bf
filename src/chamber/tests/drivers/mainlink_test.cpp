/*
 * Runs the chamber types that share one line against simulated chambers and compares the bytes on
 * the line with what the tester ordered. A test starts the line first, then a bench with the
 * type's settings, gives orders through the shared blocks and waits for lines told, bytes heard or
 * readings. Some chambers are left out, lose replies, refuse requests or answer nonsense, to show
 * that a failure is told and stays with its own chamber.
 */
#include "chamber/tests/bench/bench.h"
#include "simulator/chamber/mainline.h"
#include "simulator/chamber/modbusunit.h"

#include <random>

using namespace test;
using simulator::MainLine;
using simulator::ModbusUnit;

namespace {

using Line = simulator::SerialChamber<MainLine>;

// Answers with the beginning of the request and random bytes behind it.
class Babbler final : public simulator::ChamberUnit
{
    // Repeating the beginning of the request gets the reply past the first checks of a driver,
    // such as an address or a function code, so that the random rest reaches the code behind them.
    QByteArray answer(QByteArrayView bytes) override
    {
        constexpr int longest = 40;
        // The length runs from 0 to the whole request. The + 1 also keeps the divisor from being
        // zero when the request is empty.
        QByteArray reply = bytes.first(qsizetype(m_random() % quint64(bytes.size() + 1))).toByteArray();
        for (auto more = m_random() % longest; more > 0; --more)
            reply += char(m_random());
        return reply;
    }

    // Not seeded, so it yields the same sequence of numbers in each run.
    std::minstd_rand m_random;
};

// A request may come in pieces.
bool hasHeard(Line &line, const QByteArray &piece)
{
    // The pieces are joined before the search, so one that is split over two of them is found as
    // well.
    return line.with([&](MainLine &each) { return each.heard.join().contains(piece); });
}

// Gives each chamber its own number as UnitID. The section names have two fixed zeros, so this
// holds for up to 9 chambers.
QByteArray settingsFor(int chambers)
{
    QByteArray settings = "[General_Settings]\nMaxChambers=" + QByteArray::number(chambers) + '\n';
    for (int number = 1; number <= chambers; ++number) {
        const QByteArray text = QByteArray::number(number);
        settings += "[Chamber_00" + text + "]\nUnitID=" + text + '\n';
    }
    return settings;
}

} // namespace

// One row of the table below: a type, what chamber 3 is ordered and the bytes that must reach it.
// With stops set, the test goes on to stop chamber 4.
struct Order {
    int type;
    float celsius;
    std::optional<float> humidity;
    QByteArray request; // a part of what the third chamber hears
    bool stops = false;
};

class MainLinkType : public testing::TestWithParam<Order>
{
};

TEST_P(MainLinkType, GivesEachChamberWhatIsMeantForItBehindDeadOnes)
{
    const Order &order = GetParam();
    // Only 3 and 4 are on the line. The order for chamber 1 gets no reply and must not keep the
    // others from theirs.
    const auto line = must(Line::start(1, order.type, std::vector{3, 4}));
    ChamberBench bench({.type = order.type, .settings = settingsFor(4)});
    bench.set(1, 99, 99);
    bench.set(3, order.celsius, order.humidity);
    bench.set(4, 60, order.humidity);
    EXPECT_TRUE(bench.eventuallyTells("Chamber 4 is set to 60.0 °C"));
    // The third may have its turn behind the fourth.
    EXPECT_TRUE(eventually([&] { return hasHeard(*line, order.request); }));
    const auto third = bench.read(3), fourth = bench.read(4);
    ASSERT_TRUE(third && fourth);
    // An order without humidity also expects a reading without one, as the two optionals are
    // compared as they are.
    EXPECT_EQ(std::tuple(third->celsius, third->humidity), std::tuple(order.celsius, order.humidity));
    EXPECT_EQ(fourth->celsius, 60.0f);
    EXPECT_THAT(bench.lines(), testing::Contains("Failed setting chamber 1"));
    if (!order.stops)
        return;
    // Both chambers hear the same line, so a stop that went to the wrong address would show in
    // chamber 3.
    bench.stop(4);
    EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(4); }));
    line->with([](MainLine &all) {
        EXPECT_TRUE(all.climateOf(3).isRunning());
        EXPECT_FALSE(all.climateOf(4).isRunning());
    });
}

// The requests show how each type writes -12.5 °C. In tenths it is -125 or FF83, in hundredths
// -1250 or FB1E, which type 58 sends low byte first as 1EFB. As a float it is C1480000, which type
// 56 sends low word first. Type 39 addresses chamber 3 as unit 2, one below its number.
INSTANTIATE_TEST_SUITE_P(
    , MainLinkType,
    testing::Values(
        Order{27, -12.5f, 50, "3,TEMP,S-12.5\r\n"},
        Order{29, -12.5f, 50, QByteArray::fromHex("0306003CFF83")},
        Order{30, -12.5f, 50, "03WRD,01,0102,FB1E"}, Order{34, -12.5f, {}, "003,WRD,02,1000,FF83,0152,0001,"},
        Order{36, -12.5f, 50, "003WRP,0012,\x22\x2E\x03\r\n"},
        Order{37, -12.5f, 50, QByteArray::fromHex("03060024FF83")},
        Order{39, -12.5f, 50, QByteArray::fromHex("02060026FF83")},
        Order{41, -12.5f, 50, "@0315FF8301F4" + QByteArray(19, '0')},
        Order{48, -12.5f, 50, QByteArray::fromHex("03060002FB1E"), true},
        Order{49, 25, 50,
              "STX,0,3,W,prog1.pgm,100,2,150,-70,25.00,50.0,0,0,0,0,0,0,25.00,50.0,336,15,0,0,0,0,END", true},
        Order{56, -12.5f, {}, QByteArray::fromHex("031008700002040000C148")},
        Order{58, -12.5f, {}, "%03#WDD06012060121EFB", true},
        Order{59, -12.5f, {}, QByteArray::fromHex("03061FA4FF83"), true}),
    [](const auto &each) { return std::to_string(each.param.type); });

// Each case gives one order to chamber 1 and states what must be heard and told. A case without
// bytes to hear is an order that must not change the chamber's set point.
TEST(MainLinkTypes, KeepTheRulesOfTheirChambers)
{
    struct Case {
        int type;
        std::optional<float> celsius, humidity;
        QByteArray heard; // "": nothing but questions
        QString told = "Chamber 1 is set to ";
        QByteArray settings = "";
    };
    const QString chart = "Error: Temperature setpoint must be at least ";
    // Type 41 replaces 300 °C, which is out of range, by 25.00 and sends 250 tenths, 00FA. Type 49
    // can't keep 15 % at 10 °C, so it tells the limit and sends the temperature with humidity 0.0.
    // For type 58, Decimal=1 makes -5 °C -50 tenths, FFCE, sent low byte first as CEFF.
    for (const Case &each : {
             Case{27, 25, {}, "1,MODE,CONSTANT\r\n"},
             Case{27, 25, {}, "1,RELAY, ON, 1\r\n"},
             Case{27, 25, {}, "1,RELAY, OFF, 2, 4, 5, 6, 7, 8, 9, 10, 11, 12\r\n"},
             Case{29, 25, {}, QByteArray::fromHex("010600160001")},
             Case{33, -12.5f, {}, "OUT_SP_00_-12.50\r\n"},
             Case{33, 0, {}, "OUT_SP_00_0.00\r\n"},
             Case{41,
                  300,
                  {},
                  "@011500FA02BC",
                  "300.00 is outside -200 to 250 degC range allowed for chamber 1. Setting to 25.00"},
             Case{48, {}, 40, QByteArray::fromHex("0106000C0FA0")},
             Case{48, 201, {}, "", "Temperature must remain within -99 to +200 deg C."},
             Case{49, 10, 15, ",10.00,0.0,336,", chart + "15 degC with Humidity setpoint from 30-39%."},
             Case{49, 151, {}, "", "Error: Temperature setpoint from -70 to 150 degrees C is required."},
             Case{49, {}, 50, "", "Failed setting chamber 1"},
             Case{
                 58, -5, {}, "%01#WDD0601206012CEFF", "Chamber 1 is starting.", "[Chamber_001]\nDecimal=1\n"},
             Case{59, 4000, {}, "", "4000 is more than such a chamber can be told."},
         }) {
        SCOPED_TRACE(QString("type %1 %2").arg(each.type).arg(each.told).toStdString());
        const auto line = must(Line::start(1, each.type, std::vector{1}));
        ChamberBench bench({.type = each.type, .settings = each.settings});
        // Bits 0 and 2 are wanted on, but the mask takes bit 2 out. So type 27 switches relay 1
        // on, leaves relay 3 out of both requests and switches the rest off.
        bench.share.extension(1).DigOut = 5;
        bench.share.extension(1).DigOutMask = 4;
        bench.set(1, each.celsius, each.humidity);
        EXPECT_TRUE(bench.eventuallyTells(each.told));
        EXPECT_TRUE(eventually([&] { return hasHeard(*line, each.heard) || each.heard.isEmpty(); }));
        if (each.heard.isEmpty()) {
            // Still the 22 °C that the simulated chamber began with, so the refused order didn't
            // get through.
            EXPECT_EQ(line->with([](MainLine &all) { return all.climateOf(1).wanted().celsius; }), 22);
        }
    }
}

// Channels wait for each other by such a step.
TEST(MainLinkTypes, StayAsTheyAreAtAStepWithoutASetPoint)
{
    for (const int type : {27, 29, 41, 48}) {
        SCOPED_TRACE(type);
        const auto line = must(Line::start(1, type, std::vector{1}));
        // What an order could change in the chamber, taken before the bench starts and again after
        // the step.
        const auto untouched = [&] {
            return line->with([](MainLine &all) {
                return std::pair(all.climateOf(1).isRunning(), all.climateOf(1).wanted().celsius);
            });
        };
        const auto before = untouched();
        ChamberBench bench({.type = type});
        bench.share.extension(1).DigOut = 1;
        bench.share.extension(1).DigOutMask = 0xFFFE; // the others are left alone
        bench.set(1, {});
        EXPECT_TRUE(bench.read(1)); // which has its turn behind the set point
        EXPECT_EQ(untouched(), before);
        EXPECT_FALSE(hasHeard(*line, "MODE"));
        // Outputs are part of a step even without a set point: type 27 still switches the one
        // relay that the mask leaves to it.
        EXPECT_EQ(hasHeard(*line, "1,RELAY, ON, 1\r\n"), type == 27);
    }
}

// System.ini names port 2, yet the order for chamber 3 must arrive at port 3. Nothing is connected
// for chamber 1, so its order fails, and the chamber at port 2 must hear nothing at all.
TEST(MainLinkTypes, FindEachChamberAtItsOwnPortWhereThePortIsTheAddress)
{
    const auto second = must(Line::start(2, 39, std::vector{2})),
               third = must(Line::start(3, 39, std::vector{3}));
    ChamberBench bench({.type = 39,
                        .settings = settingsFor(3),
                        .system = "Environmental_Chamber_Use_COM_port=1\nCOM_Port_No=2\n"});
    bench.set(1, 99);
    bench.set(3, 40);
    EXPECT_TRUE(bench.eventuallyTells("Chamber 3 is set to 40.0 °C"));
    EXPECT_TRUE(bench.eventuallyTells("Failed setting chamber 1"));
    EXPECT_EQ(bench.read(3).value().celsius, 40.0f);
    EXPECT_TRUE(second->with([](MainLine &all) { return all.heard.isEmpty(); }));
}

// A set point in the wrong register would be another setting.
TEST(MainLinkTypes, WriteNothingUntilTheChamberHasToldItsDataMap)
{
    const auto line = must(Line::start(1, 56, std::vector{1}));
    line->with([](MainLine &all) {
        all.chamber<ModbusUnit>(1).registers = {{4, 7}, {1008, 36}};
        all.chamber<ModbusUnit>(1).climate.set({.celsius = 22});
    });
    ChamberBench bench({.type = 56});
    // The first reply is lost, so the first order has to fail. The second finds the chamber
    // answering and goes through.
    line->faults.lostReplies = 1;
    bench.set(1, 40);
    EXPECT_TRUE(bench.eventuallyTells("Failed setting chamber 1"));
    bench.set(1, 40);
    EXPECT_TRUE(bench.eventuallyTells("Chamber 1 is set to 40.0 °C"));
    // 0870 is register 2160, where type 56 writes with another data map. This chamber's map leads
    // to 0A50, register 2640, and 40 °C goes there as the float 42200000 with its low word first.
    EXPECT_FALSE(hasHeard(*line, QByteArray::fromHex("01100870")));
    EXPECT_TRUE(hasHeard(*line, QByteArray::fromHex("01100A50000204000042 20")));
}

TEST(MainLinkTypes, TakeNothingForSuccessButTheChambersWord)
{
    {
        const auto line = must(Line::start(1, 29, std::vector{1}));
        line->with([](MainLine &all) {
            auto &unit = all.chamber<ModbusUnit>(1);
            // After each read the unit refuses the one request that follows.
            unit.onRead = [&unit](quint16) { unit.refusals = 1; }; // the set point, which follows the mode
        });
        ChamberBench bench({.type = 29});
        bench.set(1, 40);
        EXPECT_TRUE(bench.eventuallyTells("Failed setting chamber 1"));
        EXPECT_FALSE(hasHeard(*line, QByteArray::fromHex("01060016"))); // the mode that switches it on
    }
    // Here the command itself goes through but its confirmation doesn't come. Both must be told,
    // and the order counts as failed.
    const auto echoing = must(simulator::SerialChamber<ModbusUnit>::start(1, ModbusUnit::Framing::Rtu));
    echoing->with([](ModbusUnit &unit) { unit.registers[30] = 1; });
    ChamberBench bench({.type = 48});
    bench.set(1, 40);
    EXPECT_TRUE(bench.eventuallyTells("Command sent; temp. confirmation from Chamber 1 not received"));
    EXPECT_TRUE(bench.eventuallyTells("Failed setting chamber 1"));
}

TEST(MainLinkTypes, SurviveAnyReply)
{
    // One babbler serves all types in turn, so it is started outside the loop and outlives each
    // bench.
    const auto line = ChamberBench::onUdp<Babbler>(1, 6767);
    for (const int type : {22, 27, 29, 30, 33, 34, 36, 37, 39, 41, 48, 49, 56, 57, 58, 59}) {
        SCOPED_TRACE(type);
        ChamberBench bench({.type = type, .system = "Environmental_Chamber_Use_IP=1\n", .haste = 1000});
        for (int time = 0; time < 10; ++time) {
            bench.set(1, 40, 50);
            // Gives the driver a moment to take the order and choke on the replies. The result is
            // not looked at, since random bytes may happen to make a valid reading.
            bench.read(1, std::chrono::milliseconds(30));
            bench.stop(1);
            bench.read(1, std::chrono::milliseconds(30));
        }
        // Shows that the controller is still at work after ten rounds and has noticed the
        // nonsense.
        EXPECT_TRUE(bench.eventuallyTells("Failed "));
    }
}

TEST(MainLinkTypes, TellWhatTheirRelaysSayAndTakeNoErrorForATemperature)
{
    {
        const auto line = must(Line::start(1, 27, std::vector{1}));
        ChamberBench bench({.type = 27});
        // Bits 0 and 2, that is the first and the third relay.
        EXPECT_EQ(bench.read(1).value().inputs, 5);
    }
    {
        const auto thermostat = must(Line::start(1, 33, std::vector{1})); // repeats the whole request
        ChamberBench bench({.type = 33});
        // The reply starts with the request itself, so the temperature has to be found behind the
        // echo. An absent reading becomes an empty one, which fails the comparison without an
        // exception.
        EXPECT_EQ(bench.read(1).value_or(chamber::Reading()).celsius, 22);
    }
    // The 3 in ERR_3 must not pass for a temperature of 3 °C.
    const auto bath = must(simulator::SerialChamber<simulator::TextUnit>::start(
        1, "\r\n", [](simulator::TextUnit &, const QByteArray &) { return QByteArray("ERR_3\r\n"); }));
    ChamberBench bench({.type = 33});
    EXPECT_FALSE(bench.read(1, std::chrono::seconds(1)));
    EXPECT_TRUE(bench.eventuallyTells("Chamber 1 reports \"ERR_3\" in place of a temperature."));
}
