#include "engine/base/stores/positions.h"

#include "engine/base/recording/datapaths.h"
#include "engine/base/tests/storefixture.h"
#include "platform/texts/text.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/positionext.h"
#include "testing/fulldisk.h"

using namespace engine::base;
using platform::trimmedText;
using records::ChannelState;
using test::Image;
using test::must;

namespace {

constexpr int size = 2551;
constexpr int stat = 139;

struct Positions : test::StoreFixture {
    Positions() { bench.initialize(); }
};

TEST_F(Positions, AreCreatedByTheLoadAndNotByTheStore)
{
    StorePosXX(0);
    ASSERT_EQ(bench.countEvents(0, 102), 1);
    EXPECT_EQ(bench.events().back().p1, 1240);

    bench.positions[2].Stat = ChannelState::Active;
    EXPECT_EQ(LoadPosXX(), 0);
    EXPECT_EQ(bench.positions[2].Stat, ChannelState::Available);
    EXPECT_EQ(content("Position.dat"), QByteArray(16 * size, 0));
    EXPECT_EQ(content("PositionEXT.dat"), QByteArray(16 * 256, 0));
}

TEST_F(Positions, LoadAdjustsStatesAndStopsAtAShortRecord)
{
    Image file(3 * size - 1);
    file.set<quint16>(stat, 15)
        .set<quint8>(143, 2)
        .set<quint16>(size + stat, 9)
        .set<quint16>(2 * size + stat, 2);
    put("Position.dat", file);

    EXPECT_EQ(LoadPosXX(), -1);
    EXPECT_EQ(bench.positions[0].Stat, ChannelState::Active);
    EXPECT_EQ(bench.positions[0].SMBbrd, 0);
    EXPECT_EQ(bench.positions[1].Stat, ChannelState::PowerFail);
    EXPECT_EQ(bench.positions[2].Stat, ChannelState::Available);
}

TEST_F(Positions, AStoreChangesOnlyWhatItCarriesOfItsChannel)
{
    Image file(20 * size);
    put("Position.dat", file.text(3 * size + 2375, "spare").text(19 * size, "beyond"));
    LoadPosXX();
    bench.positions[2].Stat = bench.positions[3].Stat = ChannelState::Suspended;
    bench.positionExts[3].ParallelR = 2.5f;

    StorePosXX(3);
    StorePosXX(16);

    EXPECT_TRUE(content("Position.dat") == file.set<quint16>(3 * size + stat, 3));
    EXPECT_EQ(stored<float>("PositionEXT.dat", 3 * 256 + 127), 2.5f);
    EXPECT_EQ(bench.countEvents(0, 102), 1);
}

TEST_F(Positions, AnInterruptedStoreLeavesWholeRecordsAndIsMadeUpFor)
{
    LoadPosXX();
    const QByteArray before = content("Position.dat");
    bench.positions[1].Stat = ChannelState::Active;
    {
        const test::FullDisk full(size + 1000);
        StorePosXX(1);
        StorePosXX(1);
    }
    EXPECT_TRUE(content("Position.dat") == before);
    EXPECT_EQ(bench.countEvents(0, 102), 1);

    StorePosXX(5);
    EXPECT_EQ(stored<quint16>("Position.dat", size + stat), 2);
}

// The log may lie beside them, where somebody has taken the right to write.
TEST_F(Positions, TheOperatorIsToldOnceThatTheyCannotBeStored)
{
    LoadPosXX();
    must(platform::moveFile(path("Position.dat"), path("Aside")));
    must(platform::makeFolders(path("Position.dat")));
    StorePosXX(1);
    StorePosXX(2);
    EXPECT_TRUE(test::eventually([&] { return !bench.user.seen().isEmpty(); }));
    EXPECT_EQ(bench.user.seen().filter("Position.dat").size(), 1);
}

TEST_F(Positions, NothingOverwritesFilesThatCouldNotBeLoaded)
{
    const Image extensions = Image(256).text(0, "Cycling");
    put("PositionEXT.dat", extensions);
    must(platform::makeFolders(path("Position.dat")));
    LoadPosXX();
    EXPECT_EQ(bench.countEvents(0, 102), 1);

    must(platform::moveFile(path("Position.dat"), path("Folder")));
    const Image positions = Image(size).set<quint16>(stat, 2);
    put("Position.dat", positions);
    StorePosXX(-1);

    for (const auto &[name, bytes] :
         {std::pair{"Position.dat", positions}, {"PositionEXT.dat", extensions}}) {
        const QStringList copies = platform::findFiles(bench.sysPath, name + QString(" *.unread"));
        ASSERT_EQ(copies.size(), 1) << name;
        EXPECT_TRUE(content(copies[0]) == bytes) << name;
    }
    EXPECT_EQ(content("Position.dat").size(), 16 * size);
}

// One of them may be from a backup, or of an older version.
TEST_F(Positions, AssignmentsOutliveAnEndBeforeTheirStoreWhateverTheFilesCounted)
{
    constexpr int count = 221, firstVariable = 153, countOfSteps = 2044;
    for (const auto &[extension, steps] : {std::pair(0, 0), {7, 0}, {7, 200}, {255, 3}, {0, 255}}) {
        const Image before = Image(256).set(count, quint8(extension)).set(firstVariable, 4.0f);
        put("Position.dat", Image(size));
        put("PositionEXT.dat", before);
        put("RunningStep.dat", Image(2048).set<quint16>(0, 1).set(countOfSteps, quint8(steps)));
        LoadPosXX();
        EXPECT_EQ(+bench.positionExts[0].VarF[0], 4) << extension << ", " << steps;
        bench.positionExts[0].VarF[0] = 5;
        storeExtensionSoon(0);
        storeAssignments(0);
        put("PositionEXT.dat", before);
        LoadPosXX();
        EXPECT_EQ(+bench.positionExts[0].VarF[0], 5) << extension << ", " << steps;
    }
}

TEST_F(Positions, RebuildsLongTextsFromTheShortOnesAndTheDataFile)
{
    Image file(3 * size);
    file.text(7, "cell.001").text(57, "Form.000").text(69, "the longer text");
    file.text(size + 7, "CELL.002").set(size + 295, std::to_array(u"cell.002 kept"));
    file.text(2 * size + 7, "other.003");
    put("Position.dat", file);
    put("PositionEXT.dat", Image(256).text(25, "short"));
    for (const char *name : {"Active\\Cell.001", "Active\\Cell.002", "Active\\Cell.003"})
        put(name, Image(700).set(70, 417).text(416, " Lot 7 "));

    LoadPosXX();

    EXPECT_EQ(trimmedText(bench.positions[0].DataFileName), "cell.001");
    EXPECT_EQ(trimmedText(bench.positions[0].TestComment), "Lot 7");
    EXPECT_EQ(trimmedText(bench.positions[0].ProcName), "Form");
    EXPECT_EQ(trimmedText(bench.positions[0].ProcComment), "the longer text");
    EXPECT_EQ(trimmedText(bench.positions[1].DataFileName), "cell.002 kept");
    EXPECT_EQ(trimmedText(bench.positions[2].DataFileName), "");
    EXPECT_EQ(stored<quint16>("Position.dat", 295), 'c');
}

// The number of each is soon that of its neighbour.
TEST_F(Positions, DataFilesFollowTheNumbersOfTheirChannels)
{
    LoadPosXX();
    platform::setField(bench.positions[0].DataFileName, u"a.b.001", u'\0');
    platform::setField(bench.positions[1].DataFileName, u"a.b.002", u'\0');
    platform::setField(bench.positions[4].DataFileName, u"New.005", u'\0'); // it has no file yet
    StorePosXX(-1);
    put("Active\\a.b.001", "first");
    put("Active\\a.b.002", "second");
    for (const int offset : {1, 2, 1, 0}) {
        bench.settings.ChannelNumberOffset = offset;
        LoadPosXX();
        for (const int channel : {0, 1, 4}) {
            const QString name = trimmedText(bench.positions[channel].DataFileName);
            EXPECT_EQ(name, (channel == 4 ? "New." : "a.b.") + FormatChannelNumber(channel));
        }
        EXPECT_EQ(content("Active\\a.b." + FormatChannelNumber(0)), "first");
        EXPECT_EQ(content("Active\\a.b." + FormatChannelNumber(1)), "second");
    }
}

} // namespace
