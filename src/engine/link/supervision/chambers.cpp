#include "engine/link/supervision/chambers.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/devices.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "engine/base/stores/positions.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/gotostep.h"
#include "engine/link/commands/standstill.h"
#include "engine/link/firmware/download.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/readings/auxvalues.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/supervision/alarms.h"
#include "engine/link/supervision/chamberapproach.h"
#include "engine/link/supervision/handover/waitingsteps.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "platform/texts/namedbynumber.h"
#include "platform/texts/text.h"
#include "platform/time/datetime.h"
#include "records/channel.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/system.h"
#include "records/vocabulary.h"

#include <set>

namespace engine::link {
namespace {

using base::shared;
using records::ChannelState;

constexpr int chambersPlace = 895;
constexpr int lastChamber = 255;
constexpr int noHumidityEvent = 44; // P1 is the chamber
constexpr float noTemperature = -500, noHumidity = -1;
constexpr quint16 allOutputsUntouched = 0xFFFF;
constexpr platform::DateTime readingLasts = 90 / 86'400.0;

struct Awaited {
    records::TEVChamberStatus order; // as the step gives it
    bool hasToldMissingHumidity = false;
    ChamberApproach approach;
};

struct State {
    std::set<int> releasedChannels;                    // that have yet to be told
    bool hasNewTemperature = false;                    // from a formula
    std::set<int> dueSetPoints;                        // of chambers that get them without a chamber step
    std::map<int, records::TEVChamberStatus> setAside; // by chamber
    std::map<int, Awaited> awaited;                    // by chamber, while channels wait for it
    QStringList standstills;                           // of this pass
    platform::DateTime firstPass = 0;
};
constinit UnitOf<State> state;

struct Occupants {
    std::vector<int> waiting;
    std::vector<qint64> busy; // with another step, as the operator knows them
    bool areAny = false;      // also channels whose test is over, which wide boards leave in their chamber
    // A channel is lost with its board, and until it has told where it is behind that: it may wait all the
    // same.
    bool anyIsLost = false;
    bool anyHasGoneOn = false;
    bool stepConflict = false;
    bool subLevelConflict = false;
};

void takeSetPoint(records::TEVChamberStatus &chamber, const formats::StepParamStr &step)
{
    const auto valueOf = [&](QStringView type) -> std::optional<QString> {
        for (const formats::EndParamStr &end : step.Ends) {
            if (platform::trim(end.SType) == type)
                return platform::trim(end.Value);
        }
        return std::nullopt;
    };
    const auto numberOf = [&](QStringView type, float without) {
        const auto value = valueOf(type);
        return value ? float(StrToFloatDot(*value)) : without;
    };
    chamber.SetTemp = numberOf(u"DegreesC", noTemperature);
    chamber.SetHum = numberOf(u"RelHum%", noHumidity);
    chamber.RampRate = numberOf(u"EVRamp", 0);
    chamber.EVProced = records::wordBool(valueOf(u"EVProced").has_value());
    quint16 outputs = 0, mask = allOutputsUntouched;
    ParseDigitalPattern(valueOf(u"EVDigOut").value_or(QString()), outputs, mask);
    chamber.DigOut = outputs;
    chamber.DigOutMask = mask;
}

records::TEVChamberStatus orderOf(const formats::StepParamStr &step)
{
    records::TEVChamberStatus order{};
    takeSetPoint(order, step);
    return order;
}

// What a step doesn't name stays as the one before has left it.
void completeSetPoint(records::TEVChamberStatus &chamber, const records::TEVChamberStatus &before)
{
    if (chamber.SetTemp == noTemperature) {
        chamber.SetTemp = before.SetTemp;
        chamber.RampRate = before.RampRate;
    }
    if (chamber.SetHum == noHumidity)
        chamber.SetHum = before.SetHum;
    chamber.DigOut = chamber.DigOut | (before.DigOut & chamber.DigOutMask);
    chamber.DigOutMask = chamber.DigOutMask & before.DigOutMask;
}

bool wantSameAir(int channel, int other)
{
    const records::TEVChamberStatus order = orderOf(currentStepRow(channel)),
                                    others = orderOf(currentStepRow(other));
    return order.SetTemp == others.SetTemp && order.SetHum == others.SetHum;
}

// Whether the channel has left the step in which its chamber let it go last. One that a reset or a power
// failure has set back is at an earlier time, or at none.
bool hasGoneOn(int channel)
{
    return !isReleased(channel)
           && shared().status[channel].test_time > shared().positionExts[channel].EV_ReleaseTime;
}

Occupants gatherOccupants(int chamber)
{
    Occupants occupants;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        records::VBPositionData &position = shared().positions[channel];
        if (position.EVchamber != chamber)
            continue;
        if (isOneOf(position.Stat, ChannelState::Selected, ChannelState::Blocked)) {
            position.EVchamber = 0;
            continue;
        }
        occupants.areAny = true;
        occupants.anyHasGoneOn |= position.Stat != ChannelState::Completed && hasGoneOn(channel);
        if (waitsForChamber(channel)) {
            occupants.waiting.push_back(channel);
            const int first = occupants.waiting.front();
            // Each subroutine counts its steps anew.
            occupants.stepConflict |=
                shared().status[channel].Step != shared().status[first].Step || !wantSameAir(channel, first);
            occupants.subLevelConflict |= position.SubLvl != shared().positions[first].SubLvl;
        } else if (position.Stat != ChannelState::Completed) {
            occupants.busy.push_back(base::shownNumber(channel));
            occupants.anyIsLost |=
                isOneOf(position.Stat, ChannelState::NoController, ChannelState::Available);
        }
    }
    return occupants;
}

// The chamber link reads a chamber whose set point was sent, so it is shown this one as such.
void exchangeWithoutAdvancing(int number, ChamberStage shown = SetPointSent)
{
    neighbours::devices().RefreshEVChamber(number);
    const quint8 stage = std::exchange(shared().chambers[number].ChamberState, shown);
    neighbours::devices().ExchangeEVChamber(number);
    shared().chambers[number].ChamberState = stage;
}

void tellMissingHumidity(int number)
{
    const records::TEVChamberStatus &chamber = shared().chambers[number];
    const bool isMissing = chamber.ChamberState == SetPointSent && chamber.SetHum >= 0
                           && chamber.ActHum == noHumidity
                           && base::settings().Environmental_Chamber != records::AnalogChambers;
    if (!isMissing || std::exchange(state->awaited[number].hasToldMissingHumidity, true))
        return;
    base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                          .SysEventID = noHumidityEvent,
                          .P1 = number,
                          .DisplayedEvent = true,
                          .isCausedOutside = true});
    base::showNextEvent();
}

