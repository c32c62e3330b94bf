/*
 * Runs a half-second timer that first appends the chosen channel's auxiliary block to a text log,
 * if the log is on, then advances one progress counter per channel and calls the window's
 * callback. All of it works on one shared `T4Details`, which the window also reads and writes
 * through `t4Details()`. `StartT4Details` sizes the counters and has to run before a window looks
 * one up. `chooseT4Channel` then settles which channel the log and the start steps follow.
 */
#include "engine/dialogs/diagnostics/t4details.h"

#include "engine/base/recording/datapaths.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/dialogs/places.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/wire/boardtable.h"
#include "engine/watchdogs/events.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/devices/auxiliary.h"

#include <QTimer>

namespace engine::dialogs {
namespace {

constexpr std::chrono::milliseconds tickPeriod{500};
constexpr int mostStartSteps = 49;

constexpr std::pair<quint8, const char *> stepTexts[] = {
    {0x00, "Ready"},
    {0x10, "Pwr on"},
    {0x18, "Change C/D Charge:  Set A4=1, A5=0;  Discharge: Set A4=0, A5=1."},
    {0x20, "Check A3=1 (Charge Capacitor Resistor Bypass). Set A4=0, A5=0."},
    {0x23, "Set Charge bridge: B6=0, Discharge bridge: B7=0."},
    {0x28, "Set A3 = 1 - Open Charge Capacitor Resistor Bypass (K9)"},
    {0x30, "Cap charging: Check B3=1, B2=1 (Isolation B+ and B- Closed)"},
    {0x38, "Close ISOLATION:  Check A1=1, Set A2 = 1."},
    {0x40, "Check all phases present (C5->C0 = 1). If OK, Set A1 = 1 (Open PD10)"},
    {0x48, "3 phase ON: Set A7 = 1"},
    {0x50, "Check A6=1 (Delayed 24 V )."},
    {0x51, "Set A6=1 (Close TDR). "},
    {0x58, "Check all bits off (Begin)"}};

struct State {
    T4Details details;
    QTimer UpdateDispTimer;
    // Two guards for one tick, so that a log that can't be written is handled apart from the
    // display.
    watchdogs::TickGuard logGuard{Place::T4Tick}, displayGuard{Place::T4Tick};
};
constinit UnitOf<State> state;

const char *stepText(quint8 flag)
{
    // Only an exact match counts: 0x30 has a text of its own, while 0x31 falls through to
    // "Checking...".
    for (const auto &[known, text] : stepTexts) {
        if (known == flag)
            return text;
    }
    return "Checking...";
}

void advanceProgress()
{
    // Counts the ticks for which a channel's flag is nonzero. After reaching 50, that is 25
    // seconds, the next tick starts again from 0, and a flag of 0 resets the counter at once.
    for (int channel = 0; int &progress : state->details.ProgressValues)
        progress = auxBlockOf(channel++).STFLAG != 0 && progress < startProgressEnd ? progress + 1 : 0;
}

QStringList logRecord(int channel)
{
    // Taken once, so that the seconds and the milliseconds belong to the same moment.
    const QTime time = platform::timeOf(platform::now());
    return auxBlockValues(channel) << platform::formatMask(
               u"0.0", link::ChannelVoltage(channel, base::shared().status[channel]))
                                   << platform::formatMask(u"0.0", capacitorVoltage(channel))
                                   << time.toString(u"hh:mm:ss.") + QString::number(time.msec());
}

Result<void> appendToLog(int channel)
{
    // Without an active data file there is nothing to log beside, which counts as success.
    const QString dataFile = base::findActiveDataFile(channel);
    if (dataFile.isEmpty())
        return {};
    const QString path = dataFile.chopped(platform::extensionOf(dataFile).size()) + ".T4Log";
    QStringList lines;
    // The heading goes only into a new file. Its three extra names must keep the order in which
    // `logRecord` appends its values.
    if (platform::isMissing(path))
        lines << (auxBlockFields() << "Channel voltage"
                                   << "Capacitor voltage"
                                   << "Time stamp")
                     .join(u'\t');
    lines << logRecord(channel).join(u'\t');
    return platform::appendToFile(path, platform::encodeLines(lines));
}

void UpdateDispTimerTimer()
{
    // An error result is turned into an exception here because that is how it gets out of the
    // lambda to the guard.
    state->logGuard.run([] {
        if (const auto logged =
                state->details.LogT4Data ? appendToLog(state->details.channel) : Result<void>();
            !logged)
            throw std::runtime_error(logged.error().toStdString());
    });
    // The counters move before the callback, so the window draws the values of this tick.
    state->displayGuard.run([] {
        advanceProgress();
        if (state->details.ticked)
            state->details.ticked();
    });
}

} // namespace

Unit &t4DetailsUnit()
{
    return state;
}

T4Details &t4Details()
{
    return state->details;
}

void StartT4Details()
{
    // Every call zeroes the counters, even when the timer already runs or the system has no use
    // for it.
    state->details.ProgressValues.assign(std::size_t(base::channelCount()), 0);
    // A second pass would connect the timeout handler again, and each tick would then log and
    // count twice.
    if (!link::isHighPowerSystem() || state->UpdateDispTimer.isActive())
        return;
    state->UpdateDispTimer.callOnTimeout(UpdateDispTimerTimer);
    state->UpdateDispTimer.start(tickPeriod);
}

void chooseT4Channel(int channel)
{
    // With 8 channels, a request for 12 gives 7. The inner `max` keeps the upper bound at 0 when
    // there are no channels, since `clamp` needs ordered bounds.
    state->details.channel = std::clamp(channel, 0, std::max(base::channelCount() - 1, 0));
    state->details.LogT4Data = base::ReadDebugIniBool(u"General", u"LogT4Data", false);
}

const records::TAuxBlockSettings &auxBlockOf(int channel)
{
    return base::arrays().auxBlocks[channel].AsSettings;
}

QStringList auxBlockFields()
{
    // These names pair with `auxBlockValues` by position alone, in the window's rows and in the
    // log's columns. A field added to one must go to the same place in the other.
    return {"Cap_voltage_Offset",
            "Cap_voltage_Slope",
            "Cap_voltage_Zero",
            "Cap_bank_voltage_reading",
            "Cap_Bank_Voltage_range",
            "PortA",
            "PortB",
            "PortC",
            "PortD",
            "ISCB01_ID",
            "ISCB02_ID",
            "ISCB03_ID",
            "ISCB04_ID",
            "STFLAG",
            "CapTimeOutVal"};
}

QStringList auxBlockValues(int channel)
{
    const records::TAuxBlockSettings &block = auxBlockOf(channel);
    QStringList values;
    // `digits` is the least width, filled with zeros: 0x2F with 4 digits becomes "0x002F".
    const auto add = [&](int digits, std::initializer_list<unsigned> numbers) {
        for (const unsigned number : numbers)
            values << QString::asprintf("0x%0*X", digits, number);
    };
    add(4, {block.Cap_voltage_Offset, block.Cap_voltage_Slope, block.Cap_voltage_Zero,
            block.Cap_bank_voltage_reading, block.Cap_Bank_Voltage_range});
    add(2, {block.PortA, block.PortB, block.PortC, block.portD});
    add(4, {block.ISCB01_ID, block.ISCB02_ID, block.ISCB03_ID, block.ISCB04_ID});
    add(2, {block.STFLAG});
    return values << QString::number(block.CapTimeOutVal);
}

double capacitorVoltage(int channel)
{
    // The raw reading is put into an otherwise zeroed status record, so that the conversion for
    // channel voltages can be used for the capacitor too.
    records::VBchInfoType reading{};
    reading.voltage = auxBlockOf(channel).Cap_bank_voltage_reading;
    return link::ChannelVoltage(channel, reading);
}

bool noteStartStep()
{
    T4Details &details = state->details;
    const quint8 flag = auxBlockOf(details.channel).STFLAG;
    // The new flag is stored before the comparison, so a step is noted once however many ticks it
    // lasts. There is one last flag for all channels, so changing the channel can add a step as
    // well.
    if (std::exchange(details.LastSTFLAG, flag) == flag)
        return false;
    // Dropping the oldest step first keeps the list at 49 at most.
    if (details.startSteps.size() >= mostStartSteps)
        details.startSteps.removeFirst();
    details.startSteps << QString::asprintf(" 0x%02X: %s", flag, stepText(flag));
    return true;
}

} // namespace engine::dialogs
