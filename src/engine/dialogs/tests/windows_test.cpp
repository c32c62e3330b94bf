#include "engine/base/state/arrays.h"
#include "engine/library/linkedengine.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/broadcast.h"
#include "platform/processes/instancelock.h"
#include "platform/texts/text.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/problemreport.h"
#include "testing/bench/bench.h"
#include "testing/windows/scan.h"
#include "testing/windows/windows.h"

#include <QFile>
#include <QHeaderView>
#include <QListWidget>
#include <QTableView>
#include <QTest>

namespace {

using namespace test;
using enum records::ChannelState;
using platform::Button;
using testing::ElementsAre;
using testing::HasSubstr;

QWidget &opened(const QString &name)
{
    if (QWidget *window = openWindow(name))
        return *window;
    throw std::runtime_error(name.toStdString() + " is not open");
}

TEST(InitialDataFile, OnlyTypeEightFillsTheChannelsBlock)
{
    Bench bench(engine::linkedApi());
    bench.initialize();
    const auto load = [&](int channel, const QByteArray &keys) {
        return bench.engine->LoadInitialDataDLL(
            qint16(channel), putFile("C:\\Start.007", "[InitialData]\n" + keys).toLatin1());
    };
    EXPECT_EQ(load(6, "InitDataType=8\nEngineer=abcdefghijklmnopqrstuvwxyz\nCellType=AA\nBatchNumber=70000\n"
                      "RatedCapacity=2.5\nToPct=much\nLineColorHot=-2"),
              8);
    EXPECT_EQ(load(6, "InitDataType=2\nEngineer=Kim"), 2);
    EXPECT_EQ(bench.engine->LoadInitialDataDLL(6, "C:\\Missing"), 0);

    const records::TInitial8Data data = engine::base::arrays().initialData[6].Initial8Data;
    EXPECT_EQ(platform::fieldText(data.Engineer), "abcdefghijklmnopqrst");
    EXPECT_EQ(platform::fieldText(data.CellType), QString("AA").leftJustified(20));
    EXPECT_THAT((std::vector{double(data.BatchNumber), double(data.BatchNumberEXT),
                             double(data.RatedCapacity), double(data.ToPct), double(data.LineColorHot)}),
                ElementsAre(4464, 1, 2.5, 0, -2));
    for (const char *manufacturer : {"S\xC3\xBC"
                                     "d",
                                     "S\xFC"
                                     "d"}) { // in UTF-8 and in Windows-1252
        EXPECT_EQ(load(7, QByteArray("InitDataType=8\nManufacturer=") + manufacturer), 8);
        EXPECT_EQ(platform::trimmedText(engine::base::arrays().initialData[7].Initial8Data.Manufacturer),
                  u"Süd");
    }
    EXPECT_EQ(load(8, "InitDataType=8"), 0);
    EXPECT_EQ(bench.countEvents(0, 102), 1);
}

TEST(NetAdapter, IsChosenBeforeTheEngineIsBound)
{
    Bench bench(engine::linkedApi());
    const QString ini =
        putFile(Bench::sysPath + "\\System.ini", "[System_Settings]\nNet_Adapter_Name=TESTER0\n");
    bench.engine->SetNetAdapter(Bench::sysPath.toLatin1());
    QWidget &window = opened("TSetNetForm");
    EXPECT_EQ(child(window, "AdapterEdit").property("text"), "");
    auto &grid = child<QTableView>(window, "AdapterGrid");
    const QPoint place =
        grid.visualRect(grid.model()->match(grid.model()->index(0, 0), Qt::DisplayRole, "tester0").value(0))
            .center();
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, place);
    lookAt(window);
    click(window, "OKBtn");
    EXPECT_FALSE(bench.engine->SetNetAdapterVisible());
    EXPECT_TRUE(contentOf(ini).contains("Net_Adapter_Name=tester0"));

    bench.initialize();
    bench.engine->SetNetAdapter("");
    EXPECT_EQ(child(opened("TSetNetForm"), "AdapterEdit").property("text"), "tester0");
}

TEST(NetAdapter, StaysStoredWhileItIsUnplugged)
{
    Bench bench(engine::linkedApi());
    const QString ini =
        putFile(Bench::sysPath + "\\System.ini", "[System_Settings]\nNet_Adapter_Name=gone7\n");
    bench.engine->SetNetAdapter(Bench::sysPath.toLatin1());
    click(opened("TSetNetForm"), "OKBtn");
    EXPECT_TRUE(contentOf(ini).contains("Net_Adapter_Name=gone7"));
}

