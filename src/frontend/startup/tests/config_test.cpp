#include "frontend/startup/config/channelfiles.h"
#include "frontend/startup/config/systemini.h"
#include "frontend/startup/config/systemsetup.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/messages.h"
#include "platform/time/sequence.h"
#include "records/channel.h"
#include "records/position.h"
#include "records/rights.h"
#include "testing/frontend/laboratory.h"
#include "testing/windows/windows.h"

#include <QDir>
#include <QLocale>
#include <QScopeGuard>

namespace {

using namespace frontend;
using platform::valueAt;
using test::contentOf, test::must, test::putFile;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

const QString inSystem = "C:\\Cells\\System\\Lab2\\";

// An installation of nothing but its two text files.
struct Configuration : testing::Test {
    Configuration() { putFile("C:\\DuvEzav.cfg", "\"C:\\Cells\"\r\n\" Lab2 \"\r\n"); }

    static Result<void> load(const QByteArray &systemIni)
    {
        putFile(inSystem + "System.ini", systemIni);
        return InitSystemSetup();
    }

    static QString stored(QStringView key)
    {
        const auto ini = must(loadSystemIni());
        for (const QString &section : ini.sections()) {
            if (ini.hasKey(section, key))
                return ini.readString(section, key);
        }
        return "absent";
    }

    static int word(int number)
    {
        return valueAt<qint16>(platform::bytesOf<records::TSystemRecord>(settings()), 2 * number);
    }

