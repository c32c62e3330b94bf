#include "engine/watchdogs/audit/safeties.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/link/commands/commands.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/vocabulary.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/endedstep.h"
#include "records/position.h"
#include "records/vocabulary.h"

#include <map>

namespace engine::watchdogs {
namespace {

using base::shared;
using link::Mode;
using link::ProblemBit;

constexpr int safetiesPlace = 890;
constexpr double fullCode = 65535;
constexpr double settlingSeconds = 1;
constexpr double toleratedShare = 0.001; // a step may have exactly the limit, and reads a little beside it
constexpr float coldest = -273;          // what reads less, or no number, has come off its plug

// Tells what lasts through steps too short to settle from what their beginnings overshoot.
class ShortSteps
{
public:
    // Whether readings beyond a limit prevail, by the test times at which they were taken.
    bool addReading(double testSeconds, bool isBeyond)
    {
        constexpr double longestGap = 2, weightWithin = 0.25, secondsToStop = 3;
        const double passed = std::min(testSeconds - std::exchange(m_last, testSeconds), longestGap);
        if (passed < 0) // another test
            m_secondsBeyond = 0;
        else
            m_secondsBeyond = std::max(0.0, m_secondsBeyond + (isBeyond ? passed : -weightWithin * passed));
        return m_secondsBeyond >= secondsToStop;
    }

private:
    double m_last = 0, m_secondsBeyond = 0;
};

struct Safeties {
    bool busy = false;
    std::map<int, ShortSteps> shortSteps; // by channel
    std::map<int, records::EndedStep> endedSteps;
    std::map<int, QString> unwatchedTests; // by channel: the last one of which the operator was told
};

constinit UnitOf<Safeties> state;

// A driven cell is watched whatever state its channel shows. A follower counts with its master, and of a
// channel out of reach only an old status is known.
bool isWatched(int channel)
{
    using enum records::ChannelState;
    const records::ChannelState shown = base::stateOf(channel);
    if (shown == Active)
        return !link::wasStoppedSince(channel);
    return records::movesCharge(link::modeOf(shared().status[channel]))
           && !link::isOneOf(shown, Blocked, NoController, NotApplicable) && !link::hasBeenStopped(channel);
}

// Of these channels only the temperature is known: what a silent board last told counts for nothing, and the
// cell may be switched to an analyzer.
bool isTemperatureWatched(int channel)
{
    return link::mayRunOutOfReach(channel)
           || (base::stateOf(channel) == records::ChannelState::EDA && !link::hasBeenStopped(channel));
}

class ChannelCheck
{
public:
    explicit ChannelCheck(int channel)
        : m_channel(channel),
          m_status(shared().status[channel]),
          m_parm(shared().chParms[channel]),
          m_mode(link::modeOf(m_status)),
          m_charging(link::isCharging(m_mode))
    {}

    bool run()
    {
        const double volts = voltage();
        checkVoltage(volts);
        if (m_mode != Mode::ExternalCharge && m_mode != Mode::ExternalDischarge) {
            checkCurrentAndPower(volts);
            if (base::settings().BrickPowerSafetyActive)
                checkBricks(volts);
        }
        if (!m_isLasting)
            addToShortSteps(false);
        return runTemperature();
    }

    bool runTemperature()
    {
        checkTemperature();
        return m_stopped;
    }

private:
    // A channel in maintenance mode runs no step whose time could tell.
    bool hasSettled() const
    {
        return double(m_status.step_time) * link::ChannelTickSeconds(m_channel) >= settlingSeconds * 0.9999
               || m_status.RF2 == records::StopReason::OutsideTest || base::isUnderMaintenance(m_channel);
    }

    bool addToShortSteps(bool isBeyond) const
    {
        const double seconds = double(m_status.test_time) * link::ChannelTickSeconds(m_channel);
        return state->shortSteps[m_channel].addReading(seconds, isBeyond);
    }

    const records::CdParm &sideOf(int channel) const
    {
        return m_charging ? shared().chParms[channel].chg : shared().chParms[channel].dis;
    }

    // The full scale of the range in use.
    double fullScaleOf(int channel) const
    {
        return sideOf(channel).Imax / link::StatusRangeScale(channel, shared().status[channel]);
    }

    double currentOf(int channel) const
    {
        return shared().status[channel].current / fullCode * fullScaleOf(channel);
    }

    double voltage() const
    {
        if (m_mode == Mode::NeedsPc) // the cell may be switched to an analyzer
            return std::max(0.0f, m_parm.dis.Vsafe);
        return m_parm.minV + double(m_parm.maxV - m_parm.minV) * m_status.voltage / fullCode;
    }

    void stop(ProblemBit reason)
    {
        link::stopForSafety(m_channel, reason);
        m_stopped = true;
    }

    void stopIf(bool beyond, ProblemBit reason)
    {
        if (!beyond)
            return;
        if (!m_isLasting)
            m_isLasting = hasSettled() || addToShortSteps(true);
        if (*m_isLasting)
            stop(reason);
    }

