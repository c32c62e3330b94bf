#include "engine/base/timing/clocks.h"
#include "engine/remote/requests/dispatch.h"
#include "engine/remote/requests/files/transfers.h"
#include "platform/files/files.h"
#include "records/remote/payload.h"
#include "testing/bench/remotetester.h"
#include "testing/fulldisk.h"

using namespace test;

namespace {

enum Operation : char { ReadRequest = 1, WriteRequest, Data, Acknowledgment, Error };

struct Files : testing::Test, RemoteTester {
    explicit Files(const TesterSetup &setup = {}) : RemoteTester(setup) { openRemoteControl(); }

    static Packet transfer(quint16 subType, char type, Operation operation, const QByteArray &tail = {})
    {
        return Packet(1, subType, 0, quint16(4 + tail.size()))
            .put(8, type)
            .put(9, char(operation))
            .put(10, quint16(tail.size()))
            .put(12, tail);
    }

    using Outcome = std::pair<int, int>; // the operation and its number
    Outcome ask(const Packet &request, RemoteClient *other = nullptr)
    {
        const Packet reply = (other ? *other : client).ask(request);
        EXPECT_EQ(reply.length() + 8, reply.bytes.size());
        last = reply.bytes.mid(12);
        return {reply.at<char>(9), reply.at<quint16>(10)};
    }

    QByteArray get(char type, const QByteArray &name)
    {
        QByteArray content;
        for (Outcome step = ask(transfer(7, type, ReadRequest, name)); step.first == Data;
             step = ask(transfer(7, type, Acknowledgment))) {
            content += last;
            if (last.size() < 500)
                break;
        }
        return content;
    }

    QStringList list(char type)
    {
        const int count = client.ask(Packet(1, 5).put(8, type)).at<quint16>(10);
        QStringList entries;
        for (int index = 0; index <= count; ++index) {
            const Packet entry = client.ask(Packet(1, 5).put(8, type).put(9, "\x01"));
            EXPECT_EQ(entry.at<quint16>(12), index < count ? index : 0xFFFF);
            EXPECT_EQ(entry.length(), 24 + entry.at<quint16>(30));
            if (index < count)
                entries << QString("%1 %2").arg(entry.bytes.mid(32)).arg(entry.at<qint64>(22));
        }
        return entries;
    }

