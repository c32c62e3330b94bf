#include "formation/windows/openings.h"

#include "formation/windows/detail/chanmarkform.h"
#include "formation/windows/detail/detailform.h"

namespace formation {

const Openings &openings()
{
    static const Openings windows{
        .detail = showDetail,
        .markChannels = markChannels,
        .gradeEditor = {},
        .systemSetup = {},
    };
    return windows;
}

} // namespace formation
