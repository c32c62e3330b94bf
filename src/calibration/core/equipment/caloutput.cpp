/*
 * Turns a current into a 16-bit drive order for one channel, as a step of the caller's sequence. A
 * board that was also driven by the previous call gets a single order. Otherwise the channel is
 * stopped and then driven twice with the same values, with a pause after the stop and after the
 * first drive. The board is remembered between calls until restart() forgets it.
 */
#include "calibration/core/equipment/caloutput.h"

#include "calibration/core/equipment/setpoints.h"

namespace calibration {

using namespace std::chrono_literals;

void CalOutput::SetCalOutput(Sequence &steps, int channel, bool charges, int range, double amperes, Done done,
                             ControlType control)
{
    constexpr double fullWord = 65535;
    constexpr auto settleTime = 2s;
    steps.then([=, this, &steps] {
        const double full = GetMaxCurrent(m_tester, channel, range, charges);
        // With a full scale of 10 A, -2.5 A gives 0.25 * 65535 = 16383.75, rounded to 16384.
        const double word = std::nearbyint(std::abs(amperes) / full * fullWord);
        // Negated comparisons also catch a NaN, so no such value reaches the cast to quint32.
        if (!(full > 0) || !(word <= fullWord))
            return done(failure(QString("Channel %1 can't give %2 A in range %3, whose full scale is %4 A.")
                                    .arg(m_tester.shownNumber(channel))
                                    .arg(amperes)
                                    .arg(range)
                                    .arg(full)));
        const auto drive = [=, this, &steps](const Done &driven) {
            await<Result<void>>(
                steps,
                [=, this](const Done &answered) {
                    m_commands.drive(channel, {charges, control, range, quint32(word), true}, answered);
                },
                driven);
        };
        const int board = m_tester.boardOf(channel);
        // After restart() m_board is empty and equals no board, so the first order settles.
        if (std::exchange(m_board, board) == board)
            return drive(done);
        await<Result<void>>(
            steps, [=, this](const Done &answered) { m_commands.stop(channel, answered); },
            [=, &steps](const Result<void> &stopped) {
                if (!stopped)
                    return done(stopped);
                steps.pause(settleTime);
                drive([=, &steps](const Result<void> &driven) {
                    if (!driven)
                        return done(driven);
                    steps.pause(settleTime);
                    drive(done);
                });
            });
    });
}

} // namespace calibration
