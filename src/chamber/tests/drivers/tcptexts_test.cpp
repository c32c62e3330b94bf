#include "chamber/tests/bench/bench.h"
#include "simulator/chamber/modbuschamber.h"
#include "simulator/chamber/textchamber.h"

#include <QRegularExpression>

using namespace test;
using simulator::ModbusChamber;
using simulator::TextChamber;
using testing::Contains;
using testing::ElementsAre;

namespace {

const QByteArray fourChambers = "[General_Settings]\nMaxChambers=4\n";

struct Kind {
    int type;
    quint16 port;
    bool starts = false, stops = false;
    int offset = 0; // of its addresses
};

template<typename Unit>
void expectEachAtItsOwnSetPoint(const Kind &kind)
{
    const auto third = ChamberBench::onTcp<Unit>(3 + kind.offset, kind.port, kind.type);
    const auto fourth = ChamberBench::onTcp<Unit>(4 + kind.offset, kind.port, kind.type);
    const auto runs = [](const auto &chamber) {
        return chamber->with([](auto &peer) { return peer.unit.climate.isRunning(); });
    };
    third->with([](auto &peer) { peer.answersInPieces = true; });
    ChamberBench bench({.type = kind.type, .settings = fourChambers});
    bench.set(1, 90);
    bench.set(3, 30.5f);
    bench.set(4, -20.5f);
    EXPECT_TRUE(bench.reaches(3, 30.5f));
    EXPECT_TRUE(bench.reaches(4, kind.type == 54 ? -10 : -20.5f));
    EXPECT_EQ(bench.controller->statusOf(1).sent.celsius, std::nullopt);
    EXPECT_TRUE(runs(third));

    bench.stop(3);
    EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(3); }));
    EXPECT_EQ(runs(third), !kind.stops);
    EXPECT_TRUE(runs(fourth));

    fourth->with([&](auto &peer) {
        peer.powerCycle();
        peer.unit.climate.setRunning(!kind.starts);
    });
    bench.set(4, 60);
    EXPECT_TRUE(bench.reaches(4, 60));
}

QStringList heardBy(auto &chamber)
{
    return chamber->with([](auto &peer) {
        QStringList requests;
        for (const QByteArray &request : peer.unit.heard)
            requests << QString::fromLatin1(request).remove(QChar(0));
        return requests;
    });
}

QStringList ordersTo(auto &chamber) // all but questions
{
    return heardBy(chamber).filter(QRegularExpression("[^?]$"));
}

} // namespace

TEST(TcpTypes, KeepEachChamberAtItsOwnSetPointWhileTheFirstTwoAreDead)
{
    for (const Kind &kind : {Kind{26, 10001}, Kind{42, 10001}, Kind{43, 10001}}) {
        SCOPED_TRACE(kind.type);
        expectEachAtItsOwnSetPoint<ModbusChamber>(kind);
    }
    for (const Kind &kind :
         {Kind{24, 1080}, Kind{28, 8888}, Kind{45, 57732, true}, Kind{60, 57732, true, true},
          Kind{47, 54321, true, true}, Kind{54, 9000}, Kind{61, 2049, true, true}}) {
        SCOPED_TRACE(kind.type);
        expectEachAtItsOwnSetPoint<TextChamber>(kind);
    }
}

TEST(Type43, TakesItsRegistersAsHexadecimalTexts)
{
    const auto chamber = ChamberBench::onTcp<ModbusChamber>(3, 10001, 26); // which has other registers
    ChamberBench bench({.type = 43,
                        .settings = "[General_Settings]\nMaxChambers=3\n"
                                    "[Chamber_003]\nRead_Addr=0x11a9\nSet_Addr=1581\n"});
    bench.set(3, 200.1f);
    EXPECT_TRUE(bench.eventuallyTells("Failed setting chamber 3"));
    bench.set(3, 45);
    EXPECT_TRUE(bench.reaches(3, 45));
    const QByteArray settings = contentOf(bench.systemFolder + "\\EVType43.ini");
    EXPECT_TRUE(settings.contains("Read_Addr=$11A9\r\nSet_Addr=$1581\r\n")) << settings.toStdString();
}

