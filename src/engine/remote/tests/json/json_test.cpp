#include "engine/base/state/arrays.h"
#include "engine/remote/json/jsonrpc.h"
#include "engine/remote/tests/json/jsonclient.h"
#include "records/position.h"
#include "records/positionext.h"
#include "testing/bench/remotetester.h"
#include "testing/bench/smb4tester.h"
#include "testing/mutation.h"

using namespace test;
using enum records::ChannelState;
using engine::remote::json::protocol;

namespace {

struct Row {
    int group;
    std::vector<int> numbers;
    enum { Nothing, Read, Full } needs;
};

const Row everyCall[] = {
    {1, {1, 2, 3, 4, 5}, Row::Nothing},
    {3, {1, 2}, Row::Read},
    {4, {1}, Row::Nothing},
    {4, {2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 13, 14}, Row::Read},
    {5, {1}, Row::Nothing},
    {6, {1}, Row::Nothing},
    {6, {11}, Row::Read},
    {6, {2, 3, 4, 5, 6, 7, 8, 9, 10, 13, 14, 15}, Row::Full},
    {7, {1, 4, 5, 6, 7, 8, 11, 12, 13, 14, 20}, Row::Read},
    {7, {2, 3, 9, 10, 15, 21, 22, 23, 24}, Row::Full},
};

struct Json : testing::Test, RemoteTester {
    void begin()
    {
        addBoard();
        switchOn();
        putProcedure(procedureFile("Long.000"), "A long rest",
                     {rest().end("StepTime", " = ", "1:0:0"), endStep()});
    }
};

TEST_F(Json, TheEnvelopeIsCheckedAndTheRepliesKeepTheirSpacing)
{
    begin();
    const auto call = [](const QByteArray &params, const QByteArray &id = "1") {
        return R"({"jsonrpc":"2.0","method":"TvkNet","params":{)" + params + R"(},"id":)" + id + "}";
    };
    const auto error = [](const QByteArray &code, const QByteArray &message, const QByteArray &id = "1") {
        return R"({"jsonrpc": "2.0", "error": {"code": )" + code + R"(,"message": ")" + message
               + R"("},"id": )" + id + "}\r\n";
    };
    const QByteArray echo = call("\"FClass\":0, \"FNum\":\"\x20\x35\", \"x\":\"\xE9\"");
    positionExts[2].VarF[0] = 2, positionExts[2].VarF[1] = 0.1f, positionExts[2].VarF[2] = NAN;
    const std::pair<QByteArray, QByteArray> cases[] = {
        {echo, echo},
        {"[1]", error("-32700", "Parse error", "null")},
        {call(R"("FClass":0,"FNum":0,"x":")" + QByteArray(1400, 'x') + '"'),
         error("-32700", "Parse error", "null")},
        {R"({"jsonrpc":2.00,"method":"TvkNet","id":"a\"\u00e9"})",
         error("-32601", "Method TvkNet, jsonrpc 2.0 or id not found", R"("a\"\u00E9")")},
        {R"({"id":[1.50,{"a":null}],"jsonrpc":2.0,"method":"TvkNet"})",
         error("-32602", "Invalid params", R"([1.50,{"a":null}])")},
        {call(R"("FClass":"x")"), error("-4", "'FClass' key does not exist or value syntax error")},
        {call(R"("FClass":4)"), error("-5", "'FNum' key does not exist or value syntax error")},
        {call(R"("FClass":2,"FNum":1)"), error("-6", "Invalid FClass")},
        {call(R"("FClass":4,"FNum":11)"), error("-7", "Invalid FNum")},
        {call(R"("FClass":6,"FNum":5,"Chan":65536)"), error("-11", "Invalid channel no")},
        {call(R"("FClass":"4","FNum":8,"Chan":2)", "null"),
         R"({"jsonrpc":"2.0","result": {"FClass":4,"FNum":8,"Chan":2,"GlobFlags":"0x00000000","VARs":[2.0,0.100000001490116,null)"
             + QByteArray(",0.0").repeated(12) + "]},\"id\":null}\r\n"}};
    JsonClient client;
    for (const auto &[request, reply] : cases)
        EXPECT_EQ(client.exchange(request), reply);
}

