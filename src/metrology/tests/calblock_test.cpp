/*
 * Compares the words of a calibration block with values worked out by hand, each at its byte
 * offset, so that both the scaling and the layout of the record are pinned down. Further checks
 * cover the power safety block, safe voltages outside the span and a channel without a span.
 */
#include "metrology/calblock.h"

#include "platform/bytes.h"
#include "records/boardmessage.h"
#include "records/channel.h"
#include "records/position.h"
#include "testing/support.h"

namespace metrology {
namespace {

using namespace records;

QByteArray blockOf(const TVBChParm &channel)
{
    // The temporary records live until the end of the full expression, so the references in
    // CalibrationSource hold while the block is built. System type 0 means a current divisor of 2.
    return platform::bytesOf(
               BuildCalMessage({0, channel, {.eccoffset = 100}, {.RAttn = 3}, {.EndCycle = 16}}))
        .toByteArray();
}

TEST(CalibrationBlock, ScalesEachValueIntoItsPlace)
{
    const TVBChParm channel{.chg = {.Islope3 = 1.5,
                                    .Ioffset3 = -100,
                                    .Ioffset = 3,
                                    .Vsafe = 4,
                                    .Vslope = 1,
                                    .Voffset = 8,
                                    .Ratio1 = 100.25,
                                    .Ratio2 = 25,
                                    .Ratio3 = 2,
                                    .Ratio4 = 1},
                            .dis = {.Islope1 = 0.5, .Vsafe = -3, .Vslope = 0.25, .Voffset = -8},
                            .minV = -5,
                            .maxV = 5};
    const QByteArray block = blockOf(channel);
    // Each pair is a byte offset and its word. At 12 stands (4 + 5) / 10 × 65535, rounded to
    // 58982; at 48 the offset -100 as 50 + 32768; at 50 the slope 1.5 / 2 × 65536 = 49152. The
    // 32768 at 66 is a current slope left at 0, which is sent as 1.
    const std::pair<int, int> words[] = {{0, 50},     {2, 32768},  {8, 32768},  {12, 58982}, {14, 13107},
                                         {16, 100},   {18, 16384}, {20, 50},    {22, 8192},  {24, 4},
                                         {26, 655},   {28, 1},     {32, 16},    {36, 3},     {48, 32818},
                                         {50, 49152}, {52, 4},     {54, 32768}, {60, 32772}, {62, 8192},
                                         {66, 32768}, {90, 16384}, {96, 2},     {110, 8192}};
    for (const auto &[offset, word] : words)
        EXPECT_EQ(platform::valueAt<quint16>(block, offset), word) << offset;

    EXPECT_THAT(powerSafetyBlock({.minV = -2, .maxV = 6}),
                testing::ElementsAre(0xFFFFFF, 0x7FFF0000, 8388608, 0x7FFF0000));
}

TEST(CalibrationBlock, ASafeVoltageBeyondTheScaleDoesNotWrap)
{
    const QByteArray block = blockOf({.chg = {.Vsafe = 5.5}, .dis = {.Vsafe = -0.5}, .maxV = 5});
    // 5.5 V is held at the top of the span and -0.5 V at its bottom.
    EXPECT_EQ(block.sliced(12, 4), QByteArray::fromHex("ffff0000"));
    // Both ends of the span are 0 here, so the block stays empty despite the safe voltage.
    EXPECT_EQ(blockOf({.chg = {.Vsafe = 5}}), QByteArray(128, 0));
}

} // namespace
} // namespace metrology