class NotInUse : public testing::Test
{
protected:
    void open(int systemType)
    {
        bench.emplace(engine::linkedApi(), TesterSetup{.systemType = systemType, .channels = 8});
        bench->addBoard();
        bench->engine->InitLAN(Bench::adapter, Bench::sysPath.toLatin1());
        bench->initialize();
        bench->engine->LoadPosXX();
        for (records::VBPositionData &position : bench->positions)
            position.Stat = Available;
    }

    QListWidget &list()
    {
        bench->engine->SetNotInUse();
        return child<QListWidget>(opened("TSetNotInUseForm"), "CheckListBox");
    }

    std::optional<Bench> bench;
};

TEST_F(NotInUse, ChangesIdleChannelsAndStoresThem)
{
    open(0);
    bench->positions[1].Stat = Active;
    bench->positions[2].Stat = NotUsed;
    EXPECT_FALSE(list().item(1)->flags() & Qt::ItemIsEnabled);
    list().item(2)->setCheckState(Qt::Unchecked);
    list().item(7)->setCheckState(Qt::Checked);
    lookAt(*list().window());
    click(*list().window(), "OKBtn");
    EXPECT_EQ(bench->positions[2].Stat, Available);
    bench->positions[7].Stat = Available;
    bench->engine->LoadPosXX();
    EXPECT_EQ(bench->positions[7].Stat, NotUsed);
}

TEST_F(NotInUse, AHighPowerBoardKeepsAChannelAndIsLeftAloneOnceATestRuns)
{
    open(5);
    for (int channel = 0; channel < 8; ++channel)
        list().item(channel)->setCheckState(Qt::Checked);
    EXPECT_EQ(list().item(7)->checkState(), Qt::Unchecked);
    bench->positions[7].Stat = Active;
    click(*list().window(), "OKBtn");
    EXPECT_EQ(bench->positions[6].Stat, Available);
    EXPECT_TRUE(eventually([&] { return bench->user.seen().join(u'|').contains("no longer available"); }));
}

TEST(BarcodeBox, IsAnsweredByItsCodesAndByNoOtherKey)
{
    Bench bench(engine::linkedApi());
    for (const auto &[keys, result] : std::vector<std::pair<QByteArray, int>>{{"\r \r\x1b"
                                                                               "4711\r stop.cmd\r",
                                                                               1},
                                                                              {"STOP\x1b"
                                                                               ".CMD\rCANCEL.CMD",
                                                                               2},
                                                                              {"STOP.CMD", 1}}) {
        onceOpen("TMsgBoxWithBarcodeForm", [keys](QWidget &box) {
            lookAt(box);
            for (const char key : keys) {
                EXPECT_TRUE(box.isVisible());
                QTest::keyClick(&child(box, "OKBtn"), key);
            }
        });
        EXPECT_EQ(bench.engine->MsgBoxWithBarcodeShowModal("Channel  7  Data will be placed in the Archive "
                                                           "directory.\nIts test isn't completed, and ends.",
                                                           "Confirm"),
                  result);
    }
}

// As with a Russian keyboard.
TEST(BarcodeBox, IsAnsweredWhereOtherLettersAreWritten)
{
    Bench bench(engine::linkedApi());
    onceOpen("TMsgBoxWithBarcodeForm", [](QWidget &box) {
        test::typeAbroad(box, "STOP.CMD\r", "ЫЕЩЗюСЬВ\r");
        if (box.isVisible())
            click(box, "CancelBtn");
    });
    EXPECT_EQ(bench.engine->MsgBoxWithBarcodeShowModal("Channel  7", "Confirm"), 1);
}

TEST(BarcodeBox, IsAnsweredWhereTheScannerPauses)
{
    Bench bench(engine::linkedApi());
    onceOpen("TMsgBoxWithBarcodeForm", [](QWidget &box) {
        child(box, "OKBtn").setFocus();
        eventually([&] { // on a busy machine the pause may be too long
            test::scan(box, "\x1BSTOP.");
            test::processEventsFor(std::chrono::milliseconds(150));
            test::scan(box, "CMD");
            test::processEventsFor(std::chrono::milliseconds(250));
            return !box.isVisible();
        });
        if (box.isVisible())
            click(box, "CancelBtn");
    });
    EXPECT_EQ(bench.engine->MsgBoxWithBarcodeShowModal("Channel  7", "Confirm"), 1);
}

