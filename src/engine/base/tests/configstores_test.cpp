/*
 * Tests the loading and storing of the configuration files against their exact bytes. A test
 * usually puts a file made by hand, loads it, stores it and compares the content, so the numbers
 * in the code are offsets and sizes on the disk. The fixture settles which boards and panels
 * exist, and much of what is expected follows from that.
 */
#include "engine/base/stores/configstores.h"

#include "engine/base/state/arrays.h"
#include "engine/base/tests/storefixture.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/smartbattery/scans.h"

#include <QDir>

using namespace engine::base;
using test::Image;
using test::must;
using testing::ElementsAre;

namespace {

// One board of digital outputs and two of inputs give 32 and 64 lines. Auxiliary inputs lie
// sixteen to a panel: 1 to 16 are of kind 1, 17 to 32 lie on a panel without a kind, and 33 to 48
// are of kind 9. The settings are made before the bench is initialized.
struct ConfigStores : test::StoreFixture {
    ConfigStores()
    {
        bench.settings.SW_DIG_OUT_Boards = 1;
        bench.settings.SW_DIG_IN_Boards = 2;
        bench.settings.SMB2_Boards = 2;
        bench.auxBoards[0].Panel[0].Kind = 1;
        bench.auxBoards[0].Panel[2].Kind = 9;
        bench.initialize();
    }

