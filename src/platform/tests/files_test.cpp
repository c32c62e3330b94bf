#include "platform/files/files.h"

#include "platform/files/file.h"
#include "platform/files/folderlisting.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "testing/fulldisk.h"
#include "testing/mutation.h"
#include "testing/support.h"

#include <QDir>
#include <QTemporaryDir>

using namespace platform;
using test::contentOf;
using test::FullDisk;
using test::must;
using test::putFile;

namespace {

TEST(Paths, AreFoundInAnyLetterCaseAndStayInTheirDrive)
{
    putFile("C:\\Trevik\\Active\\Zellé.001", "");
    const std::pair<QString, QString> cases[] = {
        {"c:\\TREVIK\\active\\ZELLÉ.001", "/drives/c/Trevik/Active/Zellé.001"},
        {"C:/trevik//.\\New\\Name\\", "/drives/c/Trevik/New/Name"},
        {"C:\\a\\..\\..\\..\\trevik", "/drives/c/Trevik"},
        {QString("C:\\..") + QChar(0) + "x", "/drives/c"},
        {"\\trevik", "/drives/c/Trevik"},
        {"\\\\Server\\Share\\..\\..\\..\\x", "/network/x"},
        {homeFolder() + "/drives/c\\trevik", "/drives/c/Trevik"}};
    for (const auto &[path, native] : cases)
        EXPECT_EQ(nativePath(path), homeFolder() + native);
    EXPECT_TRUE(replaceFile("D:\\first", "on a new drive"));
    EXPECT_FALSE(fileExists("") || folderExists(""));
}

TEST(Paths, SplitAsText)
{
    const QStringList cases[] = {{"C:\\a.b\\c.d.001", "C:\\a.b", "c.d", ".001"},
                                 {"C:\\a.b\\c", "C:\\a.b", "c", ""},
                                 {"C:\\c", "C:\\", "c", ""},
                                 {"/c.x", "/", "c", ".x"},
                                 {"c", "", "c", ""}};
    for (const QStringList &c : cases)
        EXPECT_EQ((QStringList{c[0], folderOf(c[0]), baseNameOf(c[0]), extensionOf(c[0])}), c);

    EXPECT_TRUE(isPlainFileName(u"cell 1..2.001"));
    for (const QString name : {"", "..", ".. ", "a\\b", "a/b", "C:x", "a\nb", "*"})
        EXPECT_FALSE(isPlainFileName(name)) << qPrintable(name);
}

TEST(Files, AreFoundByMask)
{
    for (const QString name : {"b.001", "A.002", "c", "[x].001", ".5C.001", "sub.001\\inner.001"})
        putFile("C:\\d\\" + name, "");
    EXPECT_EQ(listFiles("C:\\D").size(), 5);
    EXPECT_EQ(findFiles("C:\\D", "*.*"), (QStringList{".5C.001", "[x].001", "A.002", "b.001", "c"}));
    EXPECT_EQ(findFiles("C:\\D", "?.*0?"), (QStringList{"A.002", "b.001"}));
    EXPECT_EQ(findFiles("C:\\D", "[X]*"), QStringList{"[x].001"});
    EXPECT_EQ(findFolders("C:\\D", "*"), QStringList{"sub.001"});
    EXPECT_EQ(findFiles("C:\\none", "*"), QStringList());
}

TEST(Files, AFailedWriteLeavesTheOldContentAndNoLitter)
{
    const QString path = putFile("C:\\d\\store", "old");
    {
        const FullDisk full(10);
        EXPECT_EQ(replaceFile(path, QByteArray(20, 'x')),
                  failure("Cannot write \"C:\\d\\store\": File too large."));
        EXPECT_FALSE(appendToFile(path, QByteArray(20, 'x')));
    }
    QFile::setPermissions(nativePath(path), QFile::ReadOwner);
    EXPECT_FALSE(replaceFile(path, "new"));
    EXPECT_EQ(contentOf(path), "old");
    EXPECT_EQ(QDir(nativePath("C:\\d")).entryList(QDir::Files | QDir::Hidden), QStringList{"store"});
}

TEST(Files, ReplacingKeepsNameAndLink)
{
    putFile("C:\\Store.dat", "old");
    QFile::link(nativePath("C:\\Store.dat"), nativePath("C:\\link"));
    must(replaceLines("C:\\LINK", {"a", "b"}));
    EXPECT_EQ(contentOf("C:\\Store.dat"), "a\r\nb\r\n");
    must(copyFile("C:\\link", "C:\\STORE.DAT"));
    EXPECT_EQ(findFiles("C:\\", "*"), (QStringList{"link", "Store.dat"}));
    EXPECT_EQ(contentOf("C:\\Store.dat"), "a\r\nb\r\n");
}

TEST(Files, AMoveNeverOverwritesAlsoAcrossFileSystems)
{
    const QTemporaryDir otherDisk("/dev/shm/trevik-XXXXXX");
    ASSERT_TRUE(otherDisk.isValid());
    for (const QString &folder : {QString("C:\\archive"), otherDisk.path()}) {
        const QByteArray data(200'000, 'd');
        const QString source = putFile("C:\\cell.001", data);
        const DateTime written = must(fileTime(source));
        putFile(folder + "\\TAKEN", "other");
        EXPECT_FALSE(moveFile(source, folder + "\\taken"));
        EXPECT_EQ(contentOf(folder + "\\taken"), "other");

        must(moveFile(source, folder + "\\free"));
        must(moveFile(folder + "\\free", folder + "\\Free"));
        EXPECT_EQ(findFiles(folder, "*"), (QStringList{"Free", "TAKEN"}));
        EXPECT_TRUE(contentOf(folder + "\\free") == data);
        EXPECT_EQ(must(fileTime(folder + "\\free")), written);
        EXPECT_FALSE(fileExists(source));
    }
}

TEST(File, ReadsZerosBeyondItsEndAndNoticesWhenItIsReplaced)
{
    File file = must(File::open("C:\\data", File::Mode::Create));
    must(file.writeAt(2, "\x01\x02"));
    EXPECT_EQ(must(file.recordAt<quint32>(2)), 0x0201);
    EXPECT_EQ(must(file.readAt(3, qint64(1) << 60)), "\x02");
    EXPECT_FALSE(file.readAt(-1, 1));

    must(appendToFile("C:\\DATA", "x"));
    EXPECT_EQ(file.sizeIfStillAtPath(), 5);
    must(replaceFile("C:\\data", "other"));
    EXPECT_EQ(file.sizeIfStillAtPath(), std::nullopt);
    EXPECT_EQ(File::open("C:\\no\\file", File::Mode::Update).error(),
              "Cannot open \"C:\\no\\file\": No such file or directory.");
}

const QByteArray settings =
    ";K\xC3\xBChl=1: h\xC3\xB6her\r\n"
    "[Net]\r\n Port = $10 \r\nport=2\r\n;K\xFChl=1\r\nName=\" a=b \"\r\n\r\n; next\r\n"
    "[Other]\r\nGain=1,5\r\n[NET]\r\nLate=1\r\n";

TEST(IniFile, TheFirstMatchWins)
{
    const IniFile ini = IniFile::fromBytes(settings);
    EXPECT_EQ(ini.readInt(u"net", u"PORT", 0), 16);
    EXPECT_EQ(ini.readString(u"Net", u"Name"), " a=b ");
    EXPECT_EQ(ini.readFloat(u"Other", u"Gain", 7), 1.5); // stored with a comma
    EXPECT_EQ(ini.keys(u"Net"), (QStringList{"Port", "Name"}));
    EXPECT_EQ(ini.sections(), (QStringList{"Net", "Other"}));
}

TEST(IniFile, ARewriteChangesOnlyWhatWasWritten)
{
    IniFile ini = IniFile::fromBytes(settings);
    ini.writeInt(u"net", u"port", 3);
    ini.writeString(u"Net", u"Note", "a\nAdmin=1");
    ini.writeString(u"New", u"Command", "\"a\" \"b\"");
    ini.removeKey(u"Other", u"gain");
    must(ini.save(userStorePath("Software\\..\\Key")));

    EXPECT_EQ(ini.toBytes(),
              ";K\xC3\xBChl=1: h\xC3\xB6her\r\n"
              "[Net]\r\nPort=3\r\nport=2\r\n;K\xFChl=1\r\nName=\" a=b \"\r\nNote=a Admin=1\r\n\r\n; next\r\n"
              "[Other]\r\n[NET]\r\nLate=1\r\n[New]\r\nCommand=\"\"a\" \"b\"\"\r\n");
    EXPECT_EQ(must(IniFile::load(userStorePath("software\\..\\key"))).readString(u"New", u"Command"),
              "\"a\" \"b\"");
}

TEST(IniFile, OnlyAMissingFileIsEmpty)
{
    EXPECT_TRUE(must(IniFile::load("C:\\no\\such.ini")).sections().isEmpty());
    must(makeFolders("C:\\folder.ini"));
    EXPECT_FALSE(IniFile::load("C:\\folder.ini"));
}

TEST(IniFile, KeepsWhatIsWrittenIntoADamagedFile)
{
    for (const char *mark : {"", "\xEF\xBB\xBF", "\xFF\xFE"}) {
        test::forEachMutation(mark + settings, [](const QByteArray &bytes) {
            IniFile ini = IniFile::fromBytes(bytes);
            ini.writeInt(u"Net", u"Port", 5);
            EXPECT_EQ(IniFile::fromBytes(ini.toBytes()).readInt(u"Net", u"Port", 0), 5);
        });
    }
}

} // namespace
