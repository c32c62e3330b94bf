#include "procedure_editor/files/master.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/time/datetime.h"
#include "testing/support.h"

#include <QDateTime>
#include <QFile>

using namespace editor;
using namespace test;
using platform::fileExists;

namespace {

MasterComparison compare(const QString &local, const QString &master)
{
    return {{local, master, MarkUpdates(listProcedures(local), must(listMasterProcedures(master)))},
            compareCompanions(local, master)};
}

TEST(Master, MarksByTimeAndSizeWhateverTheCase)
{
    const auto file = [](const char *name, int second, int size) {
        return ListedFile{name, {}, platform::encodeDateTime({2026, 1, 1}, {8, 0, second}), size};
    };
    const auto rows =
        MarkUpdates({file("A.000", 2, 9), file("b.000", 3, 9), file("c.000", 0, 8), file("mine.000", 0, 9)},
                    {file("a.000", 0, 9), file("b.000", 0, 9), file("c.000", 0, 9), file("new.000", 0, 9)});
    using enum SyncMark;
    std::vector<SyncMark> marks;
    std::ranges::transform(rows, std::back_inserter(marks), &SyncRow::mark);
    EXPECT_EQ(marks, (std::vector{None, Update, Update, Update, Removed}));
    EXPECT_EQ(rowForKey(rows, 3, u'B'), 1);
    EXPECT_EQ(rowForKey(rows, 0, u'd'), 2);
}

TEST(Master, BringsProceduresAndCompanionsIntoLine)
{
    const QString master = "\\\\server\\lab\\", local = "C:\\Trevik\\";
    const QStringList approved = {"Procedur\\A.000", "Procedur\\RegimeFiles\\r.qrf", "CAN\\pack.DBC",
                                  "FRA\\z.modulab", "Waveforms\\udds.qwf"};
    for (const QString &name : approved)
        putFile(master + name, "approved");
    QFile older(platform::nativePath(master + "Procedur\\A.000"));
    ASSERT_TRUE(older.open(QFile::ReadWrite)
                && older.setFileTime(QDate(2000, 1, 1).startOfDay(), QFile::FileModificationTime));
    older.close();
    for (const char *name : {"Procedur\\a.000", "Procedur\\Mine.999", "CAN\\mine.can", "CAN\\notes.txt"})
        putFile(local + name, "edited");

    MasterComparison comparison = compare(local + "Procedur", master + "Procedur\\");
    EXPECT_EQ(comparison.procedures.removals(), 1);
    EXPECT_EQ(comparison.companionRemovals(), 1);
    must(comparison.synchronizeAll());
    for (const QString &name : approved)
        EXPECT_EQ(contentOf(local + name), "approved");
    EXPECT_EQ(platform::findFiles(local + "Procedur", "*"), (QStringList{"a.000", "a.000.OLD"}));
    EXPECT_EQ(contentOf(local + "Procedur\\a.000.OLD"), "edited");
    EXPECT_EQ(platform::findFiles(local + "CAN", "*"), (QStringList{"notes.txt", "pack.DBC"}));
    EXPECT_EQ(compare(local + "Procedur", master + "Procedur\\").procedures.rows.at(0).mark, SyncMark::None);
}

TEST(Master, OneThatIsAwayOrHasNoRootDeletesNothing)
{
    EXPECT_FALSE(listMasterProcedures("M:\\Procedur\\"));
    putFile("M:\\Procedur\\readme.txt", "");
    EXPECT_FALSE(listMasterProcedures("M:\\Procedur\\"));

    putFile("C:\\Trevik\\Procedur\\A.000", "mine");
    putFile("C:\\Trevik\\CAN\\mine.can", "");
    putFile("M:\\Approved\\A.000", "approved");
    MasterComparison comparison = compare("C:\\Trevik\\Procedur", "M:\\Approved\\");
    EXPECT_EQ(comparison.companionRemovals(), 0);
    putFile("M:\\Procedur\\A.000", "approved");
    EXPECT_EQ(compare("C:\\Trevik\\Procedur", "M:\\Procedur\\").companionRemovals(), 0)
        << "there is no M:\\CAN";
    must(platform::removeFile("M:\\Approved\\A.000"));
    EXPECT_FALSE(comparison.synchronizeAll());
    EXPECT_TRUE(fileExists("C:\\Trevik\\Procedur\\A.000"));
}

} // namespace
