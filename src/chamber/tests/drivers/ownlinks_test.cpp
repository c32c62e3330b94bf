#include "chamber/tests/bench/bench.h"
#include "simulator/chamber/datagramchamber.h"
#include "simulator/chamber/httpunit.h"

#include <QRegularExpression>

using namespace test;
using simulator::BootingChamber;
using simulator::HttpUnit;
using simulator::RecordChamber;
using simulator::SerialChamber;
using simulator::TextUnit;
using testing::Contains;
using testing::ElementsAre;

namespace {

const QByteArray fourChambers = "[General_Settings]\nMaxChambers=4\n";

auto newChamber(int number)
{
    return must(
        simulator::NetworkedPeer<BootingChamber>::start(ChamberBench::addressOf(number), quint16(6767)));
}

QByteArrayList heardBy(auto &chamber)
{
    return chamber->with([](auto &peer) { return peer.unit.heard; });
}

} // namespace

TEST(Type35, TakesBothValuesAndCountsOnlyRepliesOfThatChamber)
{
    const auto third = ChamberBench::onUdp<RecordChamber>(3, 8888),
               fourth = ChamberBench::onUdp<RecordChamber>(4, 8888);
    QByteArray settings;
    for (int chamber = 1; chamber <= 4; ++chamber) {
        const QByteArray address = platform::addressText(ChamberBench::addressOf(chamber)).toLatin1();
        settings += "[Chamber_00" + QByteArray::number(chamber) + "]\nIP_Address=" + address + '\n';
    }
    ChamberBench bench({.type = 35, .settings = settings});
    bench.set(1, 90);
    bench.set(3, 30.5f, 55);
    bench.set(4, {}, 70);
    EXPECT_TRUE(bench.reaches(3, 30.5f));
    EXPECT_EQ(bench.read(3).value().humidity, 55);
    const auto wantedByFourth = [&] {
        return fourth->with([](auto &peer) { return peer.unit.climate.wanted().celsius; });
    };
    EXPECT_TRUE(eventually([&] { return wantedByFourth() == -500; })) << "the chamber knows what open means";
    EXPECT_FALSE(bench.read(1, std::chrono::milliseconds(500)));

    third->with([](auto &peer) { peer.faults.lateReplies = 2; });
    bench.set(3, 35);
    EXPECT_GE(bench.read(3).value().celsius, 30) << "a late acknowledgement is no reading";

    third->with([](auto &peer) { peer.unit.status = 1; });
    bench.set(3, 40);
    EXPECT_TRUE(bench.eventuallyTells("The chamber answers with status 1."));
}

TEST(Type50, KeepsItsSetPointAndShowsItsError)
{
    const auto third = newChamber(3), fourth = newChamber(4);
    third->with([](BootingChamber &chamber) { chamber.error = "Door open"; });
    ChamberBench bench({.type = 50});
    bench.share.extension(3).RampRate = 3;
    bench.set(3, 30.5f);
    bench.set(4, 40);
    EXPECT_TRUE(bench.reaches(3, 30.5f));
    EXPECT_TRUE(bench.reaches(4, 40));
    EXPECT_FLOAT_EQ(third->with([](auto &chamber) { return chamber.rampRate; }), 0.05f);
    EXPECT_TRUE(bench.controller->statusOf(3).reportsError);
    EXPECT_FALSE(bench.controller->statusOf(4).reportsError);
    bench.stop(3);
    EXPECT_TRUE(eventually([&] { return !bench.isStopWaiting(3); }));
    EXPECT_FALSE(third->with([](auto &chamber) { return chamber.climate.isRunning(); }));
}

TEST(Type50, AnEmptyErrorTextIsNoError)
{
    const auto chamber = newChamber(3);
    chamber->with([](BootingChamber &peer) { peer.error.clear(); });
    ChamberBench bench({.type = 50});
    EXPECT_TRUE(bench.reaches(3, 22));
    EXPECT_FALSE(bench.controller->statusOf(3).reportsError);
}

