#include "engine/base/neighbours/batteries.h"
#include "engine/base/neighbours/devices.h"
#include "engine/exec/expressions/compiledtexts.h"
#include "engine/exec/expressions/evaluation.h"
#include "engine/exec/tests/steps/fixture.h"
#include "platform/files/files.h"
#include "platform/time/clock.h"
#include "records/positionext.h"

using namespace test;
using namespace engine;
using namespace engine::exec;

namespace {

struct Evaluation : Steps {
    Result<double> valueOf(const char *text)
    {
        ChannelItems items(0, status[0]);
        return must(compileExpression(text)).evaluate(items);
    }

    void expectValues(std::initializer_list<std::pair<const char *, double>> cases)
    {
        for (const auto &[text, value] : cases)
            EXPECT_DOUBLE_EQ(valueOf(text).value_or(NAN), value) << text;
    }

    bool assign(const char *text)
    {
        ChannelItems items(0, status[0]);
        return SetVar(must(compileAssignment(text)), items).has_value();
    }
};

TEST_F(Evaluation, GivesEachNameTheValueOfItsChannel)
{
    status[0] = {
        .RF1 = 1, .cycle = 12, .Step = 2, .test_time = 1234, .step_time = 50, .amp_ticks = 65535LL * 36000};
    setVolts(4);
    setAmperes(1);
    setAuxInputs({7, 9, 30, 20});
    positions[0].Mass = 45;
    positions[1].CrateVal = 2.5;
    positionExts[0].VarF[0] = 1;
    positionExts[0].VarF[14] = 15;
    positionExts[1].VarF[0] = 2;
    positions[0].EVchamber = 3;
    chambers[3] = {.ActTemp = 25.5, .ActHum = 40, .DigIn = 0x8001};
    base::arrays().globalFlags = 0x80000200;
    base::arrays().channelInfo[0].ACimp = 0.02f;
    positions[0].CANpos = 2;
    neighbours::devices().FindCANDataReq = [](int position, const QString &name) {
        return position == 1 && name == "SOC" ? 4 : -1;
    };
    neighbours::devices().GetCANDataReqValue = [](int, int request) {
        return std::optional(request * 10.0f);
    };

    expectValues({{"V*I", 4},
                  {"C", 0.5},
                  {"TTIME-STIME", 11.84},
                  {"STEP*100+CYCLE", 312},
                  {"ACIMP", 0.02},
                  {"MASS+CRATE[2]+CRATE", 47.5},
                  {"VAR15+VAR1[2]+VAR1[0]+VAR1[999]", 19},
                  {"FLAG1+2*FLAG10+4*FLAG32", 6},
                  {"AUXV2*100+AUXP1", 930},
                  {"MAXAUXV1:9-MINAUXP1:2", -11},
                  {"MAXAUXP5:7", 0},
                  {"MAXAUXV2:1", -3.4E38},
                  {"EV_TEMP+EV_HUM", 65.5},
                  {"EV_DIG_IN_1XXXXXXXXXXXXX01", 1},
                  {"EV_DIG_IN_XXXXXXXXXXXXXXX0", 0},
                  {"CAN_SOC+CAN_SOC2", 40},
                  {"SMB0X0D+SMBF0X0D+SMB_CLIENT_STAT", 0},
                  {"SMB_OK_0X0D+SMB_READ_AGE", 5 + 65540}});
    EXPECT_FALSE(valueOf("AUXV3"));
}

TEST_F(Evaluation, ReadsTheBatteryOfAnOlderBoard)
{
    base::EngineArrays &arrays = base::arrays();
    settings.SMB3_Boards = 1;
    base::sizeEngineArrays();
    positions[0].SMBbrd = 1;
    positions[0].SMBpos = 2;
    records::TSMBPosSettings &setup = arrays.smbSetup[0].Pos[2];
    setup.num_of_fields = 3;
    setup.Pos[0] = {.Register = 9, .ByteCount = 2, .Device = 0x16, .RawOffset = 0, .InvalidMarker = -1};
    setup.Pos[1] = {.Register = 10, .ByteCount = 2, .Device = 0x16, .RawOffset = 2, .InvalidMarker = -1};
    setup.Pos[2] = {.Register = 13, .ByteCount = 1, .Device = 0x0B, .RawOffset = 4, .InvalidMarker = -1};
    arrays.smbRawData[0].Pos[2] = {0x10, 0x27, 0xFF, 0xFF, 77, 1};
    records::TSMBPosStatus &scan = arrays.smbStatus[0].Pos[2];
    scan.State = 3;
    scan.TimeOfLastData = platform::tick32() - 100'000;
    std::ranges::fill(scan.FieldStat, 1);

    expectValues({{"SMB0X09", 10000},
                  {"SMB0X0A", 0},
                  {"SMB0X0B0X0D+SMB0X0D", 77},
                  {"SMB_OK_0X0D*10+SMB_OK_0X0E", 15},
                  {"SMB_CLIENT_STAT", 3},
                  {"SMB_READ_AGE>=100&SMB_READ_AGE<200", 1}});
    scan.FieldStat[0] = 3;
    expectValues({{"SMB0X09", 0}, {"SMB_OK_0X09", 3}});
}

TEST_F(Evaluation, TellsTheDevicesOfAnSmb4ScanListApart)
{
    settings.SMB4_Boards = 1;
    positions[0].SMBbrd = 1;
    neighbours::devices().GetPosStatus = [](int, int) {
        return neighbours::SMB4Scan{.settings = {.num_fields = 2, .ScanList = {{0x16, 13}, {0x0B, 13}}}};
    };
    neighbours::batteries().GetClientDataStat = [](int, int) {
        return neighbours::Batteries::FieldStatus{1, 2};
    };
    expectValues({{"SMB_OK_0X0D", 1}, {"SMB_OK_0X0B0X0D", 2}, {"SMB_OK_0X0C0X0D", 5}});
}

TEST_F(Evaluation, AssignsVariablesByTheirSection)
{
    const std::pair<const char *, float> steps[] = {
        {"atStart: VAR3=7", 7}, {"atMAX: VAR3=5", 7},      {"atMAX: VAR3=VAR3+1", 8}, {"atMIN: VAR3=9", 8},
        {"atMIN: VAR3=2", 2},   {"atCONT: VAR3=0x10", 16}, {"atEnd: VAR3[2]=1", 16}};
    for (const auto &[text, value] : steps) {
        EXPECT_TRUE(assign(text)) << text;
        EXPECT_EQ(variable(3), value) << text;
    }
    EXPECT_FALSE(assign("atEnd: VAR3=1/0") || assign("atEnd: VAR3=1E39"));
    EXPECT_EQ(variable(3), 16);

    positions[0].Flags = 0;
    EXPECT_TRUE(assign("atStart: XYZ=3"));
    EXPECT_EQ(positions[0].Flags, 0);
    EXPECT_TRUE(assign("atStart: MASS=3"));
    EXPECT_EQ(std::pair(+positions[0].Flags, +positions[0].Mass), std::pair(0x10, 0.0f));
}

TEST_F(Evaluation, SumsUpSmallSharesInAVariable)
{
    EXPECT_TRUE(assign("atStart: VAR1=1000") && assign("atStart: VAR2=3.6"));
    for (int i = 0; i < 1000; ++i)
        EXPECT_TRUE(assign("atCONT: VAR1=VAR1+0.0002"));
    for (int i = 0; i < 12; ++i)
        EXPECT_TRUE(assign("atCONT: VAR2=VAR2+0.05"));
    expectValues({{"VAR1", 1000.2}, {"VAR2>=4.2", 1}});
    positionExts[0].VarF[1] = 4.3f; // by a remote client
    expectValues({{"VAR2=4.3", 1}});
}

TEST_F(Evaluation, SavesTheFlagsWhenTheyChange)
{
    const QString file = sysPath + "\\GlobalFlags.dat";
    ASSERT_TRUE(assign("atEnd: FLAG4=0.0"));
    EXPECT_EQ(contentOf(file), QByteArray("\x08\0\0\0", 4));
    EXPECT_EQ(positions[7].Flags, 0x10);

    must(platform::removeFile(file));
    ASSERT_TRUE(assign("atEnd: FLAG4=1"));
    EXPECT_FALSE(platform::fileExists(file));
    ASSERT_TRUE(assign("atEnd: FLAG4=0"));
    EXPECT_EQ(contentOf(file), QByteArray(4, 0));
}

} // namespace
