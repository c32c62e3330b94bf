/*
 * Checks byte by byte the converters between the packed records and the front end's wider ones.
 * Each test lists as stretches which bytes of the two layouts belong together. expectCarried()
 * fills source and target with different noise, works out from the stretches what the target has
 * to become, runs the converter and compares the whole record. A converter thus fails by missing a
 * byte as well as by touching one outside the stretches, such as padding or a spare. Whoever
 * changes a layout has to change its table here too.
 */
#include "platform/bytes.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/initialdata.h"
#include "records/layouts.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/status.h"
#include "testing/support.h"

#include <random>

using namespace records;

namespace {

// Bytes that lie together in both layouts; of a text, each character is two bytes in the front end's.
struct Stretch {
    int packed, frontEnd, length;
    bool text = false;
};
using Stretches = std::vector<Stretch>;
constexpr bool text = true;

template<typename T>
std::unique_ptr<T> noise(unsigned seed)
{
    auto record = std::make_unique<T>();
    // Written over the bytes and not the members, so that padding gets noise as well. A fixed seed
    // gives the same bytes in each run.
    std::ranges::generate(platform::writableBytesOf(*record), std::mt19937(seed));
    return record;
}

// The stretches arrive and not a byte beside them changes.
template<typename From, typename To>
void expectCarried(void (*convert)(const From &, To &), const Stretches &stretches)
{
    // The front end's record is the larger one, as it has padding and two-byte characters, so the
    // sizes tell the direction: VBchInfoType has 268 bytes, chInfoType 256.
    constexpr bool toPacked = sizeof(To) < sizeof(From);
    // With one seed for both, bytes at equal offsets would agree even if the converter never
    // copied them.
    const auto from = noise<From>(1);
    const auto to = noise<To>(2);
    const QByteArrayView source = platform::bytesOf(*from);
    QByteArray expected = platform::bytesOf(*to).toByteArray();
    for (const Stretch &stretch : stretches) {
        for (int i = 0; i < stretch.length; ++i) {
            const int packed = stretch.packed + i;
            const int frontEnd = stretch.frontEnd + (stretch.text ? 2 * i : i);
            // Of a character in the front end's record only the low byte is carried into the
            // packed one; the noise in its high byte must not matter.
            expected[toPacked ? packed : frontEnd] = source[toPacked ? frontEnd : packed];
            if (stretch.text && !toPacked)
                expected[frontEnd + 1] = 0;
        }
    }
    convert(*from, *to);
    const QByteArrayView actual = platform::bytesOf(*to);
    const auto difference = std::ranges::mismatch(actual, expected).in1;
    // Without a difference the mismatch lies at the end, which equals the size. Otherwise the
    // failure prints the offset of the first wrong byte.
    EXPECT_EQ(difference - actual.begin(), actual.size()) << "first wrong byte of " << typeid(To).name();
}

// clang-format off

TEST(Layouts, StatusRecord)
{
    // The gaps matter too: LastFlow at byte 3 of the front end's record, SpareX and SpareByte are
    // in no stretch, so the converters must leave them as they were.
    const Stretches stretches{{0, 0, 3}, {3, 4, 5}, {8, 10, 5}, {13, 16, 161}, {174, 180, 54}, {228, 236, 18},
                              {250, 260, 4}, {255, 265, 1}};
    expectCarried(PackStatusRecord, stretches);
    // This converter takes its target first, so a lambda swaps the arguments. The plus turns it
    // into a function pointer, from which the template can deduce both record types.
    expectCarried(+[](const chInfoType &from, VBchInfoType &to) { UnpackStatusRecord(to, from); }, stretches);
}

TEST(Layouts, PositionRecords)
{
    const Stretches position{
        {0, 0, 4}, {5, 6, 2}, {7, 8, 12, text}, {19, 32, 2}, {21, 36, 36}, {57, 72, 82, text}, {139, 236, 8},
        {147, 244, 2, text}, {150, 252, 26}, {176, 278, 38, text}, {214, 356, 4}, {218, 360, 2, text},
        {220, 364, 4}, {224, 368, 43, text}, {267, 456, 2108}};
    // One table serves both directions, since expectCarried() finds out by itself which side is
    // packed.
    expectCarried(PositionDataFromVB, position);
    expectCarried(PositionDataToVB, position);

    const Stretches extension{{0, 0, 105, text}, {105, 210, 48}, {153, 260, 68}, {222, 328, 9}};
    expectCarried(PositionDataExtFromVB, extension);
    expectCarried(PositionDataExtToVB, extension);
}

TEST(Layouts, ChannelAndBoardRecords)
{
    expectCarried(ChParmFromVB, {{0, 0, 2}, {2, 4, 328}});
    expectCarried(BrdTypeFromVB, {{0, 0, 3}, {3, 4, 3}, {6, 7, 8, text}, {14, 24, 4}, {18, 28, 4, text},
                                  {22, 36, 1}, {23, 38, 7}, {30, 46, 4}, {36, 52, 7}, {43, 60, 2}});
    // Packed bytes 116 to 133 are in no stretch, nor are 176 to 207 of the front end's record.
    expectCarried(ExtParamFromVB, {{0, 0, 2}, {2, 4, 24}, {26, 28, 54, text}, {80, 136, 2}, {82, 140, 18},
                                   {100, 160, 16}, {134, 208, 4}});
}

TEST(Layouts, AuxiliaryBoard)
{
    Stretches stretches;
    for (int panel = 0; panel < 9; ++panel) {
        // Both layouts start their panels at byte 8 and differ in the stride. The 44 bytes after
        // the inputs follow from the sizes: 2 + 16 × 77 = 1234 and 4 + 16 × 116 = 1860.
        const int packed = 8 + 1311 * panel, frontEnd = 8 + 1940 * panel;
        stretches.insert(stretches.end(), {{packed, frontEnd, 2}, {packed + 1234, frontEnd + 1860, 44}});
        for (int input = 0; input < 16; ++input) {
            // For input 1 of panel 0 this gives 8 + 2 + 77 = 87 and 8 + 4 + 116 = 128.
            const int p = packed + 2 + 77 * input, f = frontEnd + 4 + 116 * input;
            stretches.insert(stretches.end(), {{p, f, 2}, {p + 2, f + 4, 12}, {p + 14, f + 16, 3, text},
                                               {p + 17, f + 24, 20}, {p + 37, f + 44, 32, text}, {p + 71, f + 108, 6}});
        }
    }
    expectCarried(AiBoardFromVB, stretches);
}

TEST(Layouts, InitialData)
{
    expectCarried(Initial2DataFromVB, {{0, 0, 4}, {4, 4, 256, text}, {260, 516, 4}, {264, 520, 25, text},
                                       {289, 572, 12}, {301, 584, 300, text}, {601, 1184, 8}});
    expectCarried(Initial3DataFromVB, {{0, 0, 4}, {4, 4, 316, text}, {320, 636, 8}, {328, 644, 60, text}, {388, 764, 28}});
    // Differs from the record before it in the second text, 80 characters instead of 60, and in
    // the length of the tail. The tail starts at 328 + 80 = 408 and 644 + 2 × 80 = 804.
    expectCarried(Initial5DataFromVB, {{0, 0, 4}, {4, 4, 316, text}, {320, 636, 8}, {328, 644, 80, text}, {408, 804, 20}});
    expectCarried(Initial6DataFromVB, {{0, 0, 4}, {4, 4, 296, text}, {300, 596, 8}});
    expectCarried(Initial7DataFromVB, {{0, 0, 4}, {4, 4, 296, text}, {300, 596, 24}});
    expectCarried(Initial11DataFromVB, {{0, 0, 4}, {4, 4, 150, text}, {154, 304, 8}, {162, 312, 50, text},
                                        {212, 412, 10}, {222, 422, 50, text}});
}

// clang-format on

} // namespace
