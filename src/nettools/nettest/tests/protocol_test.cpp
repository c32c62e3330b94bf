#include "nettools/nettest/protocol/batteryreplies.h"
#include "nettools/nettest/protocol/client.h"
#include "nettools/nettest/protocol/replytexts.h"
#include "nettools/nettest/protocol/requests.h"
#include "nettools/tests/scriptedtester.h"
#include "platform/files/file.h"
#include "platform/files/files.h"
#include "records/remote/payload.h"
#include "testing/fulldisk.h"
#include "testing/mutation.h"

namespace nettest {
namespace {

using namespace test;
using nettools::SystemMode;
using testing::ElementsAre;

TEST(Requests, SelectOneChannelOrAMask)
{
    EXPECT_EQ(selectChannels("3"), header(6, 1, 2, 8) + padded("\4", 8));
    EXPECT_EQ(selectChannels(" 2 ,x,4000"), header(6, 1, 1, 8) + padded("\2", 8));
    EXPECT_EQ(selectChannels("1 2, 5"), header(6, 1, 4, 8) + padded("\x10", 8)) << "not 12";
    EXPECT_EQ(selectChannels("1, 9"), header(6, 1, 65535, 256) + padded("\1\1", 256));
    EXPECT_EQ(selectChannels(""), header(6, 1, 65535, 256) + padded("", 256));
}

// 25 bytes of it would be the name of another one.
TEST(Requests, NameNoOtherRegimeThanTheChosenOne)
{
    EXPECT_FALSE(startRegime(0, {"Random", "Циклирование 2"}).contains("Циклирование"));
    EXPECT_TRUE(startRegime(0, {"Random", "Циклирование"}).contains("Циклирование"));
    const QString longTest(145, u'x'); // which leaves the procedure 13 bytes
    EXPECT_FALSE(startTest(Request::StartTest, 0, {longTest, "Разряд 2"}).contains("Разряд"));
}

TEST(Requests, RefuseWhatIsNoValue)
{
    EXPECT_EQ(setGlobalFlags(" 1f ", false), header(5, 1, 0, 4) + packed(31u));
    EXPECT_EQ(setGlobalFlags("10", true), header(5, 1, 0, 8) + packed(10ull));
    EXPECT_EQ(setGlobalFlags("0x10", true), header(5, 1, 0, 8) + packed(16ull));
    EXPECT_FALSE(setGlobalFlags("0xZ", false));
    EXPECT_EQ(setStartData(0, " ", "", 1).error(), "Not a valid file name");
    EXPECT_EQ(setStartData(0, "a", "", {}).error(), "Not a legal channel value");
    EXPECT_EQ(setStartData(0, "a", "", 0).error(), "C Rate must be larger than 0");
}

TEST(Replies, AreToldInWords)
{
    const std::pair<QByteArray, QString> cases[] = {
        {header(0, 65535), "You are not logged in."},
        {header(1, 3) + '\2', "Illegal reply: 2"},
        {header(1, 4) + '\0', "File does not exist"},
        {header(4, 4, 1), "No aux assigned to this channel."},
        {header(4, 4, 1, 2) + packed(25.f, 1.5f), "Channel: 2\n\nAux 1 = 25.000\nAux 2 = 1.500"},
        {header(4, 11) + QByteArray("\2a \0\1p\1d", 8),
         "Channel: 1\n\nTest name: a\nComment: \nProc name: p\nProc desc: d"},
        {header(6, 2) + '\x0B', "Result of Start Test: 11"},
        {header(6, 2) + '\0', {}},
        {header(6, 11) + '\3', "Sub routine procedures do not exist"},
        {header(6, 12, 0, 2) + "Ohm", "Oh"},
        {header(7, 2, 8, 0), "Channel: 9\nSMB Suspend no validation"},
        {header(8, 1) + '\1', "Successfully logged in."}};
    for (const auto &[reply, text] : cases)
        EXPECT_EQ(messageAbout(messageFrom(reply), SystemMode::Legacy).value_or(QString()), text);

    const TUDPData status = messageFrom(padded(header(4, 7), 20) + '\5');
    EXPECT_TRUE(messageAbout(status, SystemMode::Legacy)->contains("\nStep: 6\n"));
    EXPECT_TRUE(messageAbout(status, SystemMode::VeruZuv)->contains("\nStep: 5\n"));
    EXPECT_TRUE(
        messageAbout(messageFrom(padded(header(3, 1), 88) + packed(-2.f)), {})->endsWith("PSVDis: -2.0 V\n"));
}

TEST(Replies, RawDataAreSplitByTheScanListOfTheSameChannel)
{
    BatteryReplies replies;
    const TUDPData raw = messageFrom(header(7, 6) + "\1\2\3");
    EXPECT_EQ(replies.linesFor(raw, {9}).error(), "Please use (7,5) to update ScanList first.");
    must(replies.linesFor(messageFrom(header(7, 5) + "\1\x16\x0A\1\2"), {9}));
    must(replies.linesFor(messageFrom(header(7, 5)), {9})); // an empty list replaces none
    EXPECT_THAT(must(replies.linesFor(raw, {9})),
                ElementsAre("Test Chan        =   9", "Device address   = 0x16", "Format           =   2",
                            " ", "Register address   = 0x0A", "Len (Dec)          =   2",
                            "Data:", "         2", "         3"));
    EXPECT_FALSE(replies.linesFor(raw, {10}));
    EXPECT_THAT(must(replies.linesFor(messageFrom(header(7, 22, 0, 3)), {})), ElementsAre("Result: Fail"));
}

TEST(Replies, OfAnyKindAndContentDoNoHarm)
{
    Operator user;
    Client client;
    BatteryReplies batteries;
    client.onBatteryReply = [&](const TUDPData &reply) { std::ignore = batteries.linesFor(reply, {}); };
    forEachMutation(packed(u16(0), u16(3)) + "\1\3\1" + QByteArray(200, '\x7F'), [&](const QByteArray &rest) {
        for (const int group : {1, 3, 4, 6, 7, 8}) {
            for (int number = 1; number <= 25; ++number) {
                if (group == 1 && number == 7)
                    client.files.InitGetFile(FileKind::Procedure, "C:\\got.000");
                client.HandleReply(packed(u16(group), u16(number == 25 ? 108 : number)) + rest);
            }
        }
    });
}

class Transfers : public testing::Test
{
protected:
    void reply(int number, char operation, u16 block, const QByteArray &data = {})
    {
        const QByteArray bytes =
            header(1, number, 65535, 4 + data.size()) + '\3' + operation + packed(block) + data;
        files.take(messageFrom(bytes), bytes.size());
    }