    RemoteClient client;
    QByteArray last;
    const QByteArray block = QByteArray(500, 'b');
};

TEST_F(Files, AreListedToEachClientByItself)
{
    putFile(procedureFile("A.000"), "abc");
    putFile(rootPath + "\\CAN\\Pack.dbc", "");
    RemoteClient other;
    client.ask(Packet(1, 5).put(8, char(3)));
    other.ask(Packet(1, 5).put(8, char(5)));
    const Packet next = Packet(1, 5).put(9, "\x01");
    EXPECT_EQ(client.ask(next).bytes.mid(32), "A.000");
    EXPECT_EQ(other.ask(next).bytes.mid(32), "Pack.dbc");
}

TEST_F(Files, AreListedByKindAndFoundByName)
{
    for (const char *name : {"b.999", "A.000", "C.TXT"})
        putFile(procedureFile(name), "abc");
    putFile(sysPath + "\\Archive\\Old.012", "x");
    putFile(sysPath + "\\Archive\\TestPro\\Older.512", "x");
    putFile(rootPath + "\\CAN\\Pack.dbc", "");
    EXPECT_EQ(list(3), (QStringList{"A.000 3", "b.999 3"}));
    EXPECT_EQ(list(2), QStringList{"Old.012 1"});
    EXPECT_EQ(list(5), QStringList{"Pack.dbc 0"});
    EXPECT_EQ(list(7) + list(9), QStringList());

    struct Case {
        quint16 subType;
        QByteArray name;
        char exists;
    };
    for (const Case &c : {Case{3, " a ", 1}, Case{3, "b", 0}, Case{3, "..\\Procedur\\A", 0},
                          Case{4, "old", 1}, Case{4, "Older", 1}, Case{4, "Ol*", 0}, Case{4, "New", 0}})
        EXPECT_EQ(client.ask(Packet(1, c.subType, 0, quint16(c.name.size())).put(8, c.name)).payload(),
                  QByteArray(1, c.exists))
            << c.name.data();
}

struct FilesInGroups : Files {
    FilesInGroups() : Files({.systemType = 1, .channels = 256}) {}
};

TEST_F(FilesInGroups, AreFoundInTheirGroupsFolder)
{
    putFile(sysPath + "\\Active\\B001\\Cell.0200", "far");
    EXPECT_EQ(list(1), QStringList{"Cell.0200 3"});
    EXPECT_EQ(get(1, "Cell.0200"), "far");
}

TEST_F(Files, ArriveInBlocksAndNeverReplaceOne)
{
    EXPECT_EQ(ask(transfer(6, 7, WriteRequest, "Drive.QWF")), Outcome(Acknowledgment, 0));
    RemoteClient other;
    EXPECT_EQ(ask(transfer(6, 7, WriteRequest, "drive.qwf"), &other), Outcome(Error, 1));
    EXPECT_EQ(ask(transfer(6, 7, Data, block), &other), Outcome(Error, 3));
    EXPECT_EQ(last, QByteArray("Illegal client.") + '\0');
    EXPECT_EQ(ask(transfer(6, 7, Data, block)), Outcome(Acknowledgment, 1));
    EXPECT_EQ(ask(transfer(6, 7, Data, "torn").put(6, quint16(504))), Outcome(Error, 3));
    EXPECT_EQ(ask(transfer(6, 7, Data, "end")), Outcome(Acknowledgment, 2));
    EXPECT_EQ(ask(transfer(6, 7, Data, "more")), Outcome(Error, 3));
    EXPECT_EQ(ask(transfer(6, 7, WriteRequest, "Drive.QWF")), Outcome(Error, 1));
    EXPECT_EQ(contentOf(rootPath + "\\Waveforms\\Drive.QWF"), block + "end");
}

TEST_F(Files, ANewRequestEndsTheClientsLastTransfer)
{
    for (const char *name : {"A.000", "B.000"}) {
        ask(transfer(6, 3, WriteRequest, name));
        ask(transfer(6, 3, Data, block));
    }
    EXPECT_EQ(ask(transfer(6, 3, Data)), Outcome(Error, 2));
    EXPECT_EQ(get(3, "A.000") + get(3, "B.000"), block + block);

    ask(transfer(7, 3, ReadRequest, "A.000"));
    EXPECT_EQ(ask(transfer(6, 3, Data, "overwritten")), Outcome(Error, 3));
    EXPECT_EQ(ask(transfer(7, 3, Acknowledgment)), Outcome(Data, 2));
    EXPECT_EQ(ask(transfer(7, 3, Acknowledgment)), Outcome(Error, 3));
    EXPECT_EQ(contentOf(procedureFile("A.000")), block);
}

TEST_F(Files, AProcedureMayBeSentAgainAfterItsTransferBrokeOff)
{
    putProcedure("C:\\Own.000", "", {charge("1").end("StepTime", " = ", "1:0:0"), endStep()});
    const QByteArray procedure = contentOf("C:\\Own.000");
    ask(transfer(6, 3, WriteRequest, "Sent.000"));
    ask(transfer(6, 3, Data, procedure.left(500)));
    engine::remote::endIdleTransfers(engine::base::GetTickCount64ms() + 10'001);
    EXPECT_EQ(ask(transfer(6, 3, WriteRequest, "Sent.000")), Outcome(Acknowledgment, 0));
    for (qsizetype at = 0; at <= procedure.size(); at += 500)
        ask(transfer(6, 3, Data, procedure.mid(at, 500)));
    EXPECT_EQ(contentOf(procedureFile("Sent.000")), procedure);
    EXPECT_EQ(ask(transfer(6, 3, WriteRequest, "Sent.000")), Outcome(Error, 1));
}

TEST_F(Files, LeaveNothingBehindOnAFullDisk)
{
    ask(transfer(6, 7, WriteRequest, "Drive.QWF"));
    ask(transfer(6, 7, Data, block));
    {
        const FullDisk disk(700);
        EXPECT_EQ(ask(transfer(6, 7, Data, block)), Outcome(Error, 3));
    }
    EXPECT_EQ(ask(transfer(6, 7, WriteRequest, "Drive.QWF")), Outcome(Acknowledgment, 0));
    EXPECT_EQ(ask(transfer(6, 7, Data, "whole")), Outcome(Acknowledgment, 1));
    EXPECT_EQ(contentOf(rootPath + "\\Waveforms\\Drive.QWF"), "whole");
}

TEST_F(Files, NoNameLeadsOutOfItsFolder)
{
    putFile(sysPath + "\\Secret.ini", "key");
    for (const char *name : {"..\\Secret.ini", "../Secret.ini", "C:Secret.ini", "..", "", "TestPro"})
        EXPECT_EQ(ask(transfer(7, 1, ReadRequest, name)), Outcome(Error, 4)) << name;
    for (const auto &[type, name] :
         {std::pair(3, "..\\A.000"), {3, ""}, {1, "A.001"}, {2, "A.001"}, {8, "A"}})
        EXPECT_EQ(ask(transfer(6, char(type), WriteRequest, name)), Outcome(Error, 3)) << name;
    putFile(sysPath + "\\SysEvent.log", "events");
    EXPECT_EQ(get(8, "..\\Secret.ini"), "events");
}

TEST_F(Files, TwentyTransfersRunAtOnceAndSilentOnesExpire)
{
    putFile(procedureFile("A.000"), block);
    std::vector<RemoteClient> others(20);
    for (RemoteClient &other : others)
        EXPECT_EQ(ask(transfer(7, 3, ReadRequest, "A.000"), &other), Outcome(Data, 1));
    EXPECT_EQ(ask(transfer(7, 3, ReadRequest, "A.000")), Outcome(Error, 3));
    EXPECT_EQ(ask(transfer(6, 3, WriteRequest, "B.000")).first, WriteRequest);
    engine::remote::endIdleTransfers(engine::base::GetTickCount64ms() + 10'001);
    EXPECT_EQ(get(3, "A.000"), block);
}

TEST_F(Files, ArriveWholeAlsoWhenATestLengthensThemMeanwhile)
{
    const QString path = sysPath + "\\Active\\Cell.001";
    QByteArray content;
    while (content.size() < 100'300)
        content += QByteArray::number(content.size()) + ' ';
    constexpr qsizetype atFirst = 100'100;
    putFile(path, content.first(atFirst));
    const Outcome begun = ask(transfer(7, 1, ReadRequest, "Cell.001"));
    QByteArray received = last;
    for (int block = 1; block < 200; ++block) {
        ask(transfer(7, 1, Acknowledgment));
        received += last;
    }
    must(platform::appendToFile(path, content.sliced(atFirst)));
    ask(transfer(7, 1, Acknowledgment));
    EXPECT_EQ(begun, Outcome(Data, 1));
    EXPECT_TRUE(received + last == content);
}

TEST_F(Files, GoOnWhereTheBlockNumberWraps)
{
    const auto serve = [](const Packet &request) {
        const auto reply =
            engine::remote::HandleRemoteRequest(records::remote::messageFrom(request.bytes), {}).value();
        return records::remote::wireBytes(reply.message, reply.length).toByteArray().mid(10);
    };
    serve(transfer(6, 7, WriteRequest, "Large.QWF"));
    const Packet fullBlock = transfer(6, 7, Data, block), next = transfer(7, 7, Acknowledgment);
    for (int count = 0; count < 65'536; ++count)
        serve(fullBlock);
    serve(transfer(6, 7, Data, "the end"));
    EXPECT_EQ(must(platform::fileSize(rootPath + "\\Waveforms\\Large.QWF")), 65'536 * 500 + 7);

    serve(transfer(7, 7, ReadRequest, "Large.QWF"));
    for (int count = 1; count < 65'536; ++count)
        serve(next);
    EXPECT_EQ(serve(next), QByteArray("\x01\x00the end", 9));
}

} // namespace
