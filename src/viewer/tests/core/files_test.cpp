#include "formats/tests/legacy/legacyfile.h"
#include "formats/tests/ng/ngfile.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "viewer/core/files/survey.h"
#include "viewer/core/files/textfile.h"
#include "viewer/core/settings/exchangefiles.h"
#include "viewer/core/settings/settingsfile.h"
#include "viewer/tests/gridtexts.h"

#include <QDir>

using namespace viewer;
using namespace test;
using legacy::FileBuilder;
using testing::ElementsAre;

namespace {

TEST(Installation, TheFirstKindThatIsFoundWins)
{
    const QString local = platform::localAppDataFolder;
    EXPECT_EQ(findInstallation().settingsFolder(), "c:\\Trevik Data\\DataScope");
    must(platform::makeFolders(local + "\\KVEL"));
    EXPECT_EQ(findInstallation().settingsFolder(), local + "\\KVEL");

    putFile("C:\\DuvEzav.cfg", "\"C:\\Trevik\"\r\n\"Lab1\"\r\n");
    putFile("C:\\Trevik\\System\\Lab1\\Debug.ini", "[General]\r\nShowLostRec=1\r\nShowDevelopmentTab=2");
    const TSystemSettings system = findInstallation();
    EXPECT_EQ(std::tuple(system.ShowLostRec, system.ShowDevelopment), std::tuple(true, false));
    EXPECT_TRUE(platform::folderExists("C:\\Trevik Data\\Lab1\\DataScope"));

    putFile(local + "\\Trevik\\ActiveProfile.ini", "[Trevik]\r\nSystemID=NG1");
    EXPECT_EQ(findInstallation().ActiveFolder, "C:\\Trevik Data\\NG1\\Active");
}

TEST(SettingsFile, KeepsWhatIsSavedAndSurvivesRubbish)
{
    const TSystemSettings system = findInstallation();
    const QString path = putFile(
        system.settingsFolder() + "\\DataScope2.ini",
        "\x01junk\r\n[Own]\r\nKey=1\r\n[Options: Column DPT]\r\nUnits=255\r\nWidth=wide\r\nColOrder=-7");
    Settings settings = GetIni(system);
    const TOptionalDataSettings &dpt = settings.OptionalDataSettings[entry::DPT];
    EXPECT_EQ(std::tuple(dpt.Units, dpt.Width, shownEntries(settings.OptionalDataSettings).size()),
              std::tuple(0, 156, 13));

    MarkDisplayedColumns(settings.OptionalDataSettings, {entry::Count - 1, entry::Step});
    settings.Filters = {.FilterOn = true,
                        .And12 = true,
                        .Or12 = false,
                        .FilterSettings = {{{3, 1, "7"}}},
                        .Saved = true,
                        .FName = "Mine"};
    settings.OptionalDataSettings[entry::Resistance].Heading = "R / mΩ";
    must(SetIni(system, settings, GetIni(system)));
    EXPECT_EQ(GetIni(system).Filters, settings.Filters);
    EXPECT_EQ(GetIni(system).OptionalDataSettings[entry::Resistance].Heading, "R / mΩ");

    settings = {.SaveOptions = false};
    must(SetIni(system, settings, GetIni(system)));
    EXPECT_THAT(shownEntries(GetIni(system).OptionalDataSettings),
                ElementsAre(entry::Count - 1, entry::Step));
    EXPECT_EQ(GetIni(system).Filters, TFilters());
    const platform::IniFile file = must(platform::IniFile::load(path));
    EXPECT_EQ(file.readString(u"Own", u"Key"), "1");
    EXPECT_TRUE(file.hasSection(u"Options: Column GlobFlag64"));
}

TEST(SettingsFile, KeepsWhatAnotherWindowHasSavedMeanwhile)
{
    const TSystemSettings system = findInstallation();
    const Settings known = GetIni(system);
    Settings theirs = known, ours = known;
    MarkDisplayedColumns(theirs.OptionalDataSettings, {entry::Step, entry::Voltage});
    must(SetIni(system, theirs, known));
    ours.Filters = {.FilterOn = true, .FilterSettings = {{{3, 1, "7"}}}, .Saved = true};
    must(SetIni(system, ours, known));
    EXPECT_THAT(shownEntries(GetIni(system).OptionalDataSettings), ElementsAre(entry::Step, entry::Voltage));
    EXPECT_EQ(GetIni(system).Filters, ours.Filters);
}

TEST(OptionFile, SkipsWhatNamesNoEntry)
{
    Catalogue catalogue = firstStartCatalogue();
    const QString numbers = "[Displayed]\nNumber=4\n[Displayed Column: 0]\nData=%1\nLabel=P\n"
                            "[Displayed Column: 1]\nData=%2\n[Displayed Column: 2]\nData=%1";
    putFile("C:\\a.Options", numbers.arg(entry::Power).arg(entry::Count).toLatin1());
    EXPECT_THAT(must(importOptions("C:\\a.Options", catalogue)), ElementsAre(entry::Power, entry::Step));
    EXPECT_EQ(catalogue[entry::Power].Heading, "P");
}

TEST(OptionFile, KnowsItsColumnsByNameAlsoWhenTheirNumbersHaveChanged)
{
    Catalogue catalogue = firstStartCatalogue();
    putFile("C:\\a.Options", "[Displayed]\nNumber=2\n[Displayed Column: 0]\nData=7\nName=Power\n"
                             "[Displayed Column: 1]\nData=3\nName=of old");
    EXPECT_THAT(must(importOptions("C:\\a.Options", catalogue)), ElementsAre(entry::Power, entry::Step));
}

TEST(FolderList, StepsRoundInEachOrder)
{
    putFile("C:\\d\\A.10", NgFile().points(1, 1));
    putFile("C:\\d\\A.2", FileBuilder().bytes);
    putFile("C:\\d\\B.1", "no data file");
    putFile("C:\\d\\A.txt", "");
    FolderFileList list;
    const auto after = [&](int order, const char *name) {
        list.LoadFilesInDir("C:\\d\\A.2");
        list.SortFolderFiles(order, [](double) { return true; });
        return platform::fileNameOf(list.neighbourOf(QString("C:\\d\\") + name, Next));
    };
    EXPECT_EQ(after(ByFileName, "A.10"), "A.2");
    EXPECT_EQ(after(ByChannel, "A.10"), "B.1");
    EXPECT_EQ(after(ByChannel, "A.txt"), "A.txt");
    must(platform::moveFile("C:\\d\\B.1", "C:\\d\\C.1"));
    EXPECT_EQ(after(ByStartDate, "C.1"), "A.2") << "one test has left and another has come";

    const QString before = after(ByFileAge, "A.2");
    must(platform::moveFile("C:\\d\\A.2", "C:\\e.2")); // as when its test is archived
    EXPECT_EQ(after(ByFileAge, "A.2"), before);
    EXPECT_EQ(after(ByChannel, "A.2"), "A.10");
}

TEST(TextFile, IsWrittenWholeOrNotAtAll)
{
    LoadRequest request =
        showing(FileBuilder().records(1, 2).records(5, 6).save(), {entry::RecordNum, entry::Mode});
    request.ShowLostRec = true;
    const GridPtr grid = freshGrid(request);
    const HeaderTexts header = headerTextsOf(grid->store.file.header, {45.1F, 0, 0});
    must(saveTextFile("C:\\a.txt", header, grid, RecordRange("2-5"), [](double) { return true; }));
    const QByteArray text = contentOf("C:\\a.txt");
    EXPECT_THAT(
        text.toStdString(),
        testing::MatchesRegex(
            "Today's Date:\t[^\t]+\tDate of Test:\t[^\t]+\r\nFilename:\tCell7\tTester Channel:\t12\r\n"
            "Tester ID:\t[^\t]+\r\nProcedure:\t[^\t]+\tDescription:\tBinary description\r\nSCap:\t45.1 "
            "g\r\nC "
            "Rate:\t[0-9.]+ A\r\n"
            "Comment:\tFirst try\r\nRec\tMD\t\r\n2\tC\t\r\n5\tC\t\r\n"));

    int pieces = 0;
    EXPECT_FALSE(
        saveTextFile("C:\\a.txt", header, grid, RecordRange(), [&](double) { return ++pieces < 2; }));
    EXPECT_EQ(contentOf("C:\\a.txt"), text);
    EXPECT_EQ(QDir(platform::nativePath("C:\\")).entryList(QDir::Files | QDir::Hidden), QStringList("a.txt"));
}

TEST(TextFile, HasTheDecimalCommaOfItsReader)
{
    using namespace entry;
    const auto input = [](const char *unit) {
        QByteArray stored(77, 0);
        legacy::putText(stored, 14, unit);
        legacy::put(stored, 29, 0.5f);
        return stored;
    };
    FileBuilder file({.auxInputs = input("  C")});
    file.add({.step = 3}).section({.subLevel = 1, .auxInputs = input("  V")});
    file.add({.number = 1234, .seconds = 1.5, .ampHours = 0.125, .aux = {3001}});
    LoadRequest request = showing(file.save(), {RecordNum, TestTime, Capacity, AUX, SubRoutine, Mode});
    request.columns.catalogue[AUX].Format = "#,##0.0";
    const GridPtr grid = freshGrid(request);
    QLocale::setDefault(QLocale::German);
    const auto restored = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    must(saveTextFile("C:\\a.txt", {}, grid, RecordRange(), [](double) { return true; }));
    EXPECT_EQ(must(platform::readLines("C:\\a.txt")).last(),
              "1234\t  0d 00:00:1,50\t0,125\t1500,5 [V]\t3.1\tC\t");
    EXPECT_EQ(rowsOf(grid).back(), "1.234|  0d 00:00:1,50|0,125|1.500,5 [V]|3.1|C");

    QLocale::setDefault(QLocale(QLocale::German, QLocale::Switzerland)); // "1’500.5"
    must(saveTextFile("C:\\a.txt", {}, grid, RecordRange(), [](double) { return true; }));
    EXPECT_EQ(must(platform::readLines("C:\\a.txt")).last(),
              "1234\t  0d 00:00:1.50\t0.125\t1500.5 [V]\t3.1\tC\t");
}

TEST(TextFile, HasNoCommaBetweenThousands)
{
    FileBuilder file;
    file.add({.number = 1234, .ampHours = 1.8178});
    LoadRequest request = showing(file.save(), {entry::RecordNum, entry::Capacity, entry::Mode});
    request.columns.catalogue[entry::Capacity].Units = 1; // mAh
    const GridPtr grid = freshGrid(request);
    must(saveTextFile("C:\\a.txt", {}, grid, RecordRange(), [](double) { return true; }));
    EXPECT_EQ(must(platform::readLines("C:\\a.txt")).last(), "1234\t1817.8\tC\t");
    EXPECT_EQ(rowsOf(grid).back(), "1,234|1,817.8|C");
}

TEST(TextFile, KeepsLettersThatTheCodePageLacks)
{
    const GridPtr grid = freshGrid(showing(FileBuilder().records(1, 1).save()));
    must(saveTextFile("C:\\a.txt", {.name = "Łódź 7"}, grid, RecordRange(), [](double) { return true; }));
    EXPECT_TRUE(must(platform::readLines("C:\\a.txt"))[1].startsWith("Filename:\tŁódź 7\t"));
}

TEST(TextFile, HasACommentOfSeveralLinesInOne)
{
    const GridPtr grid =
        freshGrid(showing(FileBuilder({.comment = "Cold\r\ncell"}).records(1, 1).save(), {entry::Mode}));
    must(saveTextFile("C:\\a.txt", headerTextsOf(grid->store.file.header, {}), grid, RecordRange(),
                      [](double) { return true; }));
    EXPECT_THAT(must(platform::readLines("C:\\a.txt")).mid(6),
                ElementsAre("Comment:\tCold  cell", "MD\t", "C\t"));
}

TEST(TextFile, ProtectedPlacesAreKnownBehindLinks)
{
    must(platform::makeFolders("C:\\Trevik Data"));
    const QString link = platform::homeFolder() + "/link", data = putFile("D:\\T.001", "");
    ASSERT_TRUE(QFile::link(platform::nativePath("C:\\Trevik Data"), link));
    for (const QString &path :
         {QString("c:\\TREVIK\\x.txt"), link + "/new/x.txt", platform::nativePath(data)})
        EXPECT_FALSE(checkTextFilePlace(path, data)) << path.toStdString();
    EXPECT_TRUE(checkTextFilePlace("D:\\Trevik\\x.txt", data));
}

TEST(Survey, SumsUpAFileAndSortsBySize)
{
    using namespace survey;
    FileBuilder file;
    file.records(1, 2).section({.steps = {{"SubRout "}, {"AC Imp C"}}}).records(5, 4000);
    const auto always = [] { return true; };
    std::vector lines = {AddFileToGrid(file.save(), always),
                         AddFileToGrid(putFile("C:\\n.001", NgFile()), always),
                         AddFileToGrid(putFile("C:\\x.002", "text"), always)};
    const auto &cells = lines[0].cells;
    EXPECT_THAT((std::array{cells[TotRec], cells[BadRec], cells[HasSubR], cells[HasACZ], cells[HasFRA],
                            cells[IDisMax], cells[FileSize]}),
                ElementsAre("4000", "2", "1", "1", "0", "20.000", "2 MB"));
    SortGridByColumn(lines, FileSize, true);
    EXPECT_THAT((std::array{lines[0].cells[Kind], lines[1].cells[Kind], lines[2].cells[Number]}),
                ElementsAre("Invalid file", "NG bin file", "3"));
}

} // namespace
