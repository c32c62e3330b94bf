#include "testing/soak/soak.h"
#include "testing/support.h"

using testing::IsEmpty;

TEST(Soak, AMinuteOfMishapsLosesNothing)
{
    const soak::Outcome outcome = soak::run({});
    EXPECT_GT(outcome.pointsInFiles, 200);
    EXPECT_THAT(outcome.lostPoints, IsEmpty());
    EXPECT_THAT(outcome.doubledPoints, IsEmpty());
    EXPECT_THAT(outcome.pointsOutOfOrder, IsEmpty());
    EXPECT_THAT(outcome.lostStops, IsEmpty());
    EXPECT_THAT(outcome.damagedFiles, IsEmpty());
    EXPECT_THAT(outcome.crashes, IsEmpty());
    EXPECT_THAT(outcome.lostAlarms, IsEmpty());
    EXPECT_THAT(outcome.wrongTemperatures, IsEmpty());
    EXPECT_THAT(outcome.outdatedViewers, IsEmpty());
    EXPECT_THAT(outcome.neverCameAbout, IsEmpty());
}