void noteStandstill(const QString &sentence)
{
    if (!sentence.isEmpty())
        state->standstills << sentence;
}

// One text names all chambers that stand still: they share the display, and may stand for days.
void tellStandstills()
{
    if (!state->standstills.isEmpty())
        ShowStatusText(state->standstills.join(u'\n'));
}

void release(int channel)
{
    const records::VBchInfoType &status = shared().status[channel];
    records::VBPositionDataExt &extension = shared().positionExts[channel];
    extension.EV_ReleaseTime = status.test_time;
    extension.EV_ReleasedStep = quint8(status.Step + 1);
    base::storeExtensionSoon(channel);
    state->releasedChannels.insert(channel);
}

void forgetRelease(int channel)
{
    if (std::exchange(shared().positionExts[channel].EV_ReleasedStep, 0) != 0)
        base::storeExtensionSoon(channel);
}

// All of the chamber's channels wait at one step. Returns whether the chamber's record has changed.
bool advance(int number, const std::vector<int> &channels)
{
    records::TEVChamberStatus &chamber = shared().chambers[number];
    const records::TEVChamberStatus wanted = orderOf(currentStepRow(channels.front()));
    Awaited &awaited = state->awaited.try_emplace(number, wanted).first->second;
    if (platform::bytesOf(awaited.order) != platform::bytesOf(wanted)) { // their tests were changed in turn
        awaited = {wanted};
        chamber.ChamberState = SetPointDue;
    }
    switch (chamber.ChamberState) {
    case SetPointDue:
        std::ranges::for_each(channels, forgetRelease);
        takeSetPoint(chamber, currentStepRow(channels.front()));
        neighbours::devices().ExchangeEVChamber(number);
        return true;
    case SetPointSent:
        neighbours::devices().RefreshEVChamber(number);
        neighbours::devices().ExchangeEVChamber(number);
        if (chamber.EVProced)
            chamber.ChamberState = SetPointReached;
        tellMissingHumidity(number);
        if (chamber.ChamberState == SetPointSent)
            noteStandstill(awaited.approach.look(number, chamber));
        return true;
    case SetPointReached:
        std::ranges::for_each(channels, release);
        chamber.ChamberState = ChannelsReleased;
        return true;
    default:
        return false;
    }
}

bool standsAtChamberStep(int channel)
{
    return currentStepRow(channel).SType == u"EnvChmbr";
}

void leaveChamberStep(int channel, int step)
{
    ChForceStepFromToDLL(channel, step, step + 1, operatorForcedStep, records::wordTrue);
}