    Operator user;
    QByteArray sent;
    RemoteFiles files{[this](const QByteArray &request) { sent = request; }};
};

TEST_F(Transfers, SendABlockForEachAcknowledgment)
{
    const QByteArray content = QByteArray(500, 'a') + QByteArray(500, 'b') + QByteArray(200, 'c');
    std::vector<int> percents;
    files.onSendProgress = [&](int percent) { percents.push_back(percent); };
    files.InitSendFile(FileKind::Procedure, putFile("C:\\Here\\P.000", content));
    EXPECT_EQ(sent, header(1, 6, 65535, 9) + "\3\2" + packed(u16(5)) + "P.000");

    reply(7, 3, 1, "a stray block of another file");
    for (const u16 block : {0, 1, 1, 2}) {
        reply(6, 4, block);
        EXPECT_EQ(sent.mid(8), "\3\3" + packed(block) + content.mid(500 * block, 500));
    }
    reply(6, 4, 3);
    EXPECT_TRUE(eventually([&] { return user.seen() == QStringList{"Done"}; }));
    EXPECT_THAT(percents, ElementsAre(0, 41, 83, 0));
    EXPECT_EQ(contentOf("C:\\Here\\P.000"), content);
}

TEST_F(Transfers, GetAFileWhoseBlockNumbersWrap)
{
    constexpr int blocks = 65'538;
    files.InitGetFile(FileKind::ArchivedData, putFile("C:\\Cell.001", "older"));
    for (int block = 1; block <= blocks; ++block)
        reply(7, 3, u16(block), padded(packed(block), 500));
    reply(7, 3, u16(blocks + 1));
    EXPECT_TRUE(eventually([&] { return user.seen() == QStringList{"Done"}; }));
    const QByteArray got = contentOf("C:\\Cell.001");
    ASSERT_EQ(got.size(), blocks * 500);
    for (const int block : {1, 65'536, blocks})
        EXPECT_EQ(platform::valueAt<int>(got, (block - 1) * 500), block);
}

TEST_F(Transfers, KeepTheLocalFileWhenTheDiskIsFull)
{
    files.InitGetFile(FileKind::Procedure, putFile("C:\\P.000", "older"));
    reply(7, 3, 1, QByteArray(500, 'a'));
    {
        const FullDisk disk(700);
        reply(7, 3, 2, QByteArray(500, 'b'));
    }
    EXPECT_TRUE(eventually([&] { return user.seen().size() == 1; }));
    EXPECT_EQ(contentOf("C:\\P.000"), "older");
    EXPECT_EQ(platform::findFiles("C:", "P.000*"), QStringList("P.000"));
}

TEST_F(Transfers, KeepTheLocalFileWhenTheTesterHasNone)
{
    files.InitGetFile(FileKind::Procedure, putFile("C:\\P.000", "older"));
    reply(7, 5, 4, QByteArray("The file does not exist.\0junk", 29));
    EXPECT_TRUE(eventually([&] { return user.seen().size() == 2; }));
    EXPECT_THAT(user.seen(), ElementsAre("File Rx error no 4", "The file does not exist."));
    EXPECT_EQ(contentOf("C:\\P.000"), "older");
}

TEST(Queries, TakeTheFirstReplyOrTimeOut)
{
    Operator user;
    ScriptedTester tester;
    Client client;
    must(client.openTcp("127.0.0.1", 57560));
    tester.take();
    TUDPData data;
    qint32 time = 20;
    EXPECT_FALSE(client.GetStatus(data, time));
    EXPECT_THAT(tester.take(), ElementsAre(header(4, 1, 0, 128)));

    tester.alwaysAnswer(header(4, 2, 0, 1) + packed(3.5f));
    ASSERT_TRUE(client.GetVoltage(data, time = 20'000));
    EXPECT_EQ(data.get<float>(), 3.5f);
    EXPECT_LT(time, 20'000);
    EXPECT_EQ(client.sheet.cell(0, ChannelSheet::Voltage), "");
}

} // namespace
} // namespace nettest
