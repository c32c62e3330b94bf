#include "formats/cyclerange.h"
#include "testing/support.h"

using formats::CycleRange;

TEST(CycleRange, HoldsWhatItsTextSays)
{
    struct Case {
        const char *text;
        std::vector<int> cycles; // of 0 to 31
    };
    const std::vector<int> each = [] {
        std::vector<int> cycles(32);
        std::iota(cycles.begin(), cycles.end(), 0);
        return cycles;
    }();
    for (const auto &[text, cycles] : {
             Case{"", each},
             Case{"ALL cycles", each},
             Case{"1 - 3, x7", {1, 2, 3, 7}},
             Case{"3-1,7-", {3, 7}},
             Case{"-3", {0, 1, 2, 3}},
             Case{",5", {0, 5}},
             Case{"10*", {10, 20, 30}},
             Case{"10*3", {3, 10, 20, 30}},
             Case{"10*,15*", {10, 15, 20, 30}},
             Case{"5,7,30*", {5, 7, 30}},
             Case{"1-4*", {1, 2, 3, 4}},
             Case{"*", {}},
             Case{"0*,*,2", {2}},
             Case{"29-99999999999999999999999", {29, 30, 31}},
             Case{"none", {}},
         }) {
        const CycleRange range{QString(text)};
        std::vector<int> held;
        std::ranges::copy_if(each, std::back_inserter(held), [&](int cycle) { return range.holds(cycle); });
        EXPECT_EQ(held, cycles) << text;
    }
    EXPECT_FALSE(CycleRange(u"1*").holds(1));
}

TEST(CycleRange, SpansWhatLiesBetweenItsItems)
{
    const CycleRange range(u"1-10,20-30");
    EXPECT_TRUE(range.spans(15));
    EXPECT_FALSE(range.spans(31));
    EXPECT_TRUE(CycleRange(u"5*").spans(7));
    EXPECT_FALSE(CycleRange(u"5*").spans(1));
    EXPECT_FALSE(CycleRange(u"8").spans(7));
}
