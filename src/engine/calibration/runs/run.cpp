#include "engine/calibration/runs/run.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "engine/calibration/places.h"
#include "platform/question.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"

namespace engine::calibration {

using namespace std::chrono_literals;

Run::Run(Station &station, const char *abortedText) : m_station(station), m_abortedText(abortedText)
{
    station.prompts.hide();
    station.readings.start();
}

Run::~Run()
{
    cancel();
}

void Run::then(std::function<void()> step)
{
    m_steps.then([this, step = std::move(step)] {
        if (!runReported(Place::RunStep, step))
            abort("The event log tells of the error.");
    });
}

void Run::until(std::function<bool()> condition)
{
    m_steps.until([this, condition = std::move(condition)] {
        bool isMet = false;
        if (m_station.prompts.wasCancelled())
            abort();
        else if (m_station.readings.hasMeterFailed())
            abort("The meter gave no valid reading five times in a row. Check its connection and its range.");
        else if (m_isDriving && m_station.readings.hasBoardFailed())
            abort("The board gives no readings of this channel. Check the board.");
        else if (const Result<void> driven = m_isDriving ? checkStillDriven(channel()) : Result<void>();
                 !driven)
            abort(driven.error());
        else if (!runReported(Place::RunStep, [&] { isMet = condition(); }))
            abort("The event log tells of the error.");
        return isMet;
    });
}

void Run::confirm(const platform::Message &message)
{
    const auto question = std::make_shared<platform::Question>(); // the last step owns it
    const auto given = std::make_shared<std::optional<platform::Button>>();
    then([=] { question->ask(message, [=](const platform::Answer &answer) { *given = answer.button; }); });
    until([=] { return given->has_value(); });
    then([=, this] {
        question->withdraw();
        if (*given != platform::Button::Ok)
            abort();
    });
}

void Run::connectMeter(const QString &address, bool hasSecondDisplay)
{
    metrology::MeterLink &meter = m_station.meter;
    const auto send = [&](const char *command) {
        then([&meter, command] { meter.SendMeterCommand(command); });
    };
    const auto giveUpUnless = [this](bool isThere) {
        if (!isThere) {
            base::ShowSafeMessage("Cannot connect to the meter");
            cancel();
        }
    };
    then([&meter, address] { meter.beginConnect(address); });
    until([&meter] { return !meter.isConnecting(); });
    then([=, &meter] { giveUpUnless(meter.isConnected()); });
    for (const char *command : {"SYST:BEEP", "*RST", "*CLS"}) {
        send(command);
        pause(200ms);
    }
    send("DISP:TEXT ' TREVIK'");
    if (hasSecondDisplay)
        send("DISP:WIND2:TEXT 'Calibrating....'");
    pause(1s);
    then([&meter] { meter.query("DISP:TEXT?", 500ms); });
    until([&meter] { return !meter.isWaiting(); });
    send("DISP:TEXT:CLE");
    if (hasSecondDisplay)
        send("DISP:WIND2:TEXT:CLE");
    then([=, &meter] { giveUpUnless(meter.reply().value_or(QString()).contains("TREVIK")); });
}

void Run::take()
{
    then([this] {
        const Result<void> taken = takeChannel(channel(), Driver::Run);
        m_holdsChannel = taken.has_value();
        if (!taken)
            end(taken.error());
    });
}

void Run::askForVoltageSource(double percent)
{
    confirm({.text = "Set voltage source to " + platform::formatMask(u"0.00", voltageAt(percent))
                     + " V and click OK when stabilized.",
             .severity = platform::Severity::Question});
}

void Run::awaitAverage(std::function<bool(const Average &)> isUsable)
{
    then([this] {
        m_station.prompts.showAveraging();
        m_station.readings.ResetReadings();
    });
    until([this, isUsable = std::move(isUsable)] {
        const std::optional<Average> &average = m_station.readings.average();
        if (!average || (isUsable && !isUsable(*average)))
            return false;
        m_average = *average;
        m_station.prompts.hide();
        return true;
    });
}

void Run::awaitValueAndAverage(const QString &prompt, const QString &preset)
{
    then([=, this] {
        m_station.readings.ResetReadings();
        m_station.prompts.askValue(prompt, preset);
        m_station.prompts.allowValue(false);
    });
    until([this] {
        const std::optional<Average> &average = m_station.readings.average();
        m_station.prompts.allowValue(average.has_value());
        m_average = average.value_or(m_average);
        m_value = m_station.prompts.value().value_or(0);
        return m_station.prompts.value().has_value();
    });
}

void Run::end(const QString &text)
{
    if (std::exchange(m_hasEnded, true))
        return;
    m_steps.clear();
    m_station.prompts.hide();
    m_station.readings.useMeter(nullptr);
    if (m_station.meter.isConnecting())
        m_station.meter.close();
    if (m_holdsChannel) {
        runReported(Place::RunStep, [this] { windUp(); });
        haltChannel(channel());
    }
    m_steps.until([this] { return !isBeingHalted(channel()); }).then([text] {
        if (!text.isEmpty())
            platform::notify({text});
    });
}

void Run::abort(const QString &reason)
{
    end(reason.isEmpty() ? QString(m_abortedText) : m_abortedText + ('\n' + reason));
}

double Run::voltageAt(double percent) const
{
    const records::TVBChParm &parameters = base::shared().chParms[channel()];
    return percent * (double(parameters.maxV) - parameters.minV) / 100 + parameters.minV;
}

} // namespace engine::calibration