TEST(Type28, WritesOnlyWhatTheChamberDoesntHaveAndAlwaysStartsItAgain)
{
    const auto chamber = ChamberBench::onTcp<TextChamber>(3, 8888, 28);
    ChamberBench bench({.type = 28, .settings = fourChambers});
    bench.set(3, 22.1f);
    EXPECT_TRUE(bench.eventuallyTells("Chamber 3 is set to 22.1 °C"));
    EXPECT_TRUE(ordersTo(chamber).isEmpty());

    bench.set(3, 30);
    EXPECT_TRUE(bench.reaches(3, 30));
    EXPECT_THAT(ordersTo(chamber), ElementsAre("STOP", "SETP1,30.0", "RUNM"));

    // The set point arrives, but its acknowledgement doesn't.
    chamber->with([](auto &peer) { peer.unit.heard.clear(); });
    bench.set(3, 40);
    EXPECT_TRUE(eventually([&] {
        return chamber->with([](auto &peer) {
            const bool isStopped = !peer.unit.climate.isRunning();
            peer.faults.lostReplies = isStopped;
            return isStopped;
        });
    }));
    EXPECT_TRUE(bench.reaches(3, 40));
    EXPECT_EQ(ordersTo(chamber).last(), "RUNM");
}

TEST(Type45, KeepsToTheLimitsThatTheChamberTells)
{
    const auto chamber = ChamberBench::onTcp<TextChamber>(3, 57732, 45);
    ChamberBench bench({.type = 45, .settings = fourChambers});
    EXPECT_TRUE(bench.reaches(3, 22));
    bench.set(3, 125, 55.6f);
    EXPECT_TRUE(
        bench.eventuallyTells("User input error: Temperature setpoint must be within chamber limits."));
    EXPECT_TRUE(bench.eventuallyTells("Chamber 3 is set to 55.6 %RH"));
    bench.set(3, 115);
    EXPECT_TRUE(bench.reaches(3, 115));
    EXPECT_THAT(ordersTo(chamber), ElementsAre("1,MODE,CONSTANT", "1,HUMI,S56", "1,TEMP,S115.0"));
}

TEST(Type47, TellsWhetherItRunsAndTakesMinus99ForAStop)
{
    const auto chamber = ChamberBench::onTcp<TextChamber>(3, 54321, 47);
    ChamberBench bench({.type = 47, .settings = fourChambers + "Port=80\n"});
    EXPECT_TRUE(bench.eventuallyTells("Port number 80 is illegal."));
    const auto inputsAre = [&](int inputs) {
        return eventually([&] { return bench.read(3).value_or(chamber::Reading()).inputs == inputs; });
    };
    bench.set(3, 50);
    EXPECT_TRUE(inputsAre(1));
    bench.set(3, -99.2f);
    EXPECT_TRUE(inputsAre(0));
    EXPECT_EQ(heardBy(chamber).filter("OUT_SP"), QStringList{"OUT_SP_00_50.00"});
}

TEST(Type47, SimulatesItsChambersWithoutAnyConnection)
{
    ChamberBench bench({.type = 47, .settings = "[Chamber_001]\nDebugTemp=30\n"});
    EXPECT_EQ(bench.read(1).value().celsius, 30);
    bench.set(1, 50);
    EXPECT_TRUE(bench.eventuallyTells("    Simulating OUT_SP_00_50.00 command to chamber 1"));
}

TEST(Type61, AChamberThatAnAlarmHasStoppedIsAFaultAndGetsNoSetPoint)
{
    const QByteArray mark(1, char(0xB6));
    std::atomic_bool hasAlarm = true;
    const auto answer = [&](simulator::TextUnit &, const QByteArray &request) {
        if (request.startsWith("10012"))
            return "1" + mark + (hasAlarm ? "9" : "7") + "\r\n";
        if (request.startsWith("17110"))
            return "1" + mark + "2" + mark + "14" + mark + "15\r\n";
        if (request.startsWith("17025"))
            return "1" + mark + (request.endsWith("15") ? "1" : "0") + "\r\n";
        return request.startsWith("11004") ? "1" + mark + "22.0\r\n" : QByteArray("1\r\n");
    };
    const auto chamber = ChamberBench::onTcp<simulator::TextUnit>(3, 2049, "\r\n", answer);
    ChamberBench bench({.type = 61, .settings = fourChambers});
    const auto isFaulty = [&] { return (bench.share.flags(3) & records::EVFlag::Fault) != 0; };
    const auto isMarked = [&] { return bench.controller->statusOf(3).reportsError; };
    bench.set(3, 200, 50);
    EXPECT_TRUE(eventually(isMarked) && isFaulty());
    EXPECT_EQ(bench.controller->host().lamp().text, "Chamber Alarm Stopped!!");
    EXPECT_TRUE(heardBy(chamber).filter("11001").isEmpty());

    hasAlarm = false;
    EXPECT_TRUE(bench.eventuallyTells("Chamber 3 is set to 180.0 °C"));
    EXPECT_FALSE(isFaulty() || isMarked());
    EXPECT_THAT(heardBy(chamber).filter("11001"), ElementsAre("11001¶1¶1¶180.0"));

    hasAlarm = true;
    bench.set(3, 20);
    ASSERT_TRUE(eventually(isMarked));
    putFile(bench.systemFolder + "\\EVType61.ini",
            "[General_Settings]\nMaxChambers=1\n[Chamber_001]\nActive=0\n");
    EXPECT_TRUE(eventually([&] { return !isFaulty() && !isMarked(); }));
    EXPECT_EQ(bench.controller->host().lamp().text, "");
}

