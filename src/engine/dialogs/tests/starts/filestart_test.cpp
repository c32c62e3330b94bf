#include "engine/dialogs/starts/startfile.h"
#include "engine/library/linkedengine.h"
#include "records/initialdata.h"
#include "records/position.h"
#include "testing/bench/tester.h"
#include "testing/windows/scan.h"
#include "testing/windows/tables.h"

#include <QLineEdit>
#include <QTest>

using namespace engine;
using namespace test;
using namespace dialogs::StartField;
using enum records::ChannelState;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct FileStart : testing::Test {
    FileStart()
    {
        tester.settings.ChannelNumberOffset = 100;
        tester.addBoard();
        tester.switchOn();
        putProcedure(Tester::procedureFile("Cycle.000"), "Tells by mail that it rests",
                     {rest().end("StepTime", " = ", "1:0:0").report("SendMail", ""), endStep()});
        tester.engine->SetMayStartCallBack(mayStart);
        refuses = false;
    }

    static bool mayStart(const qint32 *channels, qint32 count)
    {
        asked.assign(channels, channels + count);
        return !refuses;
    }

    QWidget &load(const QByteArray &content)
    {
        const FileAnswers answers({putFile("C:\\Lists\\start.txt", content)});
        tester.engine->ShowFileStartForm();
        QWidget &window = *openWindow("TFileStartForm");
        click(window, "OpenBtn");
        return window;
    }

    Tester tester{linkedApi()};
    static inline bool refuses;
    static inline std::vector<int> asked;
};

TEST_F(FileStart, StartsNothingWithoutTheRightToStartEachChannel)
{
    refuses = true;
    QWidget &window = load("101\tFirst\tCycle\t1\t1\nSkip\tB\tCycle\t1\t1\n104\tC\tCycle\t1\t1");
    click(window, "StartBtn");
    EXPECT_THAT(asked, ElementsAre(0, 3));
    EXPECT_TRUE(openWindow("TFileStartForm"));
    EXPECT_EQ(tester.positions[0].Stat, Available);
}

TEST_F(FileStart, StartsEachRowUnderItsOwnNameAlsoAfterARefusedOne)
{
    tester.positions[7].Stat = Selected;
    tester.settings.CAN_Channels = 1;
    QWidget &window =
        load("101\tFirst\tCycle.000\t0,5\t45\tFrom the top shelf\tignored\r\n"
             "102\tA:B\tCycle\t1\t1\r\nSkip\tRandom\tCycle\t0\t0\r\n104\tFourth\tCycle\t2\t3\r\n\r\n");
    lookAt(window);
    QAbstractItemModel &grid = *child<QTableView>(window, "Grid").model();
    ASSERT_EQ(grid.rowCount(), 4);
    grid.setData(grid.index(3, Channel), "103");
    click(window, "StartBtn");

    EXPECT_FALSE(openWindow("TFileStartForm"));
    ASSERT_TRUE(tester.reaches(0, Active) && tester.reaches(2, Active));
    for (const int idle : {1, 3, 7})
        EXPECT_EQ(tester.positions[idle].Stat, Available) << idle;
    const records::VBPositionData &first = tester.positions[0];
    EXPECT_EQ(std::tuple(platform::trimmedText(first.DataFileName), platform::trimmedText(first.TestComment),
                         +first.CrateVal, +first.Mass),
              std::tuple("First.000101", "From the top shelf", 0.5f, 45.0f));
    EXPECT_EQ(+first.CANpos, 0) << "the file names no CAN position";
    EXPECT_EQ(platform::trimmedText(tester.positions[2].DataFileName), "Fourth.000103");
    ASSERT_TRUE(eventually([&] { return !tester.user.seen().isEmpty(); }));
    EXPECT_THAT(tester.user.seen().join(u'|').toStdString(), HasSubstr("none of the characters"));
    EXPECT_TRUE(eventually([&] { return tester.countEvents(5, 1) == 2; })) << "the mail reports";
}

TEST_F(FileStart, TypedNamesAndNumbersChooseNoOthers)
{
    tester.positions[1].Stat = Blocked;
    for (const char *name : {"Ageing.000", "Capacity.000"})
        putProcedure(Tester::procedureFile(name), "", {rest(), endStep()});
    QWidget &window = load("105\tFirst\tCycle\t1\t1");
    auto &grid = child<QTableView>(window, "Grid");
    for (const auto &[column, keys] : {std::pair(Channel, "102"), {Procedure, "capa"}}) {
        grid.setCurrentIndex(grid.model()->index(0, column));
        grid.edit(grid.currentIndex());
        scan(window, keys, 1500); // each key behind a pause
        QTest::keyPress(grid.indexWidget(grid.currentIndex()), Qt::Key_Tab);
    }
    EXPECT_EQ(rowText(window, "Grid", 0), "105|First|Capacity|1|1|");
    EXPECT_THAT(tester.user.seen().join(u'|').toStdString(), HasSubstr("\"102\"")) << "it isn't free";
}

