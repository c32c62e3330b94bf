/*
 * Lays records end to end in memory, a discharge and a charge before 0 to 69 rests, and checks
 * that the charge is still found when looking back from the end of the file.
 */
#include "formats/datafile/lastflow.h"
#include "records/dataheader.h"
#include "testing/support.h"

namespace {

using namespace records;

TEST(LastFlow, IsFoundBehindARestOfAnyLength)
{
    for (int rests = 0; rests < 70; ++rests) {
        QByteArray bytes;
        const auto add = [&](Mode mode, int step, int stepBegin) {
            // The byte offset serves as the clock, so times rise from record to record and
            // step_time is the distance from stepBegin.
            const auto now = u64(bytes.size());
            bytes.append(platform::bytesOf(dtType{.chInfo = {.RF1 = u8(mode),
                                                             .Step = u8(step),
                                                             .test_time = now,
                                                             .step_time = now - u64(stepBegin)}}));
            if (rests % 2) // a chunk that continues it
                bytes.append(platform::bytesOf(dtType{.chInfo = {.RF1 = u8(extensionChunkBit | 2)}}));
        };
        add(Mode::Rest, 0, 0);
        add(Mode::Discharge, 1, 0);
        add(Mode::Charge, 2, 0);
        const int restBegin = int(bytes.size());
        for (int count = 0; count < rests; ++count)
            add(Mode::Rest, 3, restBegin);
        add(Mode::Suspended, 3, restBegin);

        const auto file = test::must(
            platform::File::open(test::putFile("C:\\Cell.001", bytes + "torn"), platform::File::Mode::Read));
        const HeaderType header{.dataPtr = 1};
        const auto before = [&](qint64 end) { return formats::lastFlowBefore(file, {&header, 1}, end); };
        // The 4 counts the torn bytes in.
        EXPECT_EQ(before(bytes.size() + 4), Mode::Charge) << rests;
        // Just the opening rest lies before this end, so there is no flow to find.
        EXPECT_EQ(before(qint64(sizeof(dtType))), Mode::Idle);
    }
}

} // namespace
