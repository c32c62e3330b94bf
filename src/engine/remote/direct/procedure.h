#pragma once

#include "engine/start/compiler/target.h"
#include "platform/result.h"
#include "records/forward.h"

// The procedure behind the direct mode: a rest, a charge and a discharge step for each range, another rest
// and the end. Steps count from 1.
namespace engine::remote {

using SetPoint = records::remote::TAsSetOutputDirectMode;

inline constexpr int stepsBeforeEnd = 10;

// A data point after so many seconds, volts and amperes; 0 for none.
struct DirectReports {
    float DataTime = 0, DataV = 0, DataI = 0;
};

// The step for the set point's direction and range. A range outside 1 to 4 is 4.
int DirectModeOpStep(const SetPoint &point);

// The quantity that the steps control and those that they limit, as the letters R, P, I and V.
QString DirectModeLimits(const start::CompileTarget &target, const SetPoint &point);
// Those of the procedure that the channel runs.
QString limitsOfLoaded(int channel);

// A discharge with -2 A must not run with all that the channel has. Only -1 is none, where the power or the
// resistance limits what flows, or the voltage of a charge. `limits` are those of the channel's steps.
bool isCurrentClear(const start::CompileTarget &target, const SetPoint &point, const QString &limits);

// Gives the file's name in the procedure folder.
Result<QString> BuildDirectModeProcedure(int channel, const start::CompileTarget &target,
                                         const SetPoint &point, const DirectReports &reports);

// The compiled step with the set point's values, for the quantities in `limits`. A current or voltage that
// the channel can hold counts also where the start had none.
records::dlAlgParam withSetPoint(records::dlAlgParam step, const start::CompileTarget &target,
                                 const SetPoint &point, const QString &limits);

} // namespace engine::remote