// Repeats the release of channels whose boards have missed it. The others may wait already, at a chamber step
// that follows and has a set point of its own. Returns whether there are any.
bool releaseLeftBehind(const std::vector<int> &waiting)
{
    bool areAny = false;
    for (const int channel : waiting) {
        if (isReleased(channel)) {
            ForceEnvChamberStep(channel);
            superviseMeanwhile();
            areAny = true;
        }
    }
    return areAny;
}

void tellWhomItWaitsFor(int number, const std::vector<qint64> &busy)
{
    if (const auto awaited = state->awaited.find(number); awaited != state->awaited.end())
        awaited->second.approach = {}; // it may be elsewhere by the time that all wait again
    noteStandstill(
        QString("Chamber %1 waits for %2").arg(number).arg(platform::namedByNumber("channel", busy)));
}

// Returns whether the chamber's record has changed.
bool process(int number)
{
    records::TEVChamberStatus &chamber = shared().chambers[number];
    const auto [waiting, busy, areAny, anyIsLost, anyHasGoneOn, stepConflict, subLevelConflict] =
        gatherOccupants(number);
    const bool isLeft = waiting.empty() && !anyIsLost;
    const bool agree = !stepConflict && !subLevelConflict;
    chamber.StepConflict = records::wordBool(stepConflict);
    chamber.SubLevelConflict = records::wordBool(subLevelConflict);
    if (state->dueSetPoints.erase(number) != 0 && areAny) {
        exchangeWithoutAdvancing(number, SetPointDue);
        chamber.ChamberSetTime = base::steadyTime();
    }
    // While the channels that were left behind are released, their boards are polled: they may have gone on
    // to any other step.
    const bool mayFollow = chamber.ChamberState == ChannelsReleased || anyHasGoneOn;
    const bool areLeftBehind = mayFollow && releaseLeftBehind(waiting);
    if (isLeft)
        state->awaited.erase(number);
    if (isLeft || (chamber.ChamberState == ChannelsReleased && !areLeftBehind && agree))
        chamber.ChamberState = SetPointDue;
    if (!waiting.empty() && !areLeftBehind && busy.empty() && agree)
        return advance(number, waiting);
    if (chamber.ChamberState == SetPointReached) // it may be elsewhere by the time that all wait again
        chamber.ChamberState = SetPointSent;

    if (areAny)
        exchangeWithoutAdvancing(number);
    if (stepConflict)
        noteStandstill(QString("Step conflict at chamber %1").arg(number));
    if (subLevelConflict)
        noteStandstill(QString("Sub level conflict at chamber %1").arg(number));
    if (!waiting.empty() && !busy.empty() && !areLeftBehind)
        tellWhomItWaitsFor(number, busy);
    return false;
}

// Returns whether the test's set point had been set aside.
bool returnToTestTemperature(int number)
{
    const auto before = state->setAside.extract(number);
    if (!before)
        return false;
    records::TEVChamberStatus &chamber = shared().chambers[number];
    chamber.SetTemp = before.mapped().SetTemp;
    chamber.ChamberSetTime = before.mapped().ChamberSetTime; // so long ago that it is sent again
    return true;
}

// The last reading of a silent chamber would pass for its present air. One that was stored before a restart
// of the program holds as long.
void forgetOldReading(records::TEVChamberStatus &chamber)
{
    const platform::DateTime now = platform::now();
    if (state->firstPass == 0)
        state->firstPass = now;
    const platform::DateTime read = chamber.ReadTime > 0 ? +chamber.ReadTime : state->firstPass;
    if (std::abs(now - read) < readingLasts) // also behind a clock that was set back
        return;
    chamber.ReadTime = 0;
    chamber.ActTemp = chamber.ActHum = 0;
    chamber.DigIn = 0;
}

void refreshGlobalAuxValues()
{
    if (shared().auxBoards.empty())
        return;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (const int input = shared().chParms[channel].chg.GlobalAuxMonChan; input > 0)
            shared().positionExts[channel].GlobalAuxVal = AuxInputValue(input - 1);
    }
}

} // namespace

Unit &chambersUnit()
{
    return state;
}

bool waitsForChamber(int channel)
{
    return modeOf(shared().status[channel]) == Mode::WaitingForChamber
           && shared().positions[channel].Stat == ChannelState::Waiting;
}

bool isReleased(int channel)
{
    const records::VBchInfoType &status = shared().status[channel];
    const records::VBPositionDataExt &extension = shared().positionExts[channel];
    const bool hasComeBackSince = status.test_time - status.step_time > extension.EV_ReleaseTime;
    return extension.EV_ReleasedStep == status.Step + 1 && !hasComeBackSince;
}

void endRelease(int channel)
{
    if (shared().positionExts[channel].EV_ReleasedStep != shared().status[channel].Step + 1)
        forgetRelease(channel);
}

