#include "calibration/core/equipment/haltrun.h"

namespace calibration {

void haltRun(Session &session, Sequence &steps, const std::vector<int> &channels, Done done)
{
    steps.clear();
    session.link.clear(); // an order that is still to be sent would switch an output on again
    session.output.restart();
    const auto outcome = std::make_shared<Result<void>>();
    const Done note = [outcome](const Result<void> &halted) {
        if (*outcome)
            *outcome = halted;
    };
    for (const int channel : channels)
        await<Result<void>>(
            steps, [&session, channel](const Done &stopped) { session.commands.stop(channel, stopped); },
            note);
    session.equipment.rest(steps, note);
    if (session.meter.IsOpen())
        session.meter.SetMeterLocal(steps);
    steps.then([outcome, done = std::move(done)] { done(*outcome); });
}

} // namespace calibration
