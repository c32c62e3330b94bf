#include "procedure_editor/pulses/boardspeed.h"

#include "platform/bytes.h"
#include "platform/files/files.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/core/steps/levelrules.h"
#include "records/channel.h"

namespace editor {
namespace {

using pulse::Mode;

constexpr qint64 shortestHighUs = 100;
constexpr qint64 fourChannelTickUs = 4500, eightChannelTickUs = 9000; // the ticks of each lie above

bool isMultiple(qint64 time, qint64 tick)
{
    return tick > 0 && time % tick == 0;
}

// The period itself when no tick of the sequence divides it.
qint64 firstDivisor(qint64 periodUs, qint64 tickUs, qint64 step)
{
    constexpr qint64 longestTickUs = 1'000'000;
    for (; tickUs < std::min(periodUs, longestTickUs); tickUs += step) {
        if (isMultiple(periodUs, tickUs))
            return tickUs;
    }
    return periodUs;
}

qint64 defaultTickUs(Mode mode, qint64 periodUs)
{
    constexpr qint64 oneMs = 1000, tenMs = 10000, fineStep = 10;
    switch (mode) {
    case Mode::TenMs:
        return firstDivisor(periodUs, tenMs, oneMs);
    case Mode::OneMs:
        if (periodUs == 2 * tenMs)
            return tenMs / 2;
        return periodUs <= pulse::longGsmPeriodUs ? periodUs : firstDivisor(periodUs, oneMs, fineStep);
    case Mode::HundredUs:
        return firstDivisor(periodUs,
                            periodUs > eightChannelTickUs  ? eightChannelTickUs
                            : periodUs > fourChannelTickUs ? fourChannelTickUs
                                                           : oneMs,
                            fineStep);
    default:
        return firstDivisor(periodUs, fourChannelTickUs, fineStep);
    }
}

BoardSpeedChoice standardChoice(int channels, double speedMs)
{
    return {.name = QString("Standard: %1 Channels").arg(channels),
            .speedMs = speedMs,
            .channels = channels,
            .offersModes = true,
            .offersFormulas = true};
}

BoardSpeedChoice nextGenerationChoice(const QString &name)
{
    return {.name = name,
            .speedMs = 1,
            .isHighSpeed = true,
            .rules = {"Next gen pulse mode", "", "Rules to be defined"}};
}

} // namespace

std::vector<BoardSpeedChoice> boardSpeedChoices()
{
    switch (systemSettings().SystemType) {
    case systems::standard:
        return {{.name = "High Speed: 1 Channel",
                 .speedMs = 1,
                 .channels = 1,
                 .isHighSpeed = true,
                 .rules = {pulse::TooShort, pulse::TooLong, "Maximum Pulse Period: 160 mS",
                           "Maximum Number of Levels: 16", pulse::FirstTooShort, pulse::LastTooShort,
                           pulse::RangeTooShort, "", "Requires special hardware"}},
                {.name = "GSM: 4 Channels",
                 .speedMs = pulse::gsmPeriodUs / 1000.0,
                 .isGsm = true,
                 .offersFormulas = true},
                standardChoice(4, 5),
                standardChoice(8, 10)};
    case systems::formation:
        return {{.name = "Formation: 256 Channels", .speedMs = 500}};
    case systems::primaryCell:
        return {{.name = "Primary 32 Channels", .speedMs = 50}};
    case systems::type4:
    case systems::type5:
        return {{.speedMs = 20}};
    case systems::nextGeneration:
        return {nextGenerationChoice("1 ms"), nextGenerationChoice("Dummy 1"),
                nextGenerationChoice("Dummy 2"), nextGenerationChoice("Dummy 3")};
    }
    return {BoardSpeedChoice()};
}

std::vector<records::BrdTypeStruct> readBoards()
{
    constexpr int mostBoards = 256;
    const QByteArray file =
        platform::readFile(systemSettings().SystemPath + "\\Brd.cfg").value_or(QByteArray());
    std::vector<records::BrdTypeStruct> boards(
        size_t(std::clamp(systemSettings().ChanContBrd, 0, mostBoards)));
    for (qsizetype index = 0; records::BrdTypeStruct & board : boards)
        board = platform::valueAt<records::BrdTypeStruct>(file, index++ * qsizetype(sizeof board));
    return boards;
}

Mode GetPulseMode(PulseTiming timing, bool isGsm)
{
    constexpr qint64 mostTicks = 32000, shortestOneMsHighUs = 2000;
    const auto [tick, high, period] = timing;
    if (!isMultiple(period, tick))
        return Mode::None;
    const auto isCountable = [&](qint64 time) {
        return time >= timing.tickUs && time / timing.tickUs <= mostTicks;
    };
    const bool isShort = high >= shortestHighUs && high < shortestOneMsHighUs;
    if (isGsm && isShort && period == tick)
        return Mode::Gsm;
    if (isCountable(high) && isCountable(period) && isMultiple(high, tick))
        return Mode::TenMs;
    if (high >= tick || (high >= shortestOneMsHighUs && isCountable(period)))
        return Mode::OneMs;
    return isShort && period / tick <= mostTicks ? Mode::HundredUs : Mode::None;
}

bool isHighTimeOffTick(PulseTiming timing)
{
    constexpr qint64 longestFreeUs = 1250;
    return !isMultiple(timing.highUs, timing.tickUs)
           && (timing.highUs < shortestHighUs || timing.highUs > longestFreeUs);
}

bool isPeriodOffTick(PulseTiming timing)
{
    return !isMultiple(timing.periodUs, timing.tickUs);
}

StandardChoice choiceForMode(Mode mode)
{
    switch (mode) {
    case Mode::OneMs:
        return HighSpeed;
    case Mode::HundredUs:
        return FourChannels;
    case Mode::Gsm:
        return Gsm;
    default:
        return EightChannels;
    }
}

StandardChoice choiceForPeriod(Mode mode, qint64 periodUs)
{
    if (mode == Mode::None)
        return EightChannels;
    const qint64 tick = defaultTickUs(mode, periodUs);
    if (tick > eightChannelTickUs)
        return EightChannels;
    if (tick == pulse::gsmPeriodUs || tick == pulse::longGsmPeriodUs)
        return Gsm;
    return tick > fourChannelTickUs ? FourChannels : HighSpeed;
}

} // namespace editor
