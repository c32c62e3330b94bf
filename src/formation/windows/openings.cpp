#include "formation/windows/openings.h"

#include "formation/windows/detail/chanmarkform.h"
#include "formation/windows/detail/detailform.h"
#include "formation/windows/setup/gradeeditform.h"
#include "formation/windows/setup/systemform.h"

namespace formation {

const Openings &openings()
{
    static const Openings windows{
        .detail = showDetail,
        .markChannels = markChannels,
        .gradeEditor = editGrades,
        .systemSetup = showSystem,
    };
    return windows;
}

} // namespace formation
