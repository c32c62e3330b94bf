#pragma once

#include "engine/base/neighbours/exec.h"
#include "engine/base/timing/clocks.h"

namespace engine::link {

// How long the PC's part of the steps takes, in microseconds.
class StepTime
{
public:
    qint64 took() const { return base::PerfCounterUs() - m_start; }
    // Without the laboratory's libraries, which are no fault of ours.
    qint64 tookByItself() const { return took() - (inLibraries() - m_inLibrariesBefore); }

private:
    static qint64 inLibraries()
    {
        return neighbours::exec().timeInLibraries() / std::chrono::microseconds(1);
    }

    const qint64 m_start = base::PerfCounterUs(), m_inLibrariesBefore = inLibraries();
};

} // namespace engine::link
