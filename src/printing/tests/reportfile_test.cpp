#include "printing/store/reportfile.h"
#include "printing/tests/support/printing.h"
#include "testing/mutation.h"

using namespace printing;
using namespace test;

namespace {

const QByteArray signature = "\xFFStreamed Report File\xFF";
const TFont heading{"Times New Roman", 14, fsBold, clRed};

TMWPages threePages()
{
    TMWPages pages;
    pages.StoreGeneral(commNewLine); // before the first page
    pages.NewPage();
    pages.Add(commLine, TMWLine{{1, 2, 3, 4}, 5});
    pages.StoreGeneral(commNewLine);
    pages.StoreGeneral(commNewPage);
    pages.Add(commText, TMWText{1, 1, "not kept"});
    pages.NewPage();
    pages.Add(commFont, heading);
    return pages;
}

} // namespace

TEST(ReportFile, KeepsPagesFontsAndBareCodes)
{
    const FileAnswers files({"C:\\Week.12"});
    ASSERT_TRUE(must(threePages().SaveToFile(" ")));
    const QByteArray lineAndBreaks = QByteArray::fromHex("00 54504630 07 544d574c696e65 00 00 00  01  02 02");
    EXPECT_TRUE(contentOf("C:\\Week.rpt").startsWith(signature + lineAndBreaks + "\x06TPF0\x07TMWFont"));

    TMWPages pages;
    ASSERT_TRUE(must(pages.LoadFromFile("C:\\Week.rpt")));
    ASSERT_EQ(pages.TotalPages, 3);
    EXPECT_EQ(std::get<TMWLine>(pages.Get(1)->Get(1)->fields).LineWidth, 0);
    EXPECT_EQ(std::get<TFont>(pages.Get(3)->Get(1)->fields), heading);
    EXPECT_EQ(pages.Get(4), nullptr);
    pages.FromPage = 2;
    pages.ToPage = 3;
    EXPECT_EQ(pages.CountCommands(), 1);
}

TEST(ReportFile, ACutOrForeignFileLeavesTheStoreAsItWas)
{
    const Operator person;
    TMWPages pages = threePages();
    must(pages.SaveToFile("C:\\a.rpt"));
    const QByteArray whole = contentOf("C:\\a.rpt");
    for (qsizetype size = whole.indexOf("\x06TPF0") + 1; size < whole.size(); ++size)
        EXPECT_FALSE(pages.LoadFromFile(putFile("C:\\cut.rpt", whole.left(size)))) << size;
    EXPECT_FALSE(must(pages.LoadFromFile("C:\\missing.rpt")));
    EXPECT_FALSE(must(pages.LoadFromFile(putFile("C:\\foreign.rpt", "%PDF"))));
    EXPECT_EQ(person.seen(), QStringList("Does not appear to be a proper report file."));
    EXPECT_EQ(pages.Get(2)->Count(), 1);

    forEachMutation(whole, [](const QByteArray &bytes) { (void)decodeReport(bytes); });
}