TEST_F(Json, TheFirstBadMemberIsNamed)
{
    begin();
    struct Case {
        int group, number;
        QJsonObject changes;
        const char *message;
    };
    JsonClient client;
    for (const Case &c :
         {Case{1, 5, {{"FileType", {}}, {"Command", 2}}, "Missing 'FileType' object"},
          Case{5, 1, {{"GlobFlags", "1G"}}, "Illegal value of 'GlobFlags'"},
          Case{6, 2, {{"TestName", "  "}, {"Crate", {}}}, "Illegal value of 'TestName'"},
          Case{6, 2, {{"Vrate", "x"}}, "Illegal value of 'rate'"},
          Case{6, 2, {{"RegimeName", "..\\Long"}, {"ProcName", ""}}, "Illegal value of 'ProcName'"},
          Case{6, 7, {{"CurrentRange", 5}}, "Illegal value of 'CurrentRange'"},
          Case{6, 8, {{"Current", "NaN"}}, "Illegal value of 'Current'"},
          Case{6, 9, {{"Value", 1e39}}, "Illegal value of 'Value'"},
          Case{6, 13, {{"TestTime", -2}}, "Illegal value of 'TestTime'"},
          Case{6,
               14,
               {{"TestNames", QJsonArray{"1|A", "3|"}}},
               "Missing 'TestNames [Invalid/Bad-Format]' object"},
          Case{7, 9, {{"Data", QJsonArray{256}}}, "Illegal value of 'Data'"},
          Case{7, 15, {{"BusLogicV", 5.5}}, "Illegal value of 'BusLogicV'"},
          Case{8, 1, {{"UserID", "a"}, {"Password", QString(256, u'p')}}, "Illegal value of 'Password'"}})
        EXPECT_EQ(client.outcome(c.group, c.number, 0, c.changes), c.message);
    EXPECT_TRUE(positions[0].Stat == Available && positions[1].Stat == Available);
}

TEST_F(Json, AClientStartsWatchesStopsAndArchives)
{
    begin();
    JsonClient client;
    const QString name = "Z\u00E4ll" + QString(60, u'e');
    const auto start = [&] {
        return client.exchange(client.callText(6, 2, 3, {{"TestName", name}}).replace("\xC3\xA4", "\\u00e4"));
    };
    EXPECT_EQ(client.call(1, 3)["ProcedurExists"], "TRUE");
    EXPECT_EQ(client.outcome(6, 11, 3, {{"ProcName", "None"}}), "Procedure does not exist");
    EXPECT_EQ(client.call(6, 10, 3)["ISafeDis"], 3);
    EXPECT_EQ(client.call(3, 1, 3)["VSafeMax"], 4.25);
    EXPECT_TRUE(start().contains(R"("Chan":3,"Result":"OK")"));
    ASSERT_TRUE(reaches(3, Active));
    EXPECT_EQ(+positions[3].Mass, 2.5);
    EXPECT_EQ(client.call(4, 6, 3)["TestName"], name);
    EXPECT_EQ(client.outcome(6, 9, 3), "OK");

    const QJsonObject bulk = client.call(4, 13, 2, {{"Len", 2}});
    EXPECT_EQ(bulk.keys().join(u' '), "Ch2 Ch3 Chan FClass FNum Len");
    EXPECT_EQ(std::pair(bulk["Ch3"][0]["Stat"].toInt(), bulk["Ch3"][0]["VAR1-15"][2].toDouble()),
              std::pair(2, 0.5));
    EXPECT_EQ(client.outcome(6, 3, 3), "OK");
    ASSERT_TRUE(reaches(3, Suspended));
    EXPECT_EQ(client.outcome(6, 5, 3), "OK");
    ASSERT_TRUE(reaches(3, Available));
    EXPECT_EQ(client.call(1, 5, 0, {{"FileType", 2}, {"Command", 0}})["NumberOfFiles"], 1);
    EXPECT_EQ(client.call(1, 5, 0, {{"FileType", 2}})["FileName"], name + ".004");
    EXPECT_THAT(start().toStdString(), testing::HasSubstr("Name is not a unique filename"));

    engine::base::arrays().underMaintenance.insert(5);
    EXPECT_EQ(client.outcome(6, 5, 5), "Fail");
}