    // Gives the numbers as they lie in memory, two bytes each. The array copies them, so it
    // outlives the list.
    static QByteArray words(std::initializer_list<quint16> list)
    {
        return {reinterpret_cast<const char *>(list.begin()), qsizetype(2 * list.size())};
    }
};

TEST_F(ConfigStores, PutEachRecordAtItsPlaceAndKeepItsSpareBytes)
{
    // Two records of 64 bytes. Only record 1 is stored, so record 0 must keep its filling, and so
    // must the last 19 bytes of record 1, which belong to no member.
    put("brd.cfg", Image(128, 's'));
    bench.boards[1].minorTic = 77;
    bench.extParams[15].BrdPos = 6;
    bench.chParms[2].maxV = 20;
    must(StoreBrdCfg(1));
    must(StoreExtCfg(allRecords));
    must(StoreChDataCfg(2));

    EXPECT_EQ(content("brd.cfg").left(64), QByteArray(64, 's'));
    EXPECT_EQ(stored<quint16>("brd.cfg", 64 + 3), 77);
    EXPECT_EQ(content("brd.cfg").right(19), QByteArray(19, 's'));
    EXPECT_EQ(stored<qint16>("Ext.cfg", 15 * 138 + 136), 6);
    EXPECT_EQ(stored<float>("chData.cfg", 2 * 330 + 326), 20);
}

// The disk fails for a moment at the program's start.
TEST_F(ConfigStores, WhatCouldNotBeReadIsNotOverwritten)
{
    const struct {
        const char *name;
        Result<void> (*load)(), (*store)();
    } cases[] = {{"VoltDivSpec.dat", LoadVoltDivSpec, StoreVoltDivSpec},
                 {"AuxAssignment.dat", LoadAuxAssignment, StoreAuxAssignment},
                 {"SWDigXref.cfg", LoadSWDigXref, StoreSWDigXref},
                 {"MaintDIO.cfg", LoadMaintDIO, StoreMaintDIO},
                 {"SMBSetup.cfg", LoadSMBSetup, [] { return StoreSMBSetup(false); }},
                 {"brd.cfg", checkBoardsWereRead, [] { return StoreBrdCfg(0); }},
                 {"Ext.cfg", checkPlacesWereRead, [] { return StoreExtCfg(0); }}};
    // Kept for the second half of the test, which needs the boards and places filled again.
    const auto boards = bench.boards;
    const auto places = bench.extParams;
    std::ranges::fill(bench.boards, records::TVBBrdTypeStruct{}); // as the front end leaves them
    std::ranges::fill(bench.extParams, records::TVBExtParam{});
    for (const auto &c : cases) {
        // A folder under the file's name makes the reading fail, which is not the same as a
        // missing file. Once the folder has gone, a good file takes its place; storing must still
        // be refused, as memory does not hold what that file contains.
        must(platform::removeFile(path(c.name)));
        must(platform::makeFolders(path(c.name)));
        EXPECT_FALSE(c.load()) << c.name;
        ASSERT_TRUE(QDir().rmdir(platform::nativePath(path(c.name))));
        const Image content(4 * 1000, 'x');
        put(c.name, content);
        EXPECT_FALSE(c.store()) << c.name;
        EXPECT_EQ(this->content(c.name), content) << c.name;
    }
    // With the boards and places back, loading succeeds and storing is allowed again.
    std::ranges::copy(boards, bench.boards.begin());
    std::ranges::copy(places, bench.extParams.begin());
    for (const auto &c : cases) {
        must(c.load());
        must(c.store());
    }
}

TEST_F(ConfigStores, AuxDescriptionsLeaveTheCalibrationAlone)
{
    // The descriptor begins at byte 1435 and takes 30 bytes. Of the 32 letters two are cut off,
    // and the text right behind them must survive.
    const int description = 8 + 1311 + 2 + 77 + 37;
    put("aiData.cfg", Image(11807).text(description + 30, "HiLo"));
    platform::setField(bench.auxBoards[0].Panel[1].Input[1].Descriptor, QString(32, u'd'));
    must(StoreAIDataCfg(0));
    EXPECT_EQ(content("aiData.cfg").mid(description, 34), QByteArray(30, 'd') + "HiLo");
}

TEST_F(ConfigStores, PlainArraysComeBackAsTheyWereStored)
{
    const struct {
        const char *name;
        int size;
        Result<void> (*load)(), (*store)();
    } cases[] = {{"VoltDivSpec.dat", 16 * 40, LoadVoltDivSpec, StoreVoltDivSpec},
                 {"BinFooters.dat", (16 + 1 + 2) * 55, LoadBinFooters, StoreBinFooters},
                 {"MaintDIO.cfg", 64, LoadMaintDIO, StoreMaintDIO},
                 {"GlobalFlags.dat", 4, LoadGlobalFlags, StoreGlobalFlags}};
    for (const auto &c : cases) {
        // The 100 bytes too many must not come back. The file is removed before storing, so what
        // is found afterwards came from memory.
        put(c.name, Image(c.size + 100, 'x'));
        must(c.load());
        must(platform::removeFile(path(c.name)));
        must(c.store());
        EXPECT_EQ(content(c.name), QByteArray(c.size, 'x')) << c.name;

        // Two bytes are too few for any of these arrays. The array then counts as empty, and not
        // even these two bytes are kept.
        put(c.name, "xx");
        must(c.load());
        must(c.store());
        EXPECT_EQ(content(c.name), QByteArray(c.size, 0)) << c.name;
    }
}

TEST_F(ConfigStores, ChambersForgetTheirPassingState)
{
    constexpr int setTime = 32;
    const double today = platform::now(), tomorrow = today + 1;
    Image before(64, 'x'), expected(256 * 64);
    put("EVStatus.dat", before.set(setTime, today - 1));
    must(LoadEVStatus());
    StoreEVStatus();
    // Of the first chamber, the byte at 0, the number at 4 and the time at 24 are cleared, while
    // the set time of yesterday stays. The file grows from one record to all 256, the rest being
    // zero.
    expected.text(0, before).set<quint8>(0, 0).set(4, 0).set(24, 0.0);
    EXPECT_TRUE(content("EVStatus.dat") == expected);

    // A set time in the future would leave the chamber waiting for the clock, so it becomes the
    // present time.
    put("EVStatus.dat", before.set(setTime, tomorrow));
    must(LoadEVStatus());
    EXPECT_NEAR(shared().chambers[0].ChamberSetTime, today, 0.5) << "by a clock that was set back since";
}

TEST_F(ConfigStores, DigitalLinesOnAbsentBoardsAreDropped)
{
    put("SWDigXref.cfg", Image(32).text(0, words({31, 32})).text(16, words({63, 64})));
    must(LoadSWDigXref());
    must(StoreSWDigXref());
    EXPECT_EQ(content("SWDigXref.cfg").mid(0, 4), words({31, 65535}));
    EXPECT_EQ(content("SWDigXref.cfg").mid(16, 4), words({63, 65535}));
    EXPECT_EQ(content("SWDigXref.cfg").mid(32), QByteArray(15 * 32, '\xFF'));
}

TEST_F(ConfigStores, AuxAssignmentSortsByKindAndKeepsInputsThatItCannotCount)
{
    // Input 17 lies on an empty panel, 129 on an absent board.
    const QByteArray others = words({2, 1}).repeated(50);
    // Each pair is a channel and an input. The pair for channel 200, which does not exist, and the
    // odd byte at the end are dropped.
    put("AuxAssignment.dat", words({1, 17, 1, 129, 1, 33, 1, 16}) + others + words({200, 1}) + "x");
    must(LoadAuxAssignment());

    EXPECT_THAT(arrays().auxAssignments[1].AbsAuxPos, ElementsAre(16, 33, 17, 129));
    // Input 16 counts for kind 1 and input 33 for kind 9, at the places 0 and 8. The inputs 17 and
    // 129 have no kind, so they stand last and appear in no count, but they are not lost.
    EXPECT_THAT(arrays().auxAssignments[1].NrInput, ElementsAre(1, 0, 0, 0, 0, 0, 0, 0, 1));
    EXPECT_EQ(arrays().extendedAuxReadings[2].size(), 2u);
    must(StoreAuxAssignment());
    EXPECT_EQ(content("AuxAssignment.dat"), words({1, 16, 1, 33, 1, 17, 1, 129}) + others);
}

TEST_F(ConfigStores, TheOlderAssignmentFileIsConverted)
{
    must(platform::removeFile(path("AuxAssignment.dat")));
    // An old record takes 116 bytes: the counts of each kind come first, and the inputs follow
    // from byte 20 on.
    Image old(2 * 116);
    // The counts add up to 2, so the 7 behind the inputs 5 and 33 is a leftover and is not taken
    // over.
    old.text(0, words({1, 1})).text(20, words({5, 33, 7}));
    // The counts claim far more inputs than the record has room for, which is (116 - 20) / 2 = 48.
    // Just these are taken.
    old.text(116, words({65535, 2})).text(116 + 20, words({2}).repeated(48));
    put("chPos.dat", old);
    must(LoadAuxAssignment());

    EXPECT_EQ(content("AuxAssignment.dat"), words({0, 5, 0, 33}) + words({1, 2}).repeated(48));
    EXPECT_EQ(arrays().auxAssignments[1].NrInput[0], 48);
}

// Where a field lies in a stored list: a position has 8 bytes of its own and 64 fields of 135
// bytes, 8648 in all.
constexpr int field(int position, int number)
{
    return position * 8648 + 8 + number * 135;
}

TEST_F(ConfigStores, SmartBatteryListsGetDefaultsAndOffsets)
{
    Image file(103776);
    // Position 1 has three fields and the address 40. Its ping period of 120 is below the limit,
    // and its delay and divisor are left at zero.
    file.set<quint8>(8648 + 2, 3).set<quint8>(8648 + 3, 40).set<quint16>(field(1, 0) + 36, 120);
    file.set<quint8>(field(1, 0) + 1, 2).set<quint8>(field(1, 1) + 1, 2).set<quint8>(field(1, 2) + 1, 8);
    // The third field gets a raw offset of 4 and a marker that shows up in the raw data.
    file.set<quint16>(field(1, 2) + 43, 4).set<quint16>(field(1, 2) + 45, 0x1234);
    put("SMBSetup.cfg", file);
    must(LoadSMBSetup());
    must(StoreSMBSetup(false));

    const auto word = [](int offset) { return stored<quint16>("SMBSetup.cfg", offset); };
    const int third = field(1, 2);
    // The fields before it have 2 bytes each. Its reply thus lies at 2 * (2 + 2) = 8, its raw data
    // at 4, and its address on the board is 512 + 270 + 8 = 790.
    EXPECT_THAT((std::array{word(third + 3), word(third + 5), word(third + 43)}), ElementsAre(790, 8, 4));
    EXPECT_EQ(word(third + 7), 40);
    // Position 1 begins at byte 512 of the raw data, and the marker lies 4 bytes into it.
    EXPECT_EQ(platform::valueAt<quint16>(platform::bytesOf(arrays().smbRawData[0]), 512 + 4), 0x1234);
    const int first = field(1, 0);
    EXPECT_THAT((std::array{word(first + 8), word(first + 11), word(first + 36)}), ElementsAre(50, 260, 500));
    // The file ended after the first board, so the second has the defaults: bus 1, no fields,
    // address 22.
    EXPECT_EQ(content("SMBSetup.cfg").mid(103776, 4), QByteArray("\0\1\0\26", 4));
    EXPECT_EQ(word(103776 + field(0, 63) + 45), 0xFFFF);

    const QByteArray header = content("SMBHeaderSetup.cfg");
    EXPECT_EQ(header.size(), 2 * 103776);
    EXPECT_EQ(header.mid(field(0, 11), 3), "\x23\x19\x03");
    EXPECT_EQ(header.mid(field(0, 11) + 47, 8), "MfrData ");
    // Unlike in the scan list, the texts of unused fields are zero here and not blank.
    EXPECT_EQ(header.mid(field(0, 12) + 43, 92), QByteArray(92, 0));
}

TEST_F(ConfigStores, DamagedSmartBatteryListsStayInsideTheirPosition)
{
    Image file(103776);
    // The count of 200 is cut to 64. The offsets lie on the last byte of the block, just behind
    // it, before it and far beyond it.
    file.set<quint8>(2, 200);
    for (const auto &[number, offset] : {std::pair{0, 511}, {1, 512}, {2, -2}, {3, 32767}})
        file.set<qint16>(field(0, number) + 43, qint16(offset)).set<qint16>(field(0, number) + 45, -1);
    put("SMBSetup.cfg", file);
    must(LoadSMBSetup());

    EXPECT_EQ(arrays().smbSetup[0].Pos[0].num_of_fields, 64);
    // Only the low byte at 511 may be written. Byte 512 already belongs to the next position and
    // has to stay zero.
    EXPECT_TRUE(platform::bytesOf(arrays().smbRawData[0]) == Image(6144).set(511, '\xFF'));
}

} // namespace
