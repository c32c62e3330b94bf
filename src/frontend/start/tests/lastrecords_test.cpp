#include "frontend/start/archive/lastrecords.h"
#include "frontend/start/tests/desk.h"
#include "records/dataheader.h"

namespace {

using namespace frontend;
using namespace records;
using namespace test;
using platform::bytesOf;

// One section with a channel of 10 A charge and 5 A discharge, and ticks of 10 ms.
QByteArray fileWith(const std::vector<chInfoType> &records)
{
    constexpr i32 channelAt = 1 + sizeof(HeaderType), boardAt = channelAt + sizeof(ChParm);
    QByteArray file;
    file.append(bytesOf(HeaderType{
        .ChDataPtr = channelAt, .dataPtr = boardAt + i32(sizeof(BrdTypeStruct)), .brdPtr = boardAt}));
    file.append(bytesOf(ChParm{.chg = {.Imax = 10}, .dis = {.Imax = 5}, .maxV = 5}));
    file.append(bytesOf(BrdTypeStruct{.brdType = 1, .activeChan = 7, .minorTic = 1250}));
    for (const chInfoType &record : records)
        file.append(bytesOf(dtType{.chInfo = record}));
    return file;
}

using LastRecords = Desk;

TEST_F(LastRecords, AreFoundBehindDetailsAndATornEnd)
{
    lab.bind();
    for (const auto &[last, firstListed] : {std::pair{100, 0}, {109, 101}, {150, 131}}) {
        std::vector<chInfoType> records;
        for (int number = 100; number <= last; ++number)
            records.insert(records.end(), {{.Rec_Number = number}, {.RF1 = extensionChunkBit}});
        const QString path = putFile(archiveFolder + "Cell.001", fileWith(records) + QByteArray(100, 1));
        const auto listed = must(start::readLastRecords(path, 20));
        ASSERT_EQ(std::ssize(listed), firstListed ? last - firstListed + 1 : 0);
        if (firstListed) {
            EXPECT_EQ(listed.front().number, firstListed);
        }
    }
}

TEST_F(LastRecords, ShowTheirValuesByMode)
{
    lab.bind();
    constexpr i64 hourAtFullScale = 65535LL * 360000;
    const auto in = [](u8 mode, u8 code = 0, u8 flags = 0) {
        return chInfoType{.RF1 = mode,
                          .RF2 = code,
                          .cycle = i32(0x80000007),
                          .current = 65535,
                          .test_time = 150,
                          .amp_ticks = hourAtFullScale,
                          .Flags1 = flags};
    };
    const QString path = putFile(archiveFolder + "Cell.001",
                                 fileWith({{}, in(1), in(30), in(2), in(12), in(26, 0, 4), in(26, 193)}));
    QStringList rows;
    for (const start::ListedRecord &r : must(start::readLastRecords(path, 20)))
        rows << r.modeLetters
                    + QString::asprintf(" %d %.3g s %.3g A %.3g Ah", r.cycle, r.testTime, r.current,
                                        r.capacity);
    EXPECT_THAT(rows,
                testing::ElementsAre("C 7 1.5 s 10 A 10 Ah", "P 7 1.5 s 0 A 10 Ah", "D 7 1.5 s 5 A 5 Ah",
                                     "P 7 1.5 s 0 A 5 Ah", "EDA 7 1.5 s 0 A 5 Ah", "O 7 1.5 s 0 A 5 Ah"));
}

} // namespace
