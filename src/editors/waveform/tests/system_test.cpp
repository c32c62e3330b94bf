#include "editors/waveform/core/testersystem.h"

#include "platform/bytes.h"
#include "platform/files/folders.h"
#include "platform/processes/instancelock.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/positionflags.h"
#include "testing/support.h"

namespace waveform {
namespace {

constexpr char systemFolder[] = "C:\\Trevik\\System\\Lab1\\";

class Tester : public testing::Test
{
protected:
    Tester() { test::putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n"); }

    static QString in(const char *name) { return QString(systemFolder) + name; }

    // Two boards of a channel each, of 5 A.
    static void install(const std::array<records::BrdTypeStruct, 2> &boards, float secondMaximum = 5)
    {
        test::putFile(in("System.ini"),
                      "[Hardware_Configuration]\r\nMax_Channels=2\r\nChannel_Controller_Boards=2\r\n"
                      "[System_Settings]\r\nChannelNumberOffset=100\r\n");
        QByteArray channels, places, boardFile;
        for (int channel = 0; channel < 2; ++channel) {
            const records::CdParm side{.Imax = channel == 0 ? 5 : secondMaximum,
                                       .Ratio1 = 50000,
                                       .Ratio2 = 1000,
                                       .Ratio3 = 50,
                                       .Ratio4 = 1};
            channels += platform::bytesOf(records::ChParm{.chg = side, .dis = side, .maxV = 5});
            places += platform::bytesOf(records::ExtParam{.BrdNr = records::i16(channel)});
            boardFile += platform::bytesOf(boards[channel]);
        }
        test::putFile(in("chData.cfg"), channels);
        test::putFile(in("Ext.cfg"), places);
        test::putFile(in("brd.cfg"), boardFile);
    }

    TesterSystem found()
    {
        TesterSystem system = DetectSystem([this](const QString &question) {
            questions << question;
            return false;
        });
        test::must(LoadChanSpecs(system));
        return system;
    }

    QStringList questions;
};

void installNG()
{
    const QString folder = QString(platform::localAppDataFolder) + "\\Trevik\\";
    test::putFile(folder + "ActiveProfile.ini",
                  "[Trevik]\r\nSystemID=New1\r\n[Preferences]\r\ncompression=2\r\n");
    test::putFile(folder + "New1\\ChanSettings.ini", "[Chan_0001]\r\nChg.IMax=10\r\nSpec.VhighUser=4,5\r\n");
}

} // namespace

TEST_F(Tester, WithEqualChannelsHasOneSpecificationForEach)
{
    install({});
    const TesterSystem system = found();
    EXPECT_EQ(system.mode, SystemMode::Legacy);
    EXPECT_EQ(system.QWFFolder, "C:\\Trevik\\Waveforms");
    EXPECT_EQ(system.SystemChanSpecs.size(), 1);
    EXPECT_EQ(test::must(system.specOf(102)).ChgI, (FullScales{0.0001F, 0.005F, 0.1F, 5}));
    EXPECT_EQ(system.specOf(103).error(), "System contains only 102 channels.");
    EXPECT_EQ(system.specOf(100).error(),
              "This system is using Channel Number Offset and cannot address channels below 101.");
}

TEST_F(Tester, LacksTheRangesOfItsBoards)
{
    install({{{.SpecialRange = 1}, {.SpecialRange = 2}}}, 2);
    const TesterSystem system = found();
    const TChanSpec dual = test::must(system.specOf(101)), triple = test::must(system.specOf(102));
    EXPECT_TRUE(dual.lacks(2) && dual.lacks(3) && !dual.lacks(1));
    EXPECT_TRUE(triple.lacks(2) && !triple.lacks(3));
    EXPECT_EQ(triple.DisI[1], 0.002F);
}

TEST_F(Tester, MayBeTheNewerOne)
{
    installNG();
    const TesterSystem newer = found();
    EXPECT_TRUE(newer.isVeruZuv());
    EXPECT_EQ(newer.QWFFolder, "C:\\Trevik Data\\New1\\Waveforms");
    EXPECT_EQ(test::must(newer.specOf(2)).ChgI[3], 10);
    EXPECT_EQ(test::must(newer.specOf(2)).Vmax, 4.5F);
    EXPECT_EQ(test::must(newer.specOf(1)).Vmin, -5);
    EXPECT_EQ(test::must(readPreferences(newer)).compression, 2);
    EXPECT_TRUE(questions.isEmpty());

    install({});
    EXPECT_EQ(found().mode, SystemMode::Legacy);
    EXPECT_EQ(questions.size(), 1) << "both are there";
    const auto running = test::must(platform::InstanceLock::tryAcquire("TvkTest_MUTEX"));
    EXPECT_TRUE(found().isVeruZuv());
    EXPECT_EQ(questions.size(), 1);
}

TEST_F(Tester, MayBeMissing)
{
    const TesterSystem none = found();
    EXPECT_EQ(questions,
              QStringList("No system configurations are found. Do you want to use the NG configuration?"));
    EXPECT_EQ(test::must(none.specOf(1)), defaultSpec);
}

TEST_F(Tester, TellsWhichChannelNeedsAWaveform)
{
    install({});
    const TesterSystem system = found();
    std::array<records::PositionData, 2> positions{};
    platform::setField(positions[0].ProcName, u"Drive 4.2V");
    platform::setField(positions[1].ProcName, u"Drive 4.2V");
    positions[1].Flags = records::waveformRunsFlag;
    test::putFile(in("Position.dat"), platform::bytesOf(positions));
    EXPECT_EQ(test::must(channelThatNeeds(system, "c:\\trevik\\waveforms\\DRIVE 4.2v.qwf")), 102);
    EXPECT_EQ(test::must(channelThatNeeds(system, "C:\\Trevik\\Waveforms\\Other.QWF")), std::nullopt);
    EXPECT_EQ(test::must(channelThatNeeds(system, "C:\\Elsewhere\\Drive 4.2V.QWF")), std::nullopt);

    test::putFile(in("Active\\TestPro\\Drive 4.2V.QWF002"), "its own");
    EXPECT_EQ(test::must(channelThatNeeds(system, "C:\\Trevik\\Waveforms\\Drive 4.2V.QWF")), std::nullopt);
}

} // namespace waveform