TEST(Type50, AChamberWithOtherFirmwareGetsTheImageOfItsMajorVersion)
{
    const auto chamber = newChamber(3);
    const QByteArray image = QByteArray("Trevik EV Version 3.8\0", 22).rightJustified(1024, 'x');
    putFile("C:\\Trevik\\TvkEVv3.bin", image);
    ChamberBench bench({.type = 50});
    EXPECT_TRUE(bench.eventuallyTells("EV controller 3. Download complete"));
    EXPECT_TRUE(bench.eventuallyTells("EV controller 3 ready"));
    EXPECT_EQ(chamber->with([](auto &peer) { return peer.image; }), image);
    EXPECT_TRUE(bench.reaches(3, 22));
}

TEST(Type50, ASilentChamberIsLoadedOnlyWithThePasswordAndAVersion)
{
    const auto chamber = newChamber(3);
    chamber->with([](BootingChamber &peer) { peer.isInLoader = true; });
    putFile("C:\\Trevik\\TvkEVv3.bin", "Trevik EV Version 3.8");
    Operator someone;
    someone.willAnswer(platform::Button::Ok, "drubelnoKQtaw");
    someone.willAnswer(platform::Button::Ok, "3");
    ChamberBench bench({.type = 50,
                        .settings = "[Chamber_001]\nActive=0\n[Chamber_002]\nActive=0\n"
                                    "[Chamber_004]\nActive=0\n"});
    EXPECT_TRUE(bench.eventuallyTells("EV controller 3. Download complete"));
}

TEST(Type44, FindsItsValuesInTheBoardsTextAndSendsOnlyWhatIsSet)
{
    const auto answer = [](HttpUnit &unit, const HttpUnit::Request &request) -> std::optional<QByteArray> {
        if (!request.header.contains("content-encoding: application/json"))
            return std::nullopt;
        if (request.line.startsWith("POST"))
            return "{}";
        const auto air = unit.climate.now();
        return "{\"value\":1,\"primary_input\":[{\"name\":\"Temperature\",\"id\":0,\"value\":"
               + QByteArray::number(air.celsius)
               + ",\"u\":1},{\"name\":\"Humidity\",\"value\":" + QByteArray::number(air.humidity) + "}]}";
    };
    qputenv("http_proxy", "http://192.168.126.254:9"); // it knows no chamber
    const auto chamber = ChamberBench::onTcp<HttpUnit>(3, 80, answer);
    ChamberBench bench({.type = 44, .settings = fourChambers});
    const auto reading = bench.read(3);
    ASSERT_TRUE(reading);
    EXPECT_NEAR(*reading->celsius, 22, 0.001);
    EXPECT_EQ(reading->humidity, 40);
    bench.set(3, {}, 50);
    EXPECT_TRUE(bench.eventuallyTells("Chamber 3 is set to 50.0 %RH"));
    EXPECT_EQ(heardBy(chamber).last(), "POST /api/controller.json?type=loop&id=1 HTTP/1.1 "
                                       "{\"type\":\"loop\",\"id\":1,\"primary_setpoint\":50.00}");
}

TEST(Type66, SendsASetPointUntilTheChamberEchoesIt)
{
    std::atomic_int deaf = 2;
    const auto answer = [&](HttpUnit &unit, const HttpUnit::Request &request) -> std::optional<QByteArray> {
        const QRegularExpression pattern("TempSet=([-0-9.]+)");
        const auto set = pattern.match(QString::fromLatin1(request.line));
        if (set.hasMatch() && deaf-- <= 0)
            unit.climate.set({set.captured(1).toDouble()});
        return "\"Temp1Read\": " + QByteArray::number(unit.climate.now().celsius)
               + ", \"TempSet\": " + QByteArray::number(unit.climate.wanted().celsius) + ",\n";
    };
    const auto chamber = ChamberBench::onTcp<HttpUnit>(3, 80, answer);
    ChamberBench bench({.type = 66, .settings = fourChambers + "[Chamber_003]\nRequest_Interval_s=25\n"});
    bench.set(3, 80);
    EXPECT_TRUE(bench.reaches(3, 60));
    EXPECT_TRUE(eventually([&] { return !bench.controller->statusOf(3).setPointWaits; }));
    EXPECT_THAT(heardBy(chamber), Contains("GET /Atmoweb?Temp1Read=&TempSet=60 HTTP/1.1 "));
    EXPECT_TRUE(contentOf(bench.systemFolder + "\\EVType66.ini").contains("Request_Interval_s=10\r"));
    EXPECT_FALSE(bench.read(1, std::chrono::milliseconds(200)));
}