    test::Operator user;
};

TEST_F(Configuration, AFreshSystemGetsItsFoldersFilesAndDefaults)
{
    putFile(inSystem + "ProfileData1.txt", "new");
    putFile(inSystem + "LogFiles\\ProfileData1.txt", "old");
    must(load("[Hardware_Configuration]\nMax_Channels=20\nChannel_Controller_Boards=3\n"));

    EXPECT_EQ(paths().SystemID, "Lab2");
    EXPECT_THAT(platform::findFolders("C:\\Cells", "*"),
                testing::UnorderedElementsAre("CAN", "EMLP", "Procedur", "RAMdir", "System", "Waveforms"));
    EXPECT_TRUE(platform::folderExists(inSystem + "Archive\\testpro"));
    EXPECT_EQ(contentOf(inSystem + "LogFiles\\ProfileData1.txt"), "new");
    EXPECT_TRUE(platform::isMissing(inSystem + "ProfileData1.txt"));
    EXPECT_EQ(must(platform::IniFile::load(inSystem + "RUdode5.ini")).sections().size(), 16);

    EXPECT_EQ(valueAt<qint16>(contentOf(inSystem + "Ext.cfg"), 13 * 138 + 136), 5);
    EXPECT_EQ(state().BoardPositionTable[19], 19);
    EXPECT_EQ(state().BoardPositionTable[20], 10000);
    const QByteArray boards = contentOf(inSystem + "brd.cfg");
    EXPECT_EQ(std::tuple(boards.size(), boards[25], boards[64 + 25], boards[64 + 40]),
              std::tuple(192, 1, 0, 25));
    EXPECT_EQ(+state().boards[2].FirstChanOnBrd, 16);
    for (const int side : {2, 162})
        EXPECT_EQ(valueAt<double>(contentOf(inSystem + "chData.cfg"), 19 * 330 + side + 104), 1);
    EXPECT_THAT(user.seen(), IsEmpty());
}

TEST_F(Configuration, EachKeyIsCorrectedForTheEngineAndInTheFile)
{
    struct Case {
        const char *ini;
        int word, value;
        QStringView key;
        const char *written;
    };
    for (const Case &c : {
             Case{"", 21, 200, u"AUXPingDelay", "200"},
             Case{"", 13, -1, u"RTG_DAC_hold_ticks", "absent"},
             Case{"[System_Settings]\nAUXPingDelay=50", 21, 100, u"AUXPingDelay", "100"},
             Case{"[System_Settings]\nAUXPingDelay=10050", 21, 50, u"AUXPingDelay", "10050"},
             Case{"[System_Settings]\nAUXPingDelay=10100", 21, 10100, u"AUXPingDelay", "10100"},
             Case{"[System_Settings]\nMaxPingRate=15 a second", 20, 15, u"MaxPingRate", "15"},
             Case{"[System_Settings]\nLogNormalEvents=2", 12, 0, u"LogNormalEvents", "0"},
             Case{"[System_Settings]\nSpecial_GUI=delvane", 37, 2, u"Special_GUI", "SET-EXT-PS"},
             Case{"[System_Settings]\nSpecial_GUI=other", 37, 0, u"Special_GUI", "Trevik"},
             Case{"[System_Settings]\nSpecial_GUI=set-two-ext-ps", 53, -1, u"TDK_Addr", "6"},
             Case{"[System_Settings]\nSystemType=1", 39, 60, u"Power_Fail_Restart_Time", "0"},
             Case{"[System_Settings]\nSystemType=6", 71, 0, u"AllowLowCurrentCtrlDelay", "1"},
             Case{"[Hardware_Configuration]\nSMB4_Boards=2\nSmart_Battery_Boards=3", 5, 0,
                  u"Smart_Battery_Boards", "0"},
             Case{"[Hardware_Configuration]\nAuxiliary_Input_Boards=3\nMax_Auxiliary_Inputs=10", 4, 3,
                  u"Max_Auxiliary_Inputs", "384"},
             Case{"[Misc_Options]\nInitialization_Screen=12", 26, 0, u"Initialization_Screen", "12"},
             Case{"[Misc_Options]\nFormation_Resume_After_Download=1", 24, -1,
                  u"Formation_Resume_After_Download", "absent"},
         }) {
        must(load(c.ini));
        EXPECT_EQ(word(c.word), c.value) << c.ini;
        EXPECT_EQ(stored(c.key), c.written) << c.ini;
    }

    user.willAnswer(platform::Button::No);
    must(load("[TvkNotify]\nUSE_TvkNotify=1"));
    EXPECT_EQ(std::pair(word(46), stored(u"USE_TvkNotify")), std::pair(0, QString("1")));

    const auto before = platform::setMessageHook([](const platform::Message &message, const auto &answered) {
        answered({platform::escapeButton(message), {}}); // as somebody closes the box
    });
    must(InitSystemSetup());
    EXPECT_NE(word(46), 0);
    platform::setMessageHook([](const platform::Message &, const auto &) {});
    platform::setPace(1000);
    must(InitSystemSetup()); // with nobody there to answer
    platform::setPace(1);
    platform::setMessageHook(before);
    EXPECT_NE(word(46), 0);
}

TEST_F(Configuration, TakesTheSwitchesOfDebugIni)
{
    putFile(inSystem + "Debug.ini", "[General]\nLogDataFileWrite=1\nLogRawData=1\n");
    must(load(""));
    EXPECT_TRUE(state().debugSwitches.LogDataFileWrite && state().debugSwitches.LogRawData);
}

TEST_F(Configuration, KeepsWhatItDoesNotKnowWhateverTheLocale)
{
    QLocale::setDefault(QLocale::German);
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::system()); });
    const char *foreign =
        "; calibrated by M\xFCller\r\n[Meter]\r\nScale = 1,5\r\n\r\n[Misc_Options]\r\nCompany=Cells & Co\r\n";
    must(load(QByteArray(foreign) + "[QuickView]\r\nVBandHi=4.35 V\r\n"));

    const QByteArray rewritten = contentOf(inSystem + "System.ini");
    EXPECT_TRUE(rewritten.startsWith(foreign));
    EXPECT_THAT(rewritten.toStdString(),
                testing::AllOf(HasSubstr("VBandHi=4.35\r\n"), HasSubstr("YFixedScaleV=0.1\r\n"),
                               HasSubstr("Ping_Rate_ms=20000\r\n")));
    must(InitSystemSetup());
    EXPECT_EQ(contentOf(inSystem + "System.ini"), rewritten);
}

