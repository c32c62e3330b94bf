#include "formation/windows/openings.h"

namespace formation {

const Openings &openings()
{
    static const Openings windows{
        .detail = {},
        .markChannels = {},
        .gradeEditor = {},
        .systemSetup = {},
    };
    return windows;
}

} // namespace formation
