#include "formats/typedlist.h"
#include "testing/support.h"

using formats::checkTypedList;
using formats::Listed;

TEST(TypedList, IsRefusedWhereItsReadersTakeItForAnother)
{
    for (const char *list : {"1-4;7", "1 2", "1.3", "1–3", "all but 12", "7-4", "7 - 4", "1-4-7", "2, -3 - 7",
                             "1-4-", "12,480-13,020", "۳-۵"}) {
        for (const Listed listed : {Listed::Channels, Listed::Records, Listed::Cycles})
            EXPECT_FALSE(checkTypedList(list, listed)) << list;
    }
    for (const char *list : {"", "All", " 1 - 4, 7", "-3", "7-", "3, x7", "101-104,105-108,110", "5,100-200",
                             "1-1200,480", "1-5, 100"}) {
        for (const Listed listed : {Listed::Channels, Listed::Records, Listed::Cycles})
            EXPECT_TRUE(checkTypedList(list, listed)) << list;
    }
}

TEST(TypedList, MayHaveStepsOfCyclesButNoThousands)
{
    for (const char *list : {"5*3", "5*,15*", "1-10, 50*", "1-5,100*", "1-200,100*", "1-10,100,200"})
        EXPECT_TRUE(checkTypedList(list, Listed::Cycles)) << list;
    EXPECT_FALSE(checkTypedList("5*3", Listed::Records));
    for (const char *list : {"412,480-513,620", "1-12,480"})
        EXPECT_FALSE(checkTypedList(list, Listed::Records)) << list;
    for (const char *list : {"1-1,200", "1-5,000", "3, 1,000 - 1,200"}) {
        EXPECT_FALSE(checkTypedList(list, Listed::Records)) << list;
        EXPECT_FALSE(checkTypedList(list, Listed::Cycles)) << list;
    }
    EXPECT_TRUE(checkTypedList("1-12,480"));
}
