#include "formats/tests/indexed/indexedfile.h"
#include "formats/tests/legacy/legacyfile.h"
#include "formats/tests/ng/ngfile.h"
#include "platform/files/files.h"
#include "viewer/tests/gridtexts.h"

using namespace viewer;
using namespace test;
using legacy::FileBuilder;

namespace {

class Refresh : public testing::Test
{
protected:
    Refresh()
    {
        request.ShowLostRec = true;
        putFile(request.FileName, {});
    }

    // In place, as the tester writes.
    void write(const QByteArray &content) const
    {
        auto file = must(platform::File::open(request.FileName, platform::File::Mode::Update));
        must(file.writeAt(0, content));
        must(file.truncate(content.size()));
    }

    GridPtr expectLikeFresh(const QByteArray &content)
    {
        write(content);
        const Result<GridPtr> fresh = GridLoader().LoadRecordsIntoGrid(request),
                              kept = loader.LoadRecordsIntoGrid(request);
        EXPECT_EQ(kept.map(rowsOf), fresh.map(rowsOf)) << "at " << content.size() << " bytes";
        return kept.value_or(nullptr);
    }

    LoadRequest request =
        showing("C:\\T.001", {entry::RecordNum, entry::CycleC, entry::Mode, entry::TestTime,
                              entry::SubRoutine, entry::Loop, entry::ESR, entry::FirstVar, entry::AUX});
    GridLoader loader;
};

TEST_F(Refresh, EqualsAFreshLoadWhereverTheFileEnds)
{
    FileBuilder legacyFile({.steps = {{"Dischrge"}, {"  Rest  "}}});
    for (int number = 1; number <= 3;
         ++number) // without a charge, the last section counts cycles in its own way
        legacyFile.add({.number = number, .mode = 2, .cycle = number});
    legacyFile.add({.number = 4, .extension = legacy::entry(3, QByteArray(300, 'A'))});
    legacyFile.section({.subLevel = 1, .steps = {{" Charge "}}, .auxInputs = QByteArray(77, 0)});
    for (int number = 5; number <= 9; ++number) // a spectrum
        legacyFile.add({.number = number, .mode = 26, .seconds = double(number), .kind = 4});
    legacyFile.records(10, 11).returnTo(0).records(12, 13);
    const QByteArray ngFile =
        NgFile().points(1, 2).point({.number = 3, .items = item(3, Image(200))}).section().points(4, 6);
    const QByteArray indexedFile = IndexedBytes().points(1, 3).summary(3).points(4, 5).restart().points(6, 8);

    for (const QByteArray &whole : {legacyFile.bytes, ngFile, indexedFile}) {
        for (qsizetype size = 0; size < whole.size() && !HasFailure(); size += whole.size() > 9000 ? 131 : 23)
            expectLikeFresh(whole.first(size));
        EXPECT_GE(expectLikeFresh(whole)->rows.size(), 6);
    }
}

TEST_F(Refresh, ReadsOnlyWhatIsNew)
{
    FileBuilder file;
    const int edition = expectLikeFresh(file.records(1, 5).bytes)->edition;
    EXPECT_EQ(expectLikeFresh(file.records(6, 9).bytes)->edition, edition);
    EXPECT_EQ(expectLikeFresh(file.section({.subLevel = 1}).records(10, 14).bytes)->edition, edition);
    request.columns.catalogue[entry::TestTime].Units = 1;
    EXPECT_EQ(expectLikeFresh(file.returnTo(0).records(15, 16).bytes)->edition, edition);
}

TEST_F(Refresh, NoticesAFileThatWasCutAndHasGrownAgain)
{
    FileBuilder file;
    expectLikeFresh(FileBuilder(file.records(1, 3)).records(4, 8).bytes);
    for (int number = 4; number <= 12; ++number)
        file.add({.number = number, .mode = 2, .seconds = 1000.0 + number});
    EXPECT_EQ(expectLikeFresh(file.bytes)->recordAt(3).Mode, 2);
}

TEST_F(Refresh, GoesOnWhereALoadWasGivenUp)
{
    write(FileBuilder().records(1, 9000).bytes);
    const GridPtr part = must(loader.LoadRecordsIntoGrid(request, [] { return false; }));
    EXPECT_FALSE(part->complete);
    const GridPtr whole = must(loader.LoadRecordsIntoGrid(request));
    EXPECT_EQ(std::tuple(whole->edition, whole->rows.size(), whole->recordAt(8999).RecNum),
              std::tuple(part->edition, 9000, 9000));
    EXPECT_LT(part->rows.size(), 9000);
}

} // namespace