extern "C" void ProcessEVChamber()
{
    base::guarded(chambersPlace, [] {
        refreshGlobalAuxValues();
        if (base::settings().Environmental_Chamber == records::NoChambers)
            return;
        state->standstills.clear();
        noteStandstill(failedChambersText()); // first, since a long text is cut
        bool changed = std::exchange(state->hasNewTemperature, false);
        for (int number = 1; number <= lastChamber; ++number) {
            if (state->setAside.contains(number) && hasTestThatGoesOn(number))
                changed |= returnToTestTemperature(number);
            changed |= process(number);
            forgetOldReading(shared().chambers[number]);
        }
        tellStandstills();
        writeWaitingReports();
        if (changed)
            base::StoreEVStatus(state->setAside);
    });
}

void ForceChamberSteps()
{
    // Some channels may have been told to go on by the chamber's next turn, and wait at the step behind. One
    // that is lost with its board, was stopped or has a problem is looked at anew once it waits again.
    std::erase_if(state->releasedChannels, [](int channel) {
        return !isReleased(channel) || modeOf(shared().status[channel]) != Mode::WaitingForChamber
               || shared().positions[channel].Stat == ChannelState::NoController;
    });
    std::set<int> servedBoards;
    std::vector<std::pair<int, int>> next; // channels with their steps
    for (const int channel : std::set(state->releasedChannels)) {
        const int board = boardNumberOf(channel);
        if (isBeingSetUp(board) || !servedBoards.insert(board).second)
            continue;
        state->releasedChannels.erase(channel);
        if (standsAtChamberStep(channel) && !mustStand(channel))
            next.emplace_back(channel, shared().status[channel].Step + 1);
    }
    for (const auto &[channel, step] : next) // their boards rest behind that, all at the same time
        countRestOfWait(channel);
    for (const auto &[channel, step] : next)
        leaveChamberStep(channel, step);
}

void ForceEnvChamberStep(int channel)
{
    if (standsAtChamberStep(channel))
        leaveChamberStep(channel, shared().status[channel].Step + 1);
}

void setTestTemperatureAside(int chamber)
{
    state->setAside.try_emplace(chamber, shared().chambers[chamber]);
}

bool hasTestThatGoesOn(int chamber)
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const records::VBPositionData &position = shared().positions[channel];
        if (position.EVchamber == chamber && (runsOrWillRun(channel) || position.Stat == ChannelState::EDA))
            return true;
    }
    return false;
}

void forgetSetPoint(int chamber)
{
    if (!shared().chambers.has(chamber))
        return;
    state->setAside.erase(chamber);
    state->dueSetPoints.erase(chamber);
    if (std::exchange(shared().chambers[chamber].ChamberSetTime, 0) != 0)
        base::StoreEVStatus(state->setAside); // or the next run of the program would send it
}

void setAsBehindSteps(int chamber, const std::vector<formats::StepParamStr> &steps)
{
    if (!shared().chambers.has(chamber) || steps.empty())
        return;
    records::TEVChamberStatus &status = shared().chambers[chamber];
    takeSetPoint(status, steps.front());
    for (const formats::StepParamStr &earlier : steps)
        completeSetPoint(status, orderOf(earlier));
    status.ChamberSetTime = base::steadyTime(); // the next run of the program sends it again, too
    state->dueSetPoints.insert(chamber);
    base::StoreEVStatus(state->setAside);
}

int SetChannelChamberValue(int channel, float value)
{
    const int number = shared().positions[channel].EVchamber;
    if (number == 0)
        return 1;
    records::TEVChamberStatus &chamber = shared().chambers[number];
    returnToTestTemperature(number);
    const bool isFirst = chamber.ChamberSetTime == 0;
    if (isFirst)
        takeSetPoint(chamber, {}); // what stands there is another test's
    const bool isNew = std::exchange(chamber.SetTemp, value) != value;
    state->hasNewTemperature |= isNew;
    if (base::settings().Environmental_Chamber != records::AnalogChambers)
        exchangeWithoutAdvancing(number, isFirst ? SetPointDue : SetPointSent);
    else if (isNew)
        state->dueSetPoints.insert(number); // all outputs are sent then, which takes too long for a poll
    return 0;
}

bool ParseDigitalPattern(QStringView text, quint16 &outputs, quint16 &mask, int width)
{
    if (text.size() != width)
        return false;
    bool isValid = true;
    outputs = mask = 0;
    for (const QChar each : text) {
        const char16_t digit = each.toLower().unicode();
        outputs = quint16(outputs << 1 | (digit == u'1'));
        mask = quint16(mask << 1 | (digit == u'x'));
        isValid &= isOneOf(digit, u'0', u'1', u'x');
    }
    return isValid;
}

} // namespace engine::link