TEST_F(Json, TheOtherStartsReachTheirChannels)
{
    begin();
    putFile(procedureFile("RegimeFiles\\Week.QRF"), "Long.000\r\n");
    JsonClient client;
    EXPECT_EQ(client.outcome(6, 2, 0, {{"RegimeName", "Week"}, {"ProcName", {}}}), "OK");
    EXPECT_TRUE(reaches(0, Active) && positions[0].RegimePos == 1);
    EXPECT_EQ(client.outcome(6, 13, 1, {{"TestName", "Again"}}), "OK");
    EXPECT_TRUE(reaches(1, Active));
    EXPECT_EQ(client.outcome(6, 7, 2, {{"TestName", "Direct"}}), "OK");
    EXPECT_TRUE(flows(2, 1));
    EXPECT_TRUE(eventually([&] {
        return client.outcome(6, 8, 2, {{"Current", 2}, {"ChMode", "d"}}) == "OK";
    }));
    EXPECT_TRUE(flows(2, -2));

    EXPECT_EQ(client.outcome(6, 1, 0, {{"Chans", QJsonArray{9, 0}}}), "OK");
    positions[5].Stat = Selected; // by an operator
    EXPECT_EQ(client.outcome(6, 2, -1), "No Channels were selected to be started.");
    EXPECT_EQ(client.outcome(6, 1, 0, {{"Chans", QJsonArray{4, 9, 0, "x"}}}), "OK");
    EXPECT_TRUE(positions[3].Stat == Selected && positions[4].Stat == Available);
    putFile(sysPath + "\\Archive\\Old.001", "");
    EXPECT_EQ(client.outcome(6, 14, 3, {{"TestNames", QJsonArray{"3|Left", "4|old"}}}),
              "Name is not a unique filename.");
    const QJsonArray names{"3|Left", "4| Right ", "0|Running", "900|Nowhere"};
    EXPECT_EQ(client.outcome(6, 14, 3, {{"TestNames", names}, {"Crate", 1.5}}), "OK");
    EXPECT_TRUE(positions[0].Stat == Active);
    EXPECT_EQ(client.outcome(6, 2, 8, {{"TestName", "Last"}}), "Invalid channel no");
    EXPECT_EQ(client.outcome(6, 2, -1, {{"TestName", "Both"}}), "OK");
    ASSERT_TRUE(reaches(3, Active) && reaches(4, Active));
    EXPECT_EQ(client.call(4, 6, 4)["TestName"], "Right");
}

