#include "formats/config/combinedsupplies.h"
#include "formats/config/fileset.h"
#include "formats/config/installation.h"
#include "formats/config/testerid.h"
#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "testing/support.h"

#include <QDataStream>
#include <QFile>

namespace formats {
namespace {

const QString folder = "C:\\Lab";

TEST(CombinedSupplies, FallBackOnTheDefaultForWhatIsMissingOrDamaged)
{
    EXPECT_THAT(LoadCombinedSupplies(folder, 1, 2), testing::ElementsAre(32, 32));
    const auto record = [](char length, const char *text) {
        return (length + QByteArray(text)).leftJustified(268, '7');
    };
    test::putFile(folder + "\\CombSply.cfg",
                  record(1, "4") + record(char(255), "2") + record(1, "0") + record(1, "2").left(100));
    EXPECT_THAT(LoadCombinedSupplies(folder, 0, 5), testing::ElementsAre(4, 8, 0, 8, 8));
}

TEST(Installation, IsFoundAlsoWhereItsFileIsWrittenAnotherWay)
{
    EXPECT_FALSE(findInstallation(Tester::TG));
    test::must(platform::makeFolders("C:\\Trevik\\System\\Lab1"));
    for (const char *config : {"C:\\Trevik\r\nlab1", "\"C:\\Trevik\\\",\"LAB1\\\"\r\n"}) {
        test::putFile(rootConfigPath, config);
        EXPECT_EQ(findInstallation(Tester::TG).value().activeFolder, "C:\\Trevik\\System\\Lab1\\Active")
            << config;
        EXPECT_TRUE(
            test::must(readIncompleteRootConfig()).systemName.startsWith("lab1", Qt::CaseInsensitive));
    }
    test::putFile(rootConfigPath, "\"C:\\Trevik\"");
    const Installation withoutSystem = findInstallation(Tester::TG).value();
    EXPECT_EQ(withoutSystem.procedureFolder, "C:\\Trevik\\Procedur");
    EXPECT_EQ(withoutSystem.systemFolder + withoutSystem.activeFolder, "");
}

TEST(TesterId, GivesTheCustomersInitials)
{
    EXPECT_EQ(customerInitials(folder), "   ");
    const std::pair<const char *, const char *> cases[] = {
        {"Customer: ACME Labs", "ACM"}, {"CUSTOMER:    Bo", "Bo"}, {"Our customer Zed Ltd", "Zed"},
        {"Customer: B", "   "},         {"Customer:", "   "},      {"Serial: 1", "   "}};
    for (const auto &[line, initials] : cases) {
        test::putFile(folder + "\\Tester_ID.txt", "Customer: First line\r\n" + QByteArray(line));
        EXPECT_EQ(customerInitials(folder), initials) << line;
    }
}

TEST(TesterId, IsReadAsDeliveredAndAsWritten)
{
    EXPECT_FALSE(readTesterIdentity(folder));
    test::putFile(folder + "\\ReadMe.txt", "Our tester\r\nCustomer: ACME: Labs\r\n"
                                           "System Type: S4000\tJob#: <J-12>\tS/N: <678>\r\n"
                                           "Trevik Software version: 5.1\r\nSystem Description:\r\n\r\n"
                                           "Ch\tA\r\n1-8\t5\r\n9-16\t2\r\n");
    TesterIdentity identity = test::must(readTesterIdentity(folder));
    EXPECT_EQ(identity.customer, "ACME");
    EXPECT_EQ(identity.software, "Trevik Software version: 5.1");
    EXPECT_EQ(identity.description, "Ch\tA\r\n1-8\t5");

    test::must(writeTesterIdentity(folder, identity));
    const TesterIdentity again = test::must(readTesterIdentity(folder));
    EXPECT_EQ(again.series + again.job + again.serial, "S4000J-12678");
    EXPECT_EQ(again.description, identity.description);
    EXPECT_EQ(customerInitials(folder), "ACM");
    identity.job = "1\t2";
    EXPECT_FALSE(writeTesterIdentity(folder, identity));
}

TEST(FilesThatBelongTogether, AllGetTheirContentOrNone)
{
    test::putFile(folder + "\\A.cfg", "old");
    test::putFile(folder + "\\C.cfg", "read-only");
    QFile(platform::nativePath(folder + "\\C.cfg")).setPermissions(QFile::ReadOwner);
    EXPECT_FALSE(replaceTogether(folder, {{"A.cfg", "new"}, {"B.cfg", "new"}, {"C.cfg", "new"}}));
    EXPECT_EQ(test::contentOf(folder + "\\A.cfg"), "old");
    EXPECT_TRUE(platform::isMissing(folder + "\\B.cfg"));

    test::must(replaceTogether(folder, {{"A.cfg", "new"}, {"B.cfg", "new"}}));
    EXPECT_EQ(test::contentOf(folder + "\\B.cfg"), "new");
    EXPECT_EQ(platform::findFiles(folder, "*").size(), 3);
}

TEST(FilesThatBelongTogether, GetTheRestAfterAPowerCut)
{
    const QString pending = folder + "\\PendingChange.dat";
    QByteArray noted;
    QDataStream(&noted, QIODevice::WriteOnly)
        << quint32(2) << QString("A.cfg") << QByteArray("new") << QString("B.cfg") << QByteArray("new");
    test::putFile(folder + "\\A.cfg", "new");
    test::putFile(folder + "\\B.cfg", "old");
    test::putFile(pending, noted.chopped(1));
    EXPECT_FALSE(finishReplacing(folder));
    EXPECT_EQ(test::contentOf(folder + "\\B.cfg"), "old");

    test::putFile(pending, noted);
    test::must(finishReplacing(folder));
    test::must(finishReplacing(folder));
    EXPECT_EQ(test::contentOf(folder + "\\B.cfg"), "new");
    EXPECT_TRUE(platform::isMissing(pending));
}

} // namespace
} // namespace formats