TEST_F(Configuration, RefusesWhatItCannotRunWith)
{
    const auto refusal = [](const Result<void> &outcome) {
        return outcome ? "none" : outcome.error().toStdString();
    };
    EXPECT_THAT(refusal(InitSystemSetup()), HasSubstr("No system found."));

    for (const auto &[ini, words] :
         {std::pair{"[System_Settings]\nSystemType=2", "SystemType 2 is not allowed"},
          {"[System_Settings]\nMaxFileSize_MB=3000", "in System.ini: MaxFileSize_MB."},
          {"[System_Settings]\nCellBalanceBoards=256", "in System.ini: CellBalanceBoards."},
          {"[Hardware_Configuration]\nMax_Channels=33000", "in System.ini: Max_Channels,"},
          {"[Hardware_Configuration]\nMax_Channels=-4", "in System.ini: the number of channels"}}) {
        EXPECT_THAT(refusal(load(ini)), HasSubstr(words)) << ini;
        EXPECT_EQ(contentOf(inSystem + "System.ini"), ini);
    }

    must(platform::makeFolders(inSystem + "combCh.cfg"));
    EXPECT_EQ(refusal(load("")), "The System is not configured correctly!");
    putFile("C:\\DuvEzav.cfg", "C:\\Other,Lab3");
    putFile("C:\\Other\\System\\Lab3\\System.ini", "");
    putFile("C:\\Other\\Waveforms", "a file in the folder's place");
    EXPECT_EQ(refusal(InitSystemSetup()), "The System is not configured correctly!");
}

TEST_F(Configuration, RepairsShortAndWrongRecordFilesInMemory)
{
    QByteArray channels(500, '\0');
    channels[2 + 147] = char(150);
    putFile(inSystem + "chData.cfg", channels);
    QByteArray boards(2 * 64, '\0');
    boards[0] = boards[64] = 1;
    boards[64 + 2] = 2;
    putFile(inSystem + "brd.cfg", boards);
    QByteArray extensions(2 * 138, '\0');
    extensions[138 + 135] = 8;
    putFile(inSystem + "Ext.cfg", extensions);
    QStringList shown;
    const auto before = platform::setMessageHook([&](const platform::Message &message, const auto &) {
        shown << message.text; // and nobody closes the box
    });
    must(load("[Hardware_Configuration]\nMax_Channels=4\nChannel_Controller_Boards=2"));
    platform::setMessageHook(before);

    EXPECT_TRUE(shown.takeFirst().startsWith(
        "There is an error in Ext.CFG if this error occurs again reset board defaults"));
    EXPECT_THAT(shown,
                ElementsAre("3 channels per controller board is no longer allowed. Please reconfigure NOW!",
                            "There is an error in BRD.CFG if this error occurs again reset board defaults"));
    EXPECT_EQ(std::pair(+state().chParms[0].chg.R1UsefulPct, +state().chParms[0].maxV), std::pair(100, 0.0f));
    EXPECT_EQ(+state().chParms[1].maxV, 5);
    EXPECT_EQ(platform::fieldText(state().extParams[0].Vdt), "01/01/? 24:00     ");
    EXPECT_EQ(contentOf(inSystem + "chData.cfg"), channels);

    // Channels 2 and 3 must not turn into zeros.
    must(SaveChannelSpecRecords(3));
    must(LoadChannelData());
    EXPECT_EQ(std::pair(+state().chParms[1].maxV, +state().chParms[2].maxV), std::pair(5.0f, 5.0f));
}

TEST(RangeCalibration, OutlivesABoardFileThatCannotBeRead)
{
    test::Laboratory lab({.channels = 8});
    const QString channels = sample::sysPath + "\\chData.cfg", boards = sample::sysPath + "\\brd.cfg";
    const QByteArray calibrated = contentOf(channels);
    must(platform::removeFile(boards));
    must(platform::makeFolders(boards));
    lab.load();
    EXPECT_EQ(lab.user->seen().size(), 1);
    EXPECT_EQ(contentOf(channels), calibrated);
}

TEST(AuxiliaryInputs, AreMissedByAProgramThatStartsWithoutTheirFile)
{
    test::Laboratory lab({.channels = 8, .temperatures = true});
    must(platform::removeFile(sample::sysPath + "\\aiData.cfg"));
    lab.load();
    EXPECT_EQ(lab.user->seen().filter("aiData.cfg").size(), 1);
}