TEST(TelnetTypes, SendBothValuesWithOutputsThatStartAndStop)
{
    struct Case {
        int type;
        std::optional<float> celsius;
        float humidity;
        QByteArray settings;
        QString command;
    };
    const QByteArray humid = "IncludeHumidity=1\nDigIOstring=0100000000000000000000\nNumOfSetValues=3\n";
    for (const Case &each :
         {Case{23, 23.5f, 50, "", "$01E 0023.5 0050.0 0000.0 0000.0 0000.0 0000000000000000"},
          Case{23, -12.5f, 50, "HeatingGradient=1\nCoolingGradient=2\n", "$01U 0000.0 0002.0 0000.0 0000.0"},
          Case{46, -12.5f, 50, "", "$01E -012.5 0100.0 0000.0 0100000000000000"},
          Case{46, 23.5f, 50, humid + "IncludeTempLimit=1\nTempLimit=90\n",
               "$01E 0023.5 0050.0 0090.0 0100.0 0000.0 0002.0 0100000000000000000000"}}) {
        SCOPED_TRACE(qPrintable(each.command));
        const auto chamber = ChamberBench::onTcp<TextChamber>(3 + 1, 6767, each.type);
        ChamberBench bench(
            {.type = each.type, .settings = fourChambers + "[Chamber_003]\nStopAtEnd=1\n" + each.settings});
        bench.set(3, {}, 30);
        EXPECT_TRUE(bench.eventuallyTells("Failed setting chamber 3")) << "a humidity alone";
        bench.set(3, each.celsius, each.humidity);
        EXPECT_TRUE(bench.reaches(3, *each.celsius));
        EXPECT_THAT(heardBy(chamber), Contains(each.command));
        if (each.type == 23)
            continue;
        bench.stop(3);
        EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(3); }));
        EXPECT_FALSE(chamber->with([](auto &peer) { return peer.unit.climate.isRunning(); }));
        bench.set(3, 40);
        EXPECT_TRUE(bench.reaches(3, 40)) << "it starts again";
    }
}

TEST(TelnetTypes, AnswerWhatTheChamberNegotiatesAndDontTakeItForItsReply)
{
    QByteArray negotiated;
    const auto answer = [&](simulator::TextUnit &, const QByteArray &request) -> QByteArray {
        if (request.endsWith("$01I"))
            return "\xFF\xFD\x18\xFF\xFB\x01"; // a terminal's type, please; I will echo
        negotiated += request;
        if (request.endsWith("\xFE\x01"))
            return "\xFF\xFA\x18\x01\xFF\xF0"; // which type?
        return "0023.0 0022.9 0050.0 0049.5 0000\r";
    };
    const auto chamber =
        ChamberBench::onTcp<simulator::TextUnit>(3 + 1, 6767, "", [&](auto &unit, const auto &request) {
            return answer(unit, QByteArray(request).replace("\r", ""));
        });
    ChamberBench bench({.type = 23, .settings = fourChambers});
    const auto reading = bench.read(3);
    ASSERT_TRUE(reading);
    EXPECT_NEAR(*reading->celsius, 22.9, 0.001);
    EXPECT_EQ(reading->humidity, 49.5f);
    EXPECT_TRUE(negotiated.startsWith(QByteArray("\xFF\xFB\x18\xFF\xFE\x01\xFF\xFA\x18\0dumb\xFF\xF0", 15)));
}
