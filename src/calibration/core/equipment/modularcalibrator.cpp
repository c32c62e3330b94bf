/*
 * Turns orders for the modular auto-calibrator and the voltage source into JSON requests queued on
 * a Sequence. A relay setup is a list of commands sent strictly one by one: each needs an "OK" in
 * its answer before the next leaves, and the first failure ends the list and goes to done. The
 * voltage source gets a single request and reports switching and a low battery through optional
 * callbacks.
 */
#include "calibration/core/equipment/modularcalibrator.h"

namespace calibration {

using namespace std::chrono_literals;

void ModularCalibrator::SetModAutoCal(Sequence &steps, const std::vector<Command> &commands, Done done)
{
    // The lambda is handed itself as self, so that an answer can queue the following command. It
    // copies commands and done, which are needed long after this method has returned, but holds
    // steps by reference, so steps must outlive the list.
    const auto sendFrom = [this, commands, done](const auto &self, Sequence &to, std::size_t index) -> void {
        if (index == commands.size())
            return done({});
        const Command command = commands[index];
        request(
            to, "TvkAutoCal", {{"FClass", command.function}, {"FNum", command.relay}},
            [](const QJsonObject &answer) { return answer["status"].toString().contains("OK"); },
            [=, &to](const Result<QJsonObject> &answer) {
                if (!answer)
                    return done(failure(answer.error()));
                to.pause(command.rest).then([=, &to] { self(self, to, index + 1); });
            });
    };
    steps.then([=, &steps] { sendFrom(sendFrom, steps, 0); });
}

void ModularCalibrator::connectShunt(Sequence &steps, int location, int position, bool hasSupply, Done done)
{
    // Callers count locations and positions from 1, the relays from 0: location 3, position 2
    // sends 2 and 1.
    SetModAutoCal(steps,
                  {{Path, 1, 100ms},
                   {Module1, location - 1},
                   {Position1, position - 1},
                   {Module2, location - 1, 100ms},
                   {Position2, position - 1},
                   {Supply, hasSupply}},
                  std::move(done));
}

void VoltageSource::SetVolt(Sequence &steps, double volts, Done done)
{
    steps.then([=, this] {
        if (volts != 0 && switched)
            switched(true);
    });
    request(
        steps, "TvkVoltage", {{"FClass", 1}, {"FNum", 0}, {"Vset", volts}},
        // What it says it gives doesn't matter: the meter measures that.
        [](const QJsonObject &answer) {
            return !answer.isEmpty() && !answer["status"].toString().contains("error", Qt::CaseInsensitive);
        },
        [=, this](const Result<QJsonObject> &answer) {
            // A failed request for 0 V leaves the last report standing, since the output may still
            // be on.
            if (answer && volts == 0 && switched)
                switched(false);
            if (answer && batteryIsLow
                && (*answer)["status"].toString().contains("battery", Qt::CaseInsensitive))
                batteryIsLow();
            done(answer.map([](const QJsonObject &) {}));
        });
}

} // namespace calibration