// The label before it was the wrong one.
TEST(BarcodeBox, IsCancelledByTheNextChannelsLabel)
{
    Bench bench(engine::linkedApi());
    onceOpen("TMsgBoxWithBarcodeForm", [](QWidget &box) {
        for (const char key : QByteArray("00000008.CHANNEL\rSTOP.CMD\r")) {
            if (box.isVisible())
                QTest::keyClick(&child(box, "OKBtn"), key);
        }
    });
    EXPECT_EQ(bench.engine->MsgBoxWithBarcodeShowModal("Channel  7", "Confirm"), 2);
}

TEST(ProblemReport, StartsOnceWithTheVersionsAsOneArgument)
{
    Bench bench(engine::linkedApi());
    bench.initialize();
    const QString program = putFile(Bench::rootPath + "\\TvkProblemReport.exe",
                                    "#!/bin/sh\necho \"$# $1\" > \"$0.new\"; mv \"$0.new\" \"$0.told\"\n");
    QFile::setPermissions(platform::nativePath(program), QFile::ReadOwner | QFile::ExeOwner);
    bench.engine->ReportProblem();
    ASSERT_TRUE(eventually([&] { return platform::fileExists(program + ".told"); }));
    EXPECT_THAT(contentOf(program + ".told").toStdString(),
                testing::ContainsRegex("^1 EXE Ver. [0-9.]+,EXE Date .*,DLL Ver. 3.3.211,DLL Date "));

    const auto running = must(platform::InstanceLock::tryAcquire("Report Problem"));
    bool wasRaised = false;
    const auto listener = must(platform::BroadcastListener::listen(
        records::raiseProblemReportMessage, [&](qint64, qint64) { wasRaised = true; }));
    bench.engine->ReportProblem();
    EXPECT_THAT(bench.user.seen(), ElementsAre("An instance is already running."));
    EXPECT_FALSE(bench.engine->ReportProblemVisible());
    EXPECT_TRUE(eventually([&] { return wasRaised; }));
}

TEST(DeleteArchive, SortsAndDeletesTheSelectedFilesWithTheirProcedures)
{
    Bench bench(engine::linkedApi());
    bench.initialize();
    const QString archive = Bench::sysPath + "\\Archive\\";
    for (const char *name : {"Beta.002", "alpha.010", "Alpha.001", "Notes", "TestPro\\Beta.502",
                             "TestPro\\alpha.510", "TestPro\\Alpha.501"})
        putFile(archive + name, name);
    QFile::setPermissions(platform::nativePath(archive + "alpha.010"), QFile::ReadOwner);
    bench.engine->DelArchive();
    QWidget &window = opened("TDelArchiveForm");
    auto &grid = child<QTableView>(window, "Grid");
    const auto names = [&] {
        QStringList shown;
        for (int row = 0; row < grid.model()->rowCount(); ++row)
            shown << grid.model()->index(row, 0).data().toString();
        return shown.join(u' ');
    };
    const auto clickRow = [&](int row, Qt::KeyboardModifiers keys = {}) {
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, keys,
                          grid.visualRect(grid.model()->index(row, 0)).center());
    };
    const auto selected = [&] {
        QStringList chosen;
        for (const QModelIndex &row : grid.selectionModel()->selectedRows())
            chosen << row.data().toString();
        return chosen.join(u' ');
    };
    ASSERT_TRUE(eventually([&] { return names() == "Alpha alpha Beta Notes"; }));
    click(window, "DeleteBtn");
    EXPECT_EQ(bench.user.seen(), QStringList());
    clickRow(0);
    clickRow(1, Qt::ShiftModifier);
    Q_EMIT grid.horizontalHeader()->sectionClicked(1);
    EXPECT_EQ(names(), "Notes Alpha Beta alpha");
    EXPECT_EQ(selected(), "") << "another one lies between them";
    clickRow(2);
    clickRow(3, Qt::ShiftModifier);
    Q_EMIT grid.horizontalHeader()->sectionClicked(1);
    EXPECT_EQ(grid.model()->headerData(1, Qt::Horizontal), "Channel (Desc)");
    EXPECT_EQ(selected(), "alpha Beta");

    lookAt(window);
    bench.user.willAnswer(Button::No);
    click(window, "DeleteBtn");
    EXPECT_THAT(bench.user.seen().last().toStdString(), HasSubstr("delete 2 archived"));
    EXPECT_EQ(names(), "alpha Beta Alpha Notes");
    click(window, "DeleteBtn");
    EXPECT_EQ(names(), "alpha Alpha Notes");
    EXPECT_EQ(selected(), "");
    EXPECT_THAT(platform::findFiles(archive + "TestPro", "*"), ElementsAre("Alpha.501", "alpha.510"));
}

} // namespace