TEST_F(Json, EveryCallNeedsItsRight)
{
    addUser("Anna", "0", "1");
    begin();
    platform::setField(positions[0].TestComment, u"Confidential");
    JsonClient stranger, anna;
    EXPECT_FALSE(stranger.logIn("Anna", ""));
    ASSERT_TRUE(anna.logIn("Anna"));
    const QRegularExpression data(R"([:\[,](-?[1-9]|0\.|"[^"]+"[,}\]]))");
    for (const Row &row : everyCall) {
        for (const int number : row.numbers) {
            SCOPED_TRACE(testing::Message() << row.group << "/" << number);
            QJsonObject refusal = stranger.call(row.group, number, 0, {{"TestNames", QJsonArray{"2|Mine"}}});
            EXPECT_EQ(std::pair(refusal.take("FClass").toInt(-1), refusal.take("FNum").toInt()),
                      std::pair(0, 65535));
            EXPECT_EQ(refusal.take("Result").toString("Fail"), "Fail");
            EXPECT_FALSE(QString(compact(refusal)).contains(data)) << compact(refusal).data();

            EXPECT_EQ(anna.call(row.group, number, 0)["FNum"], number);
            EXPECT_EQ(anna.call(row.group, number, 1)["code"].toInt(), row.needs == Row::Full ? -8 : 0);
            EXPECT_EQ(anna.call(row.group, number, 2)["code"].toInt(), row.needs == Row::Nothing ? 0 : -8);
            EXPECT_TRUE(positions[1].Stat == Available && positions[2].Stat == Available);
        }
    }
    EXPECT_EQ(stranger.call(4, 7).keys(), anna.call(4, 7).keys());
    anna.call(6, 14, 0, {{"TestNames", QJsonArray{"1|Mine"}}});
    EXPECT_TRUE(positions[1].Stat == Available);
    EXPECT_EQ(anna.outcome(8, 2), "LOGGED OUT");
    EXPECT_EQ(anna.call(1, 1)["FNum"], 65535);
}

// Sets up register 9 of channel 2, which holds "ab".
void converseWithABattery(const QByteArray &fields)
{
    JsonClient client;
    for (const int number : {22, 21, 23, 15})
        EXPECT_EQ(client.outcome(7, number, 2), "OK") << number;
    EXPECT_TRUE(eventually([&] {
        return client.call(7, 4, 2, {{"SMBDevAddr", 300}})["SMBRegValue"] == 0x6261;
    }));
    EXPECT_EQ(client.call(7, 20, 2)["Designator"], "Volts");
    EXPECT_EQ(client.call(7, 14, 2)["ClockFreqDivisor"], 300);
    EXPECT_EQ(client.call(7, 5, 2)["ScanList"][0]["Addr"], 9);
    EXPECT_EQ(compact(client.call(7, 6, 2, {{"Format", 2}})["Data"]), fields);
    EXPECT_TRUE(compact(client.call(7, 6, 2)["RawData"]).endsWith("97,98]"));
    EXPECT_EQ(client.outcome(7, 6, 2, {{"Format", 3}}), "Unknown format: 3");
    const QJsonObject info = client.call(7, 1, 2);
    EXPECT_TRUE(info["Status"] == "Reading" && info["SecsLastRead"].toDouble() < 10) << compact(info).data();

    EXPECT_EQ(client.outcome(7, 10, 2), "OK");
    EXPECT_TRUE(eventually([&] { return client.call(7, 4, 2)["SMBRegValue"] == 0x7978; }));
    EXPECT_EQ(client.outcome(7, 11, 2, {{"Len", {}}}), "OK");
    EXPECT_TRUE(eventually([&] { return compact(client.call(7, 12, 2)["Data"]).contains("120,121"); }));
}

TEST_F(Json, TalksToABatteryOnAnOlderBoard)
{
    settings.SMB3_Boards = settings.PosponeSMBerror = 1;
    addSmartBatteryBoard().with([](auto &board) { board.positions[4].registers[9] = "ab"; });
    begin();
    positions[2].SMBbrd = 1, positions[2].SMBpos = 4;
    converseWithABattery(R"([{"Addr":9,"Data":[97,98],"Len":2}])");
    EXPECT_EQ(compact(JsonClient().call(7, 6, 0, {{"Format", 2}})),
              R"({"Chan":0,"Data":null,"FClass":7,"FNum":6,"Format":2})");
}

TEST(JsonSmb4, TalksToABattery)
{
    Smb4Tester tester;
    tester.switchOn();
    tester.withBattery(2, [](auto &battery) { battery.registers[9] = "ab"; });
    converseWithABattery(R"([{"Addr":9,"Data":[97,98],"Dev":22,"Len":2}])");
}