    // The boards of system type 0 watch the voltage themselves.
    void checkVoltage(double volts)
    {
        base::TSafetyStatus &safety = base::arrays().safety[m_channel];
        safety.AboveVlo |= volts > m_parm.dis.Vsafe;
        safety.BelowVhi |= volts < m_parm.chg.Vsafe;
        if (base::settings().SystemType == 0)
            return;
        const double tolerance = double(m_parm.maxV - m_parm.minV) * toleratedShare;
        const bool isHigh = volts > m_parm.chg.Vsafe + tolerance;
        const bool isLow = volts < m_parm.dis.Vsafe - tolerance;
        if (base::settings().SystemType == 1
            && state->endedSteps[m_channel].noteWhetherDoubtful(m_status, isHigh || isLow))
            return;
        stopIf(isHigh, ProblemBit::VoltageHigh);
        stopIf(isLow, ProblemBit::VoltageLow);
    }

    void checkCurrentAndPower(double volts)
    {
        const bool carriesCurrent = m_charging || (link::isDischarging(m_mode) && m_mode < Mode::Suspended);
        const double amperes = carriesCurrent ? currentOf(m_channel) : 0;
        const records::CdParm &side = sideOf(m_channel);
        const double tolerance = fullScaleOf(m_channel) * toleratedShare;
        stopIf(amperes > side.Ilim + tolerance,
               m_charging ? ProblemBit::ChargeCurrent : ProblemBit::DischargeCurrent);
        stopIf(std::abs(volts * amperes)
                   > (m_charging ? side.Plim : std::abs(side.Plim)) + tolerance * m_parm.maxV,
               m_charging ? ProblemBit::ChargePower : ProblemBit::DischargePower);
    }

    // Watches what the power modules turn into heat. A combined channel's reading includes its followers'
    // currents.
    void checkBricks(double volts)
    {
        const auto isWatched = [&](int channel) {
            return sideOf(channel).Vps > 0 && sideOf(channel).PmaxBr > 0;
        };
        const auto check = [&](int channel, double amperes) {
            const double drop = sideOf(channel).Vps + (m_charging ? -volts : volts);
            stopIf(isWatched(channel) && amperes * drop > sideOf(channel).PmaxBr,
                   m_charging ? ProblemBit::ChargeBrickPower : ProblemBit::DischargeBrickPower);
        };
        if (!isWatched(m_channel))
            return;
        const int last =
            std::min(m_channel + shared().combinedChannels[m_channel].NumBlocked, base::channelCount() - 1);
        double own = currentOf(m_channel);
        for (int follower = m_channel + 1; follower <= last; ++follower)
            own -= currentOf(follower);
        check(m_channel, own);
        for (int follower = m_channel + 1; follower <= last; ++follower)
            check(follower, currentOf(follower));
    }

    void checkTemperature()
    {
        const int input = m_parm.chg.TempMaxChanTemp;
        if (base::settings().Auxiliary_Input_Boards == 0 || input < 1)
            return;
        if (!link::hasAuxInput(input - 1)) {
            base::reportFailure(safetiesPlace,
                                QString("The tester lacks the auxiliary input %1, which is to watch the "
                                        "temperature of channel %2. Correct the channel's limits.")
                                    .arg(input)
                                    .arg(base::shownNumber(m_channel)),
                                m_channel);
            return stop(ProblemBit::AuxBoardLost);
        }
        // The loss of the input's board stops the channel too, so it doesn't stay unwatched.
        const std::optional<float> temperature = link::watchedTemperature(input - 1);
        if (temperature && !(temperature > coldest))
            tellOfSensor(input, "reads no temperature. Check its sensor.");
        else if (temperature && !link::followsItsSensor(input - 1))
            tellOfSensor(input, "reads the same at any heat. Calibrate it, or check its sensor.");
        if (temperature > m_parm.dis.TempMaxChanTemp / 10.0) // no step's beginning overshoots it
            stop(ProblemBit::OverTemperature);
    }

    // Tells it once for each test: the sensor may come and go.
    void tellOfSensor(int input, const char *fault) const
    {
        const QString test = platform::trimmedText(shared().positions[m_channel].DataFileName);
        if (std::exchange(state->unwatchedTests[m_channel], test) == test)
            return;
        const QString sentence =
            QString("Nobody watches the temperature of channel %1: the auxiliary input %2 %3")
                .arg(base::shownNumber(m_channel))
                .arg(input)
                .arg(fault);
        constexpr bool isCausedOutside = true; // many at once must not shut the tester down
        base::reportFailure(safetiesPlace, sentence, m_channel, isCausedOutside);
        base::ShowSafeMessage(sentence);
    }

    int m_channel;
    const records::VBchInfoType &m_status;
    const records::TVBChParm &m_parm;
    Mode m_mode;
    bool m_charging;
    bool m_stopped = false;
    std::optional<bool> m_isLasting; // what is beyond a limit
};

} // namespace

Unit &safetiesUnit()
{
    return state;
}

bool ProcessSafeties(int channel)
{
    if (std::exchange(state->busy, true))
        return false;
    bool stopped = false;
    const int end = channel < 0 ? base::channelCount() : std::min(channel + 1, base::channelCount());
    for (int each = std::max(channel, 0); each < end; ++each) {
        if (each == *shared().auditSkipChannel)
            continue;
        // Each channel is checked by itself: one with a wrong configuration must not leave the others
        // unwatched.
        stopped |= base::guarded(safetiesPlace, false, [&] {
            return isWatched(each)              ? ChannelCheck(each).run()
                   : isTemperatureWatched(each) ? ChannelCheck(each).runTemperature()
                                                : false;
        });
    }
    state->busy = false;
    return stopped;
}

} // namespace engine::watchdogs
