#pragma once

#include "records/numbers.h"

namespace records {

// Whether `now`, a later status or look, is still of the step's visit that `last` tells of. Or else the
// channel has left it and come back since.
bool isSameVisit(const auto &last, const auto &now)
{
    const auto begin = i64(now.test_time) - i64(now.step_time);
    return now.Step == last.Step
           && (begin < i64(last.test_time) || begin == i64(last.test_time) - i64(last.step_time));
}

} // namespace records