TEST(PlacesOfChannels, OutliveAFileThatCouldNotBeReadAtTheStart)
{
    test::Laboratory lab({.channels = 8});
    const QString extensions = sample::sysPath + "\\Ext.cfg";
    constexpr int recordSize = 138, place = 136;
    QByteArray stored = contentOf(extensions);
    std::swap(stored[place], stored[recordSize + place]);
    must(platform::removeFile(extensions));
    must(platform::makeFolders(extensions));
    lab.load();
    EXPECT_EQ(lab.user->seen().filter("put back an older copy of the file").size(), 1);
    for (int channel = 0; channel < channelCount(); ++channel)
        EXPECT_EQ(state().BoardPositionTable[channel], channel);
    ASSERT_TRUE(QDir().rmdir(platform::nativePath(extensions)));
    putFile(extensions, stored);

    EXPECT_FALSE(storeAllChannels());
    EXPECT_EQ(contentOf(extensions), stored);
    lab.bind();
    dll::SetOperatorRights(records::allRights);
    dll::CheckChanDLL();
    ASSERT_TRUE(lab.runUntil([] { return test::openWindow("TCheckChanForm"); }));
    test::click(*test::openWindow("TCheckChanForm"), "SpecSetButton");
    EXPECT_THAT(lab.user->seen().last().toStdString(),
                HasSubstr("Nothing was changed. Ext.cfg could not be read"));
    EXPECT_EQ(contentOf(extensions), stored);
    ASSERT_TRUE(LoadExtChannelParams());
    must(storeAllChannels());
}

// The number is entered in System.ini by hand.
TEST(PlacesOfChannels, ThatATesterHasGotLaterAreTheirOwn)
{
    constexpr int perBoard = 8, recordSize = 138;
    for (const bool wereStoredAsZeros : {false, true}) {
        test::Laboratory lab({.channels = 8});
        const QString extensions = sample::sysPath + "\\Ext.cfg";
        QByteArray stored = contentOf(extensions).first(perBoard * recordSize);
        if (wereStoredAsZeros)
            stored.append(QByteArray(perBoard * recordSize, '\0'));
        putFile(extensions, stored);
        lab.setKey(u"Hardware_Configuration", u"Channel_Controller_Boards", "2");
        lab.setKey(u"Hardware_Configuration", u"Max_Channels", "16");
        lab.load();
        for (int channel = 0; channel < 2 * perBoard; ++channel)
            EXPECT_EQ(state().BoardPositionTable[channel], channel) << wereStoredAsZeros;
        EXPECT_EQ(state().boards[1].minorTic, state().boards[0].minorTic);
        EXPECT_EQ(+state().boards[1].FirstChanOnBrd, perBoard);
    }
}

TEST(CombinedChannels, OnlyABlockedChannelWithoutAnOwnerIsFreed)
{
    test::Laboratory lab;
    lab.bind();
    settings().ChannelNumberOffset = 100;
    state().combinedChannels[1].NumBlocked = 1;
    for (const int channel : {0, 2, 3, 5})
        state().positions[channel].Stat = ChannelState::Blocked;
    // Nobody may be there to close the box.
    QStringList shown;
    std::function<void(platform::Answer)> close;
    const auto before = platform::setMessageHook([&](const platform::Message &message, const auto &answered) {
        shown << message.text;
        close = answered;
    });
    RepairCombinedChannels();
    std::exchange(close, {})({});
    platform::setMessageHook(before);
    ASSERT_EQ(shown.size(), 2);
    EXPECT_EQ(shown[0], "Corrupted combined channel setting on channel 106 has been fixed.");
    EXPECT_TRUE(shown[1].contains("on channels 101 to 106 must be checked."));
    EXPECT_EQ(state().cells[5].text, "106 Available");
    for (const int channel : {0, 2, 3})
        EXPECT_EQ(stateOf(channel), ChannelState::Blocked);
}

} // namespace
