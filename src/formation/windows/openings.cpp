/*
 * Gathers the functions that open the detail, channel marking, grade and system windows, so that a
 * caller needs no header of theirs.
 */
#include "formation/windows/openings.h"

#include "formation/windows/detail/chanmarkform.h"
#include "formation/windows/detail/detailform.h"
#include "formation/windows/setup/gradeeditform.h"
#include "formation/windows/setup/systemform.h"

namespace formation {

const Openings &openings()
{
    // Built at the first call and kept until the program ends.
    static const Openings windows{
        .detail = showDetail,
        .markChannels = [](Shell &shell, QWidget *parent, TrayPlace place,
                           Openings::Marks marks) { markChannels(shell, parent, place, marks); },
        .gradeEditor = editGrades,
        .systemSetup = showSystem,
    };
    return windows;
}

} // namespace formation
