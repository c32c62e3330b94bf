#include "engine/devices/smb4/setup/addressfile.h"
#include "engine/devices/smb4/setup/assignment.h"
#include "engine/devices/smb4/setup/setupfile.h"
#include "engine/devices/smbsetup/assignment.h"
#include "engine/devices/smbsetup/smbfile.h"
#include "testing/support.h"

using namespace engine::devices::smb4;
using test::must;

namespace {

constexpr ListOfFile positionList = &PositionSetup::SMB4Setup;

SetupTables oneBoard()
{
    return {.boards = decltype(SetupTables::boards)(1)};
}

QByteArray fileWith(const QByteArray &position)
{
    return R"({"BoardSettings":[{"Board":0,"PosSettings":[{"Position":12},{"Position":"2",)" + position
           + "}]}]}";
}

PositionDraft threeFields()
{
    const FieldRows rows = {{"0x16", "0x09", "2", "Word", "0xFFFE", "Spannung \"ä\" {,}\\", "Float2UD1000"},
                            {"0x16", "0x0A", "2", "Word", "0xFFFE", "Current", "Signed"},
                            {"0x0B", "0x20", "10", "String-I2C", "0x0000", "Name", "StringASCII"}};
    return {.busVoltage = "5.00", .fields = rows, .headerFields = rows};
}

TEST(Smb4Addresses, AreCompletedWithTheirDefaults)
{
    auto file = platform::IniFile::fromBytes("[Board_001]\nIP=raw ethernet\nPort=1\n");
    const auto boards = readBoardAddresses(file, 2);
    EXPECT_EQ(boards[0].ControllerSockAddr, (platform::Endpoint{0xC0A87E01, 57520}));
    EXPECT_FALSE(boards[1].ControllerSockAddr);
    EXPECT_EQ(file.readString(u"Board_000", u"IP"), "192.168.126.1");
    EXPECT_EQ(file.readString(u"Board_001", u"IP"), "RAW ETHERNET");
    EXPECT_EQ(file.keys(u"Board_001"), QStringList({"IP", "RawBoardAddress"}));
}

TEST(Smb4Draft, BecomesTheListsAndComesBackFromTheirFiles)
{
    SetupTables tables = oneBoard(), read = oneBoard();
    PositionSetup &setup = tables.boards[0][11];
    must(applyDraft(threeFields(), setup));
    EXPECT_EQ(+setup.SMB4Setup.Settings.Bus_Logic_voltage, 3792);
    EXPECT_EQ(+setup.SMB4Setup.Settings.ScanList[2].data_offset, 10);
    EXPECT_EQ(+setup.SMB4Setup.SWSettings.storage_size, 24);
    EXPECT_EQ(+setup.SMB4HeaderSetup.SWSettings.storage_size, 23);

    const QByteArray text = setupFileOf(tables, positionList);
    EXPECT_TRUE(text.startsWith(
        "{\r\n  \"revision\":\"0\",\r\n  \"Verify_Unload\":true,\r\n  \"Autosave_Unload\":false,"
        "\r\n  \"BoardSettings\":\r\n  [\r\n        {\r\n      \"Board\":0,"));
    EXPECT_TRUE(text.contains("\"storage_space\":10,"));
    for (const ListOfFile list : {positionList, &PositionSetup::SMB4HeaderSetup})
        must(readSetupFile(setupFileOf(tables, list), list, read));
    PositionDraft imported;
    readSmbFile(platform::IniFile::fromBytes(
                    must(smbFileOf(draftOf(read.boards[0][11]), records::smbMaxFields)).toBytes()),
                imported);
    EXPECT_EQ(imported.fields, threeFields().fields);
    EXPECT_EQ(imported.headerFields, threeFields().headerFields);
    EXPECT_EQ(imported.busVoltage, "5.00");
}

TEST(Smb4Draft, ThatDoesNotFitChangesNothing)
{
    PositionSetup setup;
    PositionDraft draft = threeFields();
    for (const char *bytes :
         {"1011", "many", "-2"}) { // with the hidden byte of the string, 1011 is one too many
        draft.fields[2][FieldColumn::Bytes] = bytes;
        EXPECT_FALSE(applyDraft(draft, setup)) << bytes;
    }
    EXPECT_EQ(setup.SMB4Setup.Settings.num_fields, 0);
    draft.fields[2][FieldColumn::Bytes] = "1010";
    EXPECT_TRUE(applyDraft(draft, setup));
}

TEST(Smb4SetupFile, IsReadLenientlyOrNotAtAll)
{
    SetupTables tables = oneBoard();
    const PositionSetup *setup = nullptr;
    const auto read = [&](const QByteArray &content) {
        const bool wasRead = readSetupFile(content, positionList, tables).has_value();
        setup = &tables.boards[0][2];
        return wasRead;
    };
    QByteArray inverted =
        fileWith(R"("num_fields":70,"ScanList":[{"Index":64},{"Index":63,"reg_addrs":"9"}])");
    for (char &byte : inverted)
        byte = char(~byte);
    EXPECT_TRUE(read(inverted));
    EXPECT_EQ(setup->SMB4Setup.Settings.num_fields, 64);
    EXPECT_EQ(+setup->SMB4Setup.Settings.ScanList[63].reg_addrs, 9);

    for (const QByteArray &damaged :
         {QByteArray(), QByteArray("[]"), fileWith(R"("num_fields":1)").chopped(3),
          fileWith(R"("num_fields":1,"ScanList":[1])"),
          fileWith(R"("num_fields":1,"QSCI_Configured":"maybe")")}) {
        EXPECT_FALSE(read(damaged)) << damaged.data();
        EXPECT_EQ(setup->SMB4Setup.Settings.num_fields, 64);
    }
    for (const QByteArray loaded : {"", R"(,"QSCI_Loaded":"TRUE")", R"(,"QSCI_Loaded":0)"}) {
        EXPECT_TRUE(read(fileWith(R"("QSCI_Configured":true)" + loaded)));
        EXPECT_EQ(setup->plugin.QSCI_NeedToLoad, !loaded.endsWith('0'));
        EXPECT_FALSE(setup->plugin.QSCI_Loaded);
    }
}

} // namespace