TEST_F(FileStart, StoresNothingThatWasEnteredForAnotherTest)
{
    platform::setField(tester.initial2Data.LOTno, u"Lot 7");
    constexpr int lot = 2, tares = 10;
    for (const auto &[screen, channel, kind] : {std::tuple(lot, 0, 0), {tares, 1, tares}}) {
        tester.settings.Initialization_Screen = qint16(screen);
        click(load(QByteArray::number(101 + channel) + "\tRandom\tCycle\t1\t1"), "StartBtn");
        ASSERT_TRUE(tester.reaches(channel, Active));
        const records::VBPositionData &position = tester.positions[channel];
        EXPECT_EQ(position.AddInitInfo, kind);
        const QString file = platform::trimmedText(position.DataFileName);
        EXPECT_FALSE(contentOf(Bench::sysPath + "\\Active\\" + file).contains("Lot 7"));
    }
}

TEST(StartFile, NamesProceduresAsTheirFoldersDo)
{
    for (const auto &[written, name] : {std::pair("Capacity v1.1", "Capacity v1.1"),
                                        {"Capacity v1.1.000 ", "Capacity v1.1"},
                                        {"Pr\xC3\xBC"
                                         "fung.000",
                                         "Prüfung"},
                                        {"Pr\xFC"
                                         "fung",
                                         "Prüfung"}}) {
        const QString path = putFile("C:\\Lists\\start.txt", QByteArray("1\tCell\t") + written + "\t1\t1");
        EXPECT_EQ(must(dialogs::LoadStartFile(path)).at(0)[Procedure], name) << written;
    }
}

TEST_F(FileStart, ARefusalPointsAtItsCellAndStartsNothing)
{
    tester.positions[2].Stat = Blocked;
    putFile(Bench::sysPath + "\\Archive\\old.cell.001", "");
    putFile(Bench::sysPath + "\\Archive\\TestPro\\Older.501", "");
    const auto put = [](const char *name, const Step &step) {
        putProcedure(Tester::procedureFile(name), "", {rest(), step, endStep()});
    };
    put(" Cycle.000", rest());
    put("Cold.000", Step("EnvChmbr"));
    put("Spectra.000", Step("  FRA   ", "", "Sweep"));
    put("Calls.000", Step("SubRout ", "", "Spectra"));
    const std::tuple<QByteArray, int, const char *> cases[] = {
        {"0101\tB\tCycle\t1\t1", Channel, "Channel 0101 is requested more than once."},
        {"102\tGOOD\tCycle\t1\t1", FileName, "\"GOOD\" is not a unique name"},
        {"1\tB\tCycle\t1\t1", Channel, "1 is not a valid channel."},
        {"103\tB\tCycle\t1\t1", Channel, "Channel 103 is not ready to start."},
        {"102\t" + QByteArray(201, 'x'), FileName, "maximum of 200 characters."},
        {"102\t" + QByteArray("\xE9\x9B\xBB").repeated(84), FileName, "Letters of other scripts count"},
        {"Skip\tB\tNone\t1\t1", Procedure, "The test procedure \"None.000\" does not exist."},
        {"102\tB\t Cycle\t1\t1", Procedure, "\" Cycle\" begins or ends with a blank."},
        {"102\tB\tCold\t1\t1", Procedure, "\"Cold\" sets a chamber, which a start list can't choose."},
        {"102\tB\tCalls\t1\t1", Procedure, "No FRA assigned to channel 102"},
        {"102\tB\tCycle\t-1\t1", CRate, "-1 is not a valid number."},
        {"102\tB\tCycle\t1\t1e99", Weight, "1e99 is not a valid number."},
        {"102\tOld\tCycle\t1\t1", FileName, "Old is not a unique filename. Enter"},
        {"102\tOlder\tCycle\t1\t1", FileName, "Look in TestPro."}};
    for (const auto &[line, field, text] : cases) {
        QWidget &window = load("101\tGood\tCycle\t1\t1\n" + line);
        click(window, "StartBtn");
        const QModelIndex cell = child<QTableView>(window, "Grid").currentIndex();
        EXPECT_EQ(std::pair(cell.row(), cell.column()), std::pair(1, field)) << text;
        EXPECT_THAT(tester.user.seen().last().toStdString(), HasSubstr(text));
    }

    QWidget &window = load(QByteArray("101\tGood\tCycle\t1\t1\n\0\0\0", 22));
    EXPECT_THAT(tester.user.seen().last().toStdString(), HasSubstr("is damaged"));
    click(window, "StartBtn");
    EXPECT_EQ(tester.positions[0].Stat, Available);
}

TEST(StartScreenNine, FindsProceduresByTheirFirstLetterAndStartsNothing)
{
    Bench bench(linkedApi());
    bench.initialize();
    for (const char *name : {"b.000", "anode.000", "Acid.000"})
        putProcedure(Tester::procedureFile(name), "A day at rest", {rest(), endStep()});
    bench.positions[0].Stat = Selected;
    bench.engine->ShowInit9();
    QWidget &window = *openWindow("TInit9Form");

    QStringList picked;
    for (const char *keys : {"a", "a", "b", "x", "aci", "acd"}) {
        if (*keys != 'a' || keys[1])
            QTest::qWait(1100); // behind a pause a name begins anew
        QTest::keyClicks(window.focusWidget(), keys);
        picked << child<QLineEdit>(window, "ProcEdit").text();
    }
    EXPECT_THAT(picked, ElementsAre("anode.000", "Acid.000", "b.000", "b.000", "Acid.000", ""));
    lookAt(window);
    EXPECT_EQ(bench.engine->Init9Visible(), -1);
    click(window, "StartBtn");
    EXPECT_EQ(bench.engine->Init9Visible(), 0);
    EXPECT_EQ(bench.positions[0].Stat, Selected);
}

} // namespace
