/*
 * Drives the relay auto-calibrator by writing bytes to its two ports through the board link. A
 * setup is first built as a list of port writes by latch, then PortOutput sends them one at a time
 * with the pause that each asks for. Both ways of connecting go through connect, which reports the
 * switching on beforehand, while rest reports it off after its writes have gone out.
 */
#include "calibration/core/equipment/relaycalibrator.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using Output = RelayCalibrator::Output;
using Outputs = std::vector<Output>;
using enum RelayCalibrator::Port;

constexpr int boardNumber = 60;
constexpr quint8 portCommand = 64;
constexpr auto switchingTime = 125ms;

// A byte reaches its register by a pair of writes to the control port.
enum Register { Connection = 2, Mode = 6, Source = 10, Path = 14 };

void latch(Outputs &outputs, Register to, int value, std::chrono::milliseconds rest = 25ms)
{
    // The byte must stand on the data port before the control port gets the register number and
    // then that number plus 1. Mode with 128 becomes 888: 128, 890: 6, 890: 7. The first two
    // writes keep the default pause of 25 ms; rest applies after the third.
    outputs.insert(outputs.end(), {{Data, value}, {Control, to}, {Control, to + 1, rest}});
}

int positionCode(int position)
{
    constexpr int positions = 8;
    // Shifts by 3 and wraps within 8: position 1 gives 4, position 5 gives 0 and position 8 gives
    // 3.
    return (position + 3) % positions;
}

} // namespace

void RelayCalibrator::PortOutput(Sequence &steps, const Outputs &outputs, Done done)
{
    const auto sendFrom = [this, outputs, done](const auto &self, Sequence &to, std::size_t index) -> void {
        if (index == outputs.size())
            return done({});
        const Output output = outputs[index];
        await<Answer>(
            to,
            [this, output](const auto &answered) {
                boards::MsgType message = boards::boardRequest(boardNumber, portCommand);
                boards::put<quint16>(message, boards::parametersOffset, output.port);
                boards::put<quint8>(message, boards::parametersOffset + 2, quint8(output.value));
                // As no reply will come, one attempt with the shortest wait is enough, and its
                // time-out counts as sent.
                m_link.send({.message = message, .wait = 1ms, .attempts = 1, .answered = answered});
                if (sent)
                    sent(QString("%1: %2").arg(output.port).arg(output.value));
            },
            [=, &to](const Answer &answer) {
                if (answer.outcome == boards::Outcome::TransmitFailed)
                    return done(failure("Nothing could be sent to the AutoCalibrator. It needs the network "
                                        "adapter that is set under \"Set net adapter\"."));
                to.pause(output.rest).then([=, &to] { self(self, to, index + 1); });
            });
    };
    steps.then([=, &steps] { sendFrom(sendFrom, steps, 0); });
}

void RelayCalibrator::prepare(Sequence &steps, Done done)
{
    Outputs outputs;
    latch(outputs, Connection, 128, switchingTime);
    latch(outputs, Mode, 128);
    PortOutput(steps, outputs, std::move(done));
}

void RelayCalibrator::connect(Sequence &steps, const Outputs &outputs, Done done)
{
    steps.then([this] {
        if (switched)
            switched(true);
    });
    PortOutput(steps, outputs, std::move(done));
}

void RelayCalibrator::connectShunt(Sequence &steps, int shunt, int position, bool hasSupply, Done done)
{
    constexpr int shunts = 4, shuntStep = 8;
    Outputs outputs;
    latch(outputs, Mode, 128, switchingTime);
    // Shunt 1 at position 1 gives (4 - 1) * 8 + 4 = 28; shunt 4 adds nothing to the position code.
    latch(outputs, Path, (shunts - shunt) * shuntStep + positionCode(position), switchingTime);
    latch(outputs, Connection, hasSupply ? 6 : 22);
    connect(steps, outputs, std::move(done));
}

void RelayCalibrator::connectSource(Sequence &steps, int position, double volts, Done done, bool hasSupply)
{
    // Maps -5 to 15 V onto the codes 0 to 255, clamping what lies outside: 0 V gives 5 * 12.756 =
    // 63.8, so 64. The source is latched first, so that its voltage is set before the connection
    // is made.
    constexpr double lowest = -5, highest = 15, codesPerVolt = 25500 / 1999.0;
    Outputs outputs;
    latch(outputs, Source, int(std::lrint((std::clamp(volts, lowest, highest) - lowest) * codesPerVolt)),
          switchingTime);
    latch(outputs, Path, positionCode(position), switchingTime);
    latch(outputs, Connection, hasSupply ? 11 : 27, switchingTime);
    connect(steps, outputs, std::move(done));
}

void RelayCalibrator::rest(Sequence &steps, Done done)
{
    Outputs outputs;
    latch(outputs, Connection, 0);
    PortOutput(steps, outputs, [this, done = std::move(done)](const Result<void> &rested) {
        // If a write couldn't be sent, the last report stays "on".
        if (rested && switched)
            switched(false);
        done(rested);
    });
}

} // namespace calibration
