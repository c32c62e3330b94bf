/*
 * Tests how the configuration is read, how one of two installations is chosen, and how the
 * editor's settings are saved and loaded. The tests write the files that the code looks for and
 * then look at the shared systemSettings and gridSettings, which a later load changes in place.
 * What the user is told or asked goes through test::Operator.
 */
#include "formats/rootconfig.h"
#include "platform/files/folders.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "procedure_editor/core/config/chambers.h"
#include "procedure_editor/core/config/gridsettings.h"
#include "procedure_editor/core/config/installation.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/vocabulary/endkinds.h"
#include "testing/support.h"

using test::must;
using test::putFile;
using testing::ElementsAre;

namespace editor {
namespace {

const QString ngFolder = QString(platform::localAppDataFolder) + "\\Trevik";

void installTG(QByteArrayView systemIni)
{
    putFile(formats::rootConfigPath, "\"C:\\Trevik\\\"\r\n\"lab\"\r\n");
    putFile("C:\\Trevik\\System\\Lab\\System.ini", systemIni);
}

TEST(Configuration, ReadsTheOptionsOfTheInstallation)
{
    installTG("[System_Settings]\nSystemType=7\nEnvironmental_Chamber=1000\n[CAN]\nChannels=2\n"
              "[FRA_Settings]\nMaxFRA=2\n[FRA_000]\nFRA_Type=2\n[FRA_001]\nFRA_Type=4\n");
    test::Operator user;
    must(loadConfiguration());
    const TSystemSettings &system = systemSettings();
    // The root file says lab and the folder is Lab; the path takes the spelling of the folder.
    EXPECT_EQ(system.SystemPath, "C:\\Trevik\\System\\Lab");
    // Two FRA units of the different types 2 and 4 give -1.
    EXPECT_EQ(std::tie(system.SystemType, system.UseCAN, system.FRAType), std::tuple(7, 2, -1));
    EXPECT_EQ(user.seen().filter("no ChamberMaster.ini").size(), 1);

    putFile(system.SystemPath + "\\ChamberMaster.ini",
            "[General_Settings]\nChamberCount=2\n[Chamber_002]\nType=27\n");
    must(loadConfiguration());
    using enum EndKind;
    // Chamber 1 has no section, so the ends are those of type 27 in chamber 2.
    EXPECT_EQ(system.ChamberEndTypes.members(), (std::vector{DegreesC, Humidity, DigitalOut, Proceed}));
}

TEST(Configuration, AChamberHasTheSameEndsAloneAndAmongOthers)
{
    // Sets the chamber up first as the one of the system and then as a list of one, and compares
    // both before it returns the ends.
    const auto endsOf = [](int type) {
        systemSettings() = {.EVtype = type};
        platform::IniFile list;
        list.writeInt(u"Chamber_001", u"Type", type);
        const auto alone = endsOfConfiguredChamber().members();
        EXPECT_EQ(endsOfListedChambers(list).members(), alone) << type;
        return alone;
    };
    using enum EndKind;
    EXPECT_THAT(endsOf(52), ElementsAre(DegreesC, Proceed));
    EXPECT_THAT(endsOf(51), ElementsAre(DegreesC, Humidity, Proceed));
    EXPECT_THAT(endsOf(27), ElementsAre(DegreesC, Humidity, DigitalOut, Proceed));
    EXPECT_THAT(endsOf(50), ElementsAre(DegreesC, Proceed, RampRate));
}

TEST(Configuration, ChoosesBetweenTwoInstallations)
{
    test::Operator user;
    must(loadConfiguration());
    EXPECT_EQ(systemSettings().SystemID, "Trevik Test Editor");

    putFile(ngFolder + "\\ActiveProfile.ini", "[Trevik]\nSystemID=New\n");
    // An empty board file is enough for the profile to be taken, and leaves the board type at
    // R821.
    putFile(ngFolder + "\\New\\CtrlBoardSettings.cfg", "");
    must(loadConfiguration());
    EXPECT_EQ(systemSettings().ProcPath, "C:\\Trevik Data\\New\\Procedures");
    EXPECT_EQ(systemSettings().CtrlBoardType, R821);
    EXPECT_TRUE(isNextGeneration() && !systemSettings().NG_Mode && user.seen().isEmpty());

    // Another test may run the TG tester meanwhile. With the NG tester running too, the user is asked then.
    installTG("");
    user.willAnswer(platform::Button::No);
    EXPECT_EQ(must(ChooseConfiguration()), Installation::TG);
    test::Operator sayingYes;
    // The lock stays held until the test ends, and so stands for a running NG tester when the
    // choice is made.
    const auto ngTester = must(platform::InstanceLock::tryAcquire("TvkTest_MUTEX"));
    EXPECT_EQ(must(ChooseConfiguration()), Installation::NG);
    // The test looks for its own process. The second name is the tail of the first but for case,
    // so a match on part of a name would fail here.
    EXPECT_TRUE(platform::isProgramRunning("procedure_editor_core_test.exe"));
    EXPECT_FALSE(platform::isProgramRunning("Editor_Core_Test.exe"));
}

TEST(EditorSettings, ComeBackAsTheyWereSaved)
{
    installTG("");
    const QString file =
        putFile("C:\\Trevik\\System\\Lab\\ProcedureWorkbench.Ini",
                "[Grid Section]\nError Font Size=12\n[Editor Settings]\nDefault Chamber Type=27\nOwn=1\n");
    must(loadConfiguration());
    TGridSettings &settings = gridSettings();
    EXPECT_TRUE((settings.ErrorFont == FontSetting{.Color = 255, .Size = 12, .Style = {.bold = true}}));
    EXPECT_EQ(settings.Options.text(), "ANNN");
    EXPECT_EQ(settings.OpenProcPath, "C:\\Trevik\\Procedur");
    EXPECT_EQ(systemSettings().EVtype, 27);

    settings.Do3Font = {.Name = "Mono", .Color = -16777208, .Style = {.bold = true, .italic = true}};
    settings.ErrorFont.Style = {};
    settings.Options.Option2 = 'Y';
    settings.DefaultPulsePeriod = 4.6f;
    settings.AutoSync = false;
    // Expected is the latest first: the missing Gone.000 is left out, and the second use of file
    // moves it before the root file instead of listing it twice.
    for (const QString &used : {file, QString("C:\\Gone.000"), QString(formats::rootConfigPath), file})
        AddRecentFile(used);
    EXPECT_THAT(std::span(settings.LastUsedFile).first(3),
                testing::ElementsAre(file, formats::rootConfigPath, ""));
    // A copy is needed, as settings refers to the object that loading fills.
    const TGridSettings before = settings;
    must(SaveEditorSettings());
    must(LoadEditorSettings());
    EXPECT_TRUE(settings == before);
    EXPECT_TRUE(test::contentOf(file).contains("Do3-Loop3 Font Style=Bold Italic")
                && test::contentOf(file).contains("Own=1"));
}

TEST(EditorSettings, WhatAnotherEditorHasSavedMeanwhileStays)
{
    installTG("");
    const QString file = putFile("C:\\Trevik\\System\\Lab\\ProcedureWorkbench.Ini",
                                 "[Recent Open Files]\nFile_0=a\nFile_1=b\nFile_2=c\n");
    must(loadConfiguration());
    putFile(file, test::contentOf(file) + "File_3=d\n[Editor Settings]\nDefault Chamber Type=27\n");
    // Changes the path alone, so the save must leave the chamber type 27 that came into the file
    // after loading.
    gridSettings().OpenProcPath = "C:\\Mine";
    must(SaveEditorSettings());
    // A list changed here replaces the one in the file: File_3=d is gone afterwards, and the
    // fourth entry is empty.
    gridSettings().LastUsedFile = {"b", "a", "c"};
    must(SaveEditorSettings());
    must(LoadEditorSettings());
    EXPECT_EQ(std::tuple(gridSettings().DefaultChamberType, gridSettings().OpenProcPath),
              std::tuple(27, "C:\\Mine"));
    EXPECT_THAT(std::span(gridSettings().LastUsedFile).first(4), testing::ElementsAre("b", "a", "c", ""));
}

} // namespace
} // namespace editor