TEST(Type66, TakesTheHumidityByEitherName)
{
    for (const char *name : {"HumRead", "Hum1Read"}) {
        const auto chamber = ChamberBench::onTcp<HttpUnit>(1, 80, [name](auto &, const auto &) {
            return std::optional("\"Temp1Read\": 22.5, \"" + QByteArray(name) + "\": 45,\n");
        });
        ChamberBench bench({.type = 66, .settings = "[Chamber_001]\nHumidity_Enabled=1\n"});
        EXPECT_EQ(bench.read(1).value_or(chamber::Reading()).humidity, 45) << name;
    }
}

TEST(Type24, TellsItsTemperatureThoughItHasNoHumidity)
{
    const auto chamber =
        ChamberBench::onTcp<TextUnit>(1, 1080, "", [](TextUnit &, const QByteArray &request) {
            return QByteArray(request == "A0" ? "A0 23.5 C" : "A1 --");
        });
    ChamberBench bench({.type = 24});
    EXPECT_EQ(bench.read(1, std::chrono::seconds(20)).value_or(chamber::Reading()).celsius, 23.5f);
}

TEST(Type25, ReadsItsBathAndTakesNoOtherTextForAReading)
{
    const auto bath =
        must(SerialChamber<TextUnit>::start(3, "\r\n", [](TextUnit &unit, const QByteArray &request) {
            if (request.startsWith("W SP "))
                unit.climate.set({request.sliced(5).toDouble()});
            const QByteArray sign = unit.heard.size() > 1 ? "T1  " : "T2 ";
            return request == "R T1" ? sign + QByteArray::number(unit.climate.now().celsius) + "\r\n"
                                     : QByteArray();
        }));
    ChamberBench bench({.type = 25, .system = "COM_Port_No=3\r\n"});
    bench.set(1, 23.45f);
    EXPECT_TRUE(bench.reaches(1, 23.45f));
}

TEST(Type38, EachChamberHasAPortOfItsOwn)
{
    const auto answer = [](TextUnit &unit, const QByteArray &request) -> QByteArray {
        const auto air = unit.climate.now();
        if (request == "J?")
            return unit.climate.isRunning() ? "J=13\r\n" : "J=10\r\n";
        if (request == "T?")
            return "TR = " + QByteArray::number(air.celsius) + " C\r\n";
        if (request == "H?")
            return unit.climate.wanted().humidity > 0 ? "R = 45 %\r\n" : "ER\r\n";
        if (request == "MS")
            unit.climate.setRunning(true);
        if (request.startsWith("T"))
            unit.climate.set({request.sliced(1).toDouble() / 10, unit.climate.wanted().humidity});
        return request.startsWith('T') ? "TC=ok\r\n" : request.startsWith('H') ? "ER\r\n" : "\r\n";
    };
    const auto third = must(SerialChamber<TextUnit>::start(3, "\r\n", answer));
    const auto fourth = must(SerialChamber<TextUnit>::start(14, "\r\n", answer));
    fourth->with([](TextUnit &unit) { // it has no humidity
        unit.climate.set({22, 0});
        unit.climate.setRunning(false);
    });
    ChamberBench bench(
        {.type = 38, .settings = "[General_Settings]\nMaxChambers=20\n[Chamber_004]\nCOM_Port_No=14\n"});
    bench.set(1, 90);
    bench.set(3, -12.3f, 45);
    bench.set(4, 5);
    EXPECT_TRUE(bench.reaches(3, -12.3f));
    EXPECT_TRUE(bench.reaches(4, 5));
    const auto heard = [](auto &chamber) { return chamber->with([](TextUnit &unit) { return unit.heard; }); };
    EXPECT_THAT(heard(third), Contains("T-123"));
    EXPECT_THAT(heard(third), Contains("H45"));
    EXPECT_THAT(heard(fourth), Contains("T0050"));
    EXPECT_EQ(bench.controller->range().last, 16);
}
