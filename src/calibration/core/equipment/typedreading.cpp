/*
 * Asks the operator for a meter reading and hands on a finite number, or nothing on Cancel. The
 * question is queued on the Sequence, and an invalid text queues an error message and then the
 * whole question again. For system type 0 a timer polls the channel's board while the question is
 * open.
 */
#include "calibration/core/equipment/typedreading.h"

#include "platform/texts/numbers.h"

namespace calibration {
namespace {

using namespace std::chrono_literals;
using Kind = TypedReading::Kind;
using platform::Button;

constexpr auto pingInterval = 1000ms;

QString captionOf(const Tester &tester, const TypedReading &reading)
{
    constexpr const char *kinds[] = {"Discharge", "Charge", "Shunt", "ECC", "ELC"};
    QString caption =
        QString("Channel: %1, %2").arg(tester.shownNumber(reading.channel)).arg(kinds[int(reading.kind)]);
    if (reading.range > 0)
        caption += QString(", Range: %1").arg(reading.range);
    return caption + QString(", %1").arg(reading.point);
}

QString promptOf(const TypedReading &reading)
{
    const QString prompt = "Enter Meter Reading";
    if (reading.kind != Kind::ECC)
        return prompt;
    return prompt + (reading.isInVolts ? " in Volts" : " in Amps");
}

} // namespace

void InputMeterReading(Session &session, Sequence &steps, const TypedReading &reading,
                       Take<std::optional<double>> take)
{
    // Shared, because the timer must outlive this call: the step that starts it and the answer's
    // callback hold it.
    const auto ping = std::make_shared<QTimer>();
    ping->callOnTimeout([&session, board = session.tester.boardOf(reading.channel)] {
        // A poll goes out only on an idle link, so that polls don't pile up behind slower
        // requests.
        if (session.link.isIdle())
            session.commands.poll(board, [](const Answer &) {});
    });
    // Started as a step, so that polling begins when the question's turn comes and not when it is
    // queued.
    if (session.tester.settings.SystemType == 0)
        steps.then([ping] { ping->start(pingInterval); });
    ask(steps,
        {.text = promptOf(reading),
         .title = captionOf(session.tester, reading),
         .buttons = {Button::Ok, Button::Cancel},
         .input = platform::localized(platform::formatGeneral(reading.setValue, 6))},
        [=, &session, &steps](const platform::Answer &answer) {
            ping->stop();
            const auto value = numberIn(answer.input);
            if (answer.button != Button::Ok)
                return take(std::nullopt);
            if (value && std::isfinite(*value))
                return take(value);
            ask(steps, {.text = "Invalid Value, try again", .severity = platform::Severity::Error});
            // Queued behind the error message, so that the new question follows it. It gets a
            // timer of its own; the old one is stopped.
            steps.then([=, &session, &steps] { InputMeterReading(session, steps, reading, take); });
        });
}

} // namespace calibration
