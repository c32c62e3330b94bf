#include "nettools/jsonprobe/mainform.h"
#include "nettools/jsonprobe/regimeform.h"
#include "nettools/jsonprobe/replytext.h"
#include "nettools/jsonprobe/templates.h"
#include "nettools/tests/scriptedtester.h"
#include "passwords/passwords.h"
#include "testing/mutation.h"
#include "testing/windows/windows.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QPlainTextEdit>
#include <QSpinBox>

namespace jsonprobe {
namespace {

using namespace test;
using nettools::SystemMode;
using platform::Button;
using testing::ElementsAre;

QJsonObject paramsOf(const QByteArray &request)
{
    return QJsonDocument::fromJson(request)["params"].toObject();
}

TEST(Templates, AreJsonExceptForTheOneWithANote)
{
    EXPECT_EQ(allTemplates().size(), 60u);
    for (const Template &each : allTemplates()) {
        const bool hasNote = each.FClass == 7 && each.FNum == 25;
        EXPECT_EQ(paramsOf(each.text(0).toLatin1())["FNum"].toInt(-1), hasNote ? -1 : each.FNum) << each.hint;
    }
    EXPECT_EQ(paramsOf(regimeStart("a\"b\\").text(0).toLatin1())["RegimeName"], "a\"b\\");
}

TEST(ReplyText, CountsTheStepFromOneAndIsIndented)
{
    const QByteArray status = R"({"FClass":4,"FNum":7,"Step":5,"x":1})";
    EXPECT_TRUE(shownReply(status, SystemMode::Legacy).contains("\"Step\":6,"));
    EXPECT_EQ(shownReply(status + "\r\n{}", SystemMode::VeruZuv), status + "\n{}");
    EXPECT_EQ(reindented(R"({"a":"{,","b":[1,2]})"),
              "{\n  \"a\":\"{,\",\n  \"b\":\n  [\n    1,\n    2\n  ]\n}\n");
    forEachMutation(status, [](const QByteArray &reply) {
        std::ignore = valueInReply(reindented(shownReply(reply, SystemMode::Legacy)), "Step");
    });
}

TEST(StartList, ComesFromTheSelectionOrElseFromTheList)
{
    EXPECT_THAT(must(startList("9, 2-3", "1", 8)), ElementsAre(1, 2));
    EXPECT_THAT(must(startList("ALL", "1", 3)), ElementsAre(0, 1, 2));
    EXPECT_THAT(must(startList("", "5,1,5", 3)), ElementsAre(4, 0, 4));
    EXPECT_FALSE(startList("", "1,x", 3));
    EXPECT_FALSE(startList("1;2", "1", 16)) << "it would be 12";
}

class Probe : public testing::Test
{
protected:
    Probe()
    {
        putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
        putFile("C:\\Trevik\\System\\Lab1\\System.ini", "");
        window.show();
        click(window, "ConnectBtn");
    }

    Operator user;
    ScriptedTester tester;
    TMainForm window;
};

TEST_F(Probe, SendsTheEditorsTextAndShowsTheReply)
{
    tester.alwaysAnswer(
        R"({"jsonrpc":"2.0","result":{"FClass":4,"FNum":7,"RF1":2,"Step":1,"Voltage":3.7},"id":1987})");
    child<QSpinBox>(window, "ChanSE").setValue(12);
    click(window, "Msg_4_7_Btn");
    click(window, "SendBtn");
    EXPECT_THAT(
        tester.take(),
        ElementsAre("{\r\n  \"jsonrpc\": \"2.0\",\r\n  \"method\": \"TvkNet\",\r\n  \"params\":\r\n  {\r\n"
                    "    \"FClass\": 4,\r\n    \"FNum\": 7,\r\n    \"Chan\": 11\r\n  },\r\n"
                    "  \"id\": 1987\r\n}\r\n"));
    ASSERT_TRUE(eventually([&] { return window.reply().contains("\"Step\":2"); }));
    click(window, "FormatBtn");
    lookAt(window);

    tester.hangUp();
    EXPECT_TRUE(eventually([&] { return !child(window, "SendBtn").isEnabled(); }));
    click(window, "ConnectBtn");
    EXPECT_TRUE(window.isConnected());
}

TEST_F(Probe, SendsToTheChannelThatItShows)
{
    for (const int channel : {3, 12}) {
        child<QSpinBox>(window, "ChanSE").setValue(channel);
        if (channel == 3)
            click(window, "Msg_6_3_Btn");
        click(window, "SendBtn");
        EXPECT_EQ(paramsOf(tester.take().value(0))["Chan"], channel - 1);
    }
}

TEST_F(Probe, StartsWhatItHasSelected)
{
    const auto send = [&](const char *request) {
        click(window, request);
        click(window, "SendBtn");
        return paramsOf(tester.take().value(0));
    };
    click(window, "Msg_6_1_Btn");
    child<QSpinBox>(window, "ChanSE").setValue(3);
    click(window, "SendBtn");
    EXPECT_EQ(paramsOf(tester.take().value(0))["Chans"].toArray(), QJsonArray{3});
    EXPECT_FALSE(send("Msg_6_2_Btn").contains("Chan"));
    EXPECT_EQ(send("Msg_6_2_Btn")["Chan"], 2) << "or it would start what others have selected";
    send("Msg_6_1_Btn");
    child<QSpinBox>(window, "ChanSE").setValue(4);
    EXPECT_EQ(send("Msg_6_2_Btn")["Chan"], 3);
}

TEST_F(Probe, StartsARegimeOnTheIdleChannelsOfASlowTester)
{
    for (const char *password : {"guess", passwords::master.shipped}) {
        EXPECT_FALSE(openWindow("RegimeForm"));
        user.willAnswer(Button::Ok, password);
        click(window, "EnterPassword1");
        processEventsFor(std::chrono::milliseconds(1));
    }
    QWidget *regimes = openWindow("RegimeForm");
    ASSERT_TRUE(regimes);
    lookAt(*regimes);

    QList<int> started;
    tester.follow([&](const QByteArray &request) -> QByteArray {
        const QJsonObject params = paramsOf(request);
        if (params["RegimeName"] == "Regime1")
            started << params["Chan"].toInt();
        return params["Chan"] == 1 ? R"({"RF1":2,"x":0})" : R"({"TestChannels":3,"RF1":0,"x":0})";
    });
    tester.setFaults({.lateReplies = 100, .delay = std::chrono::milliseconds(250)});
    type(*regimes, "ChansEdit", "all");
    click(*regimes, "StartButton");
    tester.follow({});
    EXPECT_THAT(started, ElementsAre(0, 2));
    EXPECT_EQ(user.seen().last(), "0-based channel 1 is not Available.");

    click(window, "ConnectBtn");
    click(*regimes, "StartButton");
    EXPECT_TRUE(eventually([&] { return user.seen().last().startsWith("There is no connection"); }));
}

} // namespace
} // namespace jsonprobe
