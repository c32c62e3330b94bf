#include "datastore/locate.h"
#include "formats/datafile/indexed/indexedrecords.h"
#include "formats/datafile/readdatafile.h"
#include "formats/tests/indexed/indexedfile.h"
#include "formats/tests/ng/ngfile.h"
#include "platform/files/files.h"
#include "testing/support.h"

using namespace datastore;
using namespace test;

namespace {

TEST(LocateDataFile, FollowsOnlyItsOwnTest)
{
    const auto startedAt = [](double start) -> QByteArray {
        return IndexedBytes()
            .field<double>(offsetof(formats::indexed::TIndexHdr, StartDateTime), start)
            .points(1, 2);
    };
    const QString active = "C:\\Lab\\Active\\B001\\T.130", archived = "C:\\Lab\\Archive\\T(1).130";
    putFile("C:\\Lab\\Archive\\T.130", startedAt(45000));
    putFile("C:\\Lab\\Active\\T.001", startedAt(45002));
    EXPECT_EQ(LocateDataFile(active, 45001).error(), "T.130 no longer exists in Active or Archive folder.");

    putFile(active, startedAt(45003));
    EXPECT_EQ(LocateDataFile(active, 45001), active) << "for the caller to show under its own header";
    putFile(archived, startedAt(45001));
    EXPECT_EQ(LocateDataFile(active, 45001), archived);
    must(platform::moveFile(archived, "C:\\Lab\\Active\\B001\\T(1).131"));
    EXPECT_EQ(LocateDataFile(archived, 45001), QString("C:\\Lab\\Active\\B001\\T(1).131"));

    const QString formerPass = "C:\\Lab\\Archive\\T(1)_000.130";
    must(platform::moveFile("C:\\Lab\\Active\\B001\\T(1).131", formerPass));
    putFile(archived, startedAt(45004));
    EXPECT_EQ(LocateDataFile(archived, 45001), formerPass);
    const QString passBeyondThousand = "C:\\Lab\\Archive\\T(1)_1041.130";
    must(platform::moveFile(formerPass, passBeyondThousand));
    EXPECT_EQ(LocateDataFile(archived, 45001), passBeyondThousand);
    must(platform::removeFile(passBeyondThousand));
    EXPECT_EQ(LocateDataFile(archived, 45001), archived);
    EXPECT_FALSE(LocateTest(archived, 45001));
    EXPECT_EQ(LocateTest(archived, 45004), archived);
    putFile(archived, "damaged");
    EXPECT_EQ(LocateTest(archived, 45001), archived) << "for its reader to tell";

    must(platform::removeFile(active));
    EXPECT_EQ(LocateDataFile(active, {}), QString("C:\\Lab\\Archive\\T.130"));
}

TEST(LocateTest, FindsATestThatWasOpenedBeforeItsFirstRecord)
{
    const QString path = "C:\\Lab\\Active\\T.130";
    constexpr int startOfChannel = 18;
    // Its header tells another time than its first record.
    const NgSection begun{.chanData = Image(512).put<double>(startOfChannel, sampleDate)};
    const auto openedWith = [&](const QByteArray &content) {
        formats::TReadDataFile reader(putFile(path, content));
        const double start = startOfTest(reader);
        return start == 0 ? std::nullopt : std::optional(start);
    };
    const std::optional<double> start = openedWith(NgFile(begun));
    EXPECT_EQ(openedWith(NgFile(begun).points(1, 2)), sampleDate + 1);
    EXPECT_EQ(LocateTest(path, start), path);

    EXPECT_EQ(openedWith(IndexedBytes().field<double>(offsetof(formats::indexed::TIndexHdr, StartDateTime),
                                                      sampleDate)),
              sampleDate)
        << "the next pass of its regime is another test";
}

} // namespace