TEST(JsonCalls, ArePartedWhenTheyArriveTogether)
{
    using List = QByteArrayList;
    const QByteArray long1 = "{\"" + QByteArray(1100, 'x') + "\"}", zero(1, '\0');
    const std::pair<List, List> cases[] = {
        {{R"({"a":{}} {"b":"}\"{"})", "\r\n"}, {R"({"a":{}} )", R"({"b":"}\"{"})", "\r\n"}},
        {{"{1}{2}{", "3", "}{4}"}, {"{1}", "{2}", "{3}", "{4}"}},
        {{"{cut", "{1}"}, {"{cut", "{1}"}},
        {{"{1}{cut", "{2}"}, {"{1}", "{cut", "{2}"}},
        {{"{1}[2]{3}"}, {"{1}", "[2]{3}"}},
        {{long1 + "{2}"}, {long1, "{2}"}},
        {{"{1}" + long1.chopped(1), "{2}"}, {"{1}", long1.chopped(1), "{2}"}},
        {{"{1}" + zero + "rest of an older text}" + zero, "{2}" + zero}, {"{1}" + zero, "{2}" + zero}},
    };
    for (const auto &[arrivals, calls] : cases) {
        List found;
        QByteArray rest;
        for (const QByteArray &arrival : arrivals)
            found += protocol().requestsIn(arrival, rest);
        EXPECT_EQ(found, calls);
    }
}

TEST_F(Json, StopsThatArriveTogetherAreAllCarriedOut)
{
    begin();
    JsonClient client;
    QByteArray stops;
    for (const int channel : {1, 2, 3}) {
        ASSERT_EQ(client.outcome(6, 2, channel), "OK");
        ASSERT_TRUE(reaches(channel, Active));
        stops += JsonClient::callText(6, 3, channel);
    }
    client.send(stops);
    EXPECT_TRUE(reaches(1, Suspended) && reaches(2, Suspended) && reaches(3, Suspended));
}

TEST(JsonLog, NeverShowsAPassword)
{
    const std::pair<QByteArray, QByteArray> cases[] = {
        {R"({"params":{"Password" : "a\"b", "UserID":"x"},"id":1})",
         R"({"params":{"Password" : "****", "UserID":"x"},"id":1})"},
        {R"({"params":{"Password":"ab"}})", R"({"params":{"Password":"**"}})"},
        {R"({"Password":"a"b,c"})", R"({"Password":********)"},
        {R"({password: 1234)", R"({password: ****)"},
        {R"({"Passw\u006Frd":"ab","id":1})", R"({"Passw\u006Frd":"**","id":1})"},
        {"{\n}", "{#10}"}};
    for (const auto &[text, logged] : cases)
        EXPECT_EQ(protocol().logText(text, false), logged);
}

TEST_F(Json, DamagedCallsGetAnAnswerThatIsJson)
{
    begin();
    // There are fifty of them, so each gets only a share of the usual time.
    qputenv("TREVIK_MUTATION_MS",
            QByteArray::number(std::max(qEnvironmentVariableIntValue("TREVIK_MUTATION_MS") / 25, 40)));
    const engine::remote::Client client{engine::remote::Client::Json, "127.0.0.1", "1"};
    for (const Row &row : everyCall) {
        for (const int number : row.numbers) {
            forEachMutation(JsonClient::callText(row.group, number), [&](const QByteArray &bytes) {
                const QByteArray reply =
                    protocol().answer(bytes, client, engine::remote::Treatment::CarryOut);
                protocol().logText(bytes, false);
                ASSERT_TRUE(bytes.startsWith(reply) || QJsonDocument::fromJson(reply).isObject())
                    << bytes.data() << reply.data();
            });
        }
    }
    EXPECT_EQ(countEvents(0, 102), 0);
}

} // namespace
