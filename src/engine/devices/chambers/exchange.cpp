#include "engine/devices/chambers/exchange.h"

#include "chamber/share/chambershare.h"
#include "chamber/share/startinglock.h"
#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/callbacks.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/supervision/chambers.h"
#include "formats/config/chambermaster.h"
#include "formats/datafile/thermistors.h"
#include "platform/bytes.h"
#include "platform/files/inifile.h"
#include "platform/oneof.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"
#include "platform/time/clock.h"
#include "platform/time/datetime.h"
#include "records/channelstate.h"
#include "records/devices/chambermode.h"
#include "records/position.h"
#include "records/system.h"

#include <QTimer>

#include <set>

namespace engine::devices {
namespace {

using namespace records;
using base::shared;
using chamber::ChamberShare;
using formats::zeroCelsius;
using platform::isOneOf;

constexpr int exchangePlace = 1270;
constexpr int lastChamber = 255;
constexpr double msPerDay = 86'400'000;
constexpr double refreshAfterMs = 60'000;
constexpr double closeDegrees = 2, closeHumidity = 5;
constexpr quint64 betweenStartsMs = 5000; // half of the time between two passes over the chambers
constexpr int watchMs = 2000;

struct State {
    std::optional<Result<ChamberShare>> share;
    std::map<int, formats::CanData> EVCANShareData; // by chamber
    int EVControllerType = -1;                      // until the first exchange
    std::optional<quint64> lastStart;
    bool hasNamedMissingProgram = false;
    bool PowerFailActive = false;
    float PowerFailTemp = 0;
    int PowerFailChamberCount = 0;
    std::set<int> notTakenUp; // by this run of the program
    QTimer watch;
    QString watchProblem; // as last told
};
constinit UnitOf<State> state;

int mode()
{
    return base::settings().Environmental_Chamber;
}

void tellOperator(const QString &sentence)
{
    base::reportFailure(exchangePlace, sentence);
    base::ShowSafeMessage(sentence);
}

// Of the orders of an earlier tester only those that end something still hold.
void forgetOrders(const ChamberShare &share)
{
    for (int number = 1; number <= sharedChambers; ++number)
        share.flags(number) &= EVFlag::StopRequest | EVFlag::ShutDownByTester;
}

// Null when the blocks can't be had, or have no record for the chamber.
const ChamberShare *shareOf(int chamber)
{
    if (!state->share) {
        state->share = ChamberShare::open();
        if (!*state->share)
            tellOperator(state->share->error());
        else
            forgetOrders(**state->share);
    }
    return *state->share && ChamberShare::has(chamber) ? &**state->share : nullptr;
}

double msSinceSent(const TEVChamberStatus &chamber)
{
    return (base::steadyTime() - chamber.ChamberSetTime) * msPerDay;
}

Result<void> startController(bool isRunning)
{
    const auto ini = platform::IniFile::load(base::systemFile(u"System.ini"));
    if (!ini)
        return failure(ini.error());
    state->EVControllerType = std::max(0, ini->readInt(u"System_Settings", u"Environmental_Chamber", 0));
    state->lastStart = platform::tick64();

    const QString program =
        state->EVControllerType == SeveralChamberTypes ? "EVHub.exe" : "TvkEVcontroller.exe";
    const Result<qint64> started = platform::startMinimised(program);
    if (!started && !isRunning && !std::exchange(state->hasNamedMissingProgram, true))
        tellOperator("No chamber is controlled until " + program + " runs. " + started.error());
    return {};
}

bool hasJustStarted()
{
    return state->lastStart && platform::tick64() - *state->lastStart < betweenStartsMs;
}

// A controller that starts knows no set points, so all of them become due again.
Result<void> keepControllerRunning()
{
    const bool isRunning = platform::InstanceLock::isHeld(evControllerLock);
    if (isRunning && state->EVControllerType >= 0)
        return {};
    for (int number = 0; number <= lastChamber; ++number)
        shared().chambers[number].ChamberState = link::SetPointDue;
    return hasJustStarted() ? Result<void>() : startController(isRunning);
}

bool usesController()
{
    return !isOneOf(mode(), NoChambers, AnalogChambers) && shareOf(1);
}

// EVHub watches none of the controllers that it has started. Another one starts those that are gone.
Result<void> startLostControllers(const std::vector<int> &chambers)
{
    if (chambers.empty() || mode() != SeveralChamberTypes || hasJustStarted()
        || platform::InstanceLock::isHeld(chamber::startingLock))
        return {};
    return formats::readChamberMaster(shared().paths.SysPath).and_then([&](const auto &master) {
        const auto runs = master.runs();
        const auto isLost = [&](int number) {
            const auto own =
                std::ranges::find_if(runs, [&](const auto &run) { return run.chambers.has(number); });
            const QString lock = chamber::controllerLock(int(own - runs.begin()) + 1);
            return own != runs.end() && !platform::InstanceLock::isHeld(lock);
        };
        return std::ranges::any_of(chambers, isLost) ? startController(true) : Result<void>();
    });
}

// A chamber without a test has no exchange in which a missing controller would be noticed. With several types
// that of one with a test only notices a missing EVHub.
void watchControllers()
{
    if (!usesController())
        return;
    bool stopWaits = false;
    std::vector<int> needed;
    for (int number = 1; number <= sharedChambers; ++number) {
        const bool isStopping = shareOf(number)->flags(number) & EVFlag::StopRequest;
        stopWaits |= isStopping;
        if (isStopping || link::hasTestThatGoesOn(number))
            needed.push_back(number);
    }
    base::guarded(exchangePlace, [&] {
        const auto kept = stopWaits ? keepControllerRunning() : Result<void>();
        const auto outcome = kept.and_then([&] { return startLostControllers(needed); });
        const QString problem = outcome ? QString() : outcome.error();
        // A problem may last, and an event for each look would end all tests.
        const bool isKnown = std::exchange(state->watchProblem, problem) == problem;
        return isKnown ? Result<void>() : outcome;
    });
}

bool ChamberChannelsReady(int number)
{
    const auto isReady = [&](const VBPositionData &position) {
        return position.EVchamber != number
               || isOneOf(position.Stat, ChannelState::Active, ChannelState::Waiting,
                          ChannelState::Completed);
    };
    return mode() != ChambersWaitingForAll || std::ranges::all_of(shared().positions, isReady);
}

bool hasTemperatureSetPoint(const TEVChamberStatus &chamber)
{
    return chamber.SetTemp > float(-zeroCelsius);
}

bool hasSetPoint(const TEVChamberStatus &chamber)
{
    return hasTemperatureSetPoint(chamber) || chamber.SetHum >= 0;
}

void writeSetPoints(const ChamberShare &share, int number)
{
    TEVChamberStatus &chamber = shared().chambers[number];
    share.record(number).SetTempK = float(chamber.SetTemp + zeroCelsius);
    share.record(number).SetHum = chamber.SetHum;
    if (state->EVControllerType != CanChamberPerChannel) {
        TEVShareExtRec &extension = share.extension(number);
        extension.RampRate = chamber.RampRate;
        extension.DigOut = chamber.DigOut;
        extension.DigOutMask = chamber.DigOutMask;
    }
    const bool isOrder = ChamberChannelsReady(number);
    if (isOrder && hasSetPoint(chamber))
        share.flags(number) &=
            ~EVFlag::StopRequest; // the newer order holds, also for a controller that starts later
    share.flags(number) |= EVFlag::ReadRequest | (isOrder ? +EVFlag::NewSetPoint : 0u);
    chamber.ChamberSetTime = base::steadyTime();
}

bool takeReading(const ChamberShare &share, int number)
{
    if (!((share.flags(number) |= EVFlag::ReadRequest) & EVFlag::ReadingValid))
        return false;
    TEVChamberStatus &chamber = shared().chambers[number];
    chamber.ActTemp = float(share.record(number).ActTempK - zeroCelsius);
    chamber.ActHum = share.record(number).ActHum;
    chamber.DigIn = share.extension(number).DigIn;
    share.flags(number) &= ~EVFlag::ReadingValid;
    chamber.ReadTime = platform::now();
    return true;
}

bool isAtSetPoint(const TEVChamberStatus &chamber)
{
    const bool hasTemperature = hasTemperatureSetPoint(chamber), hasHumidity = chamber.SetHum >= 0;
    return hasSetPoint(chamber)
           && (!hasTemperature || std::abs(chamber.ActTemp - chamber.SetTemp) < closeDegrees)
           && (!hasHumidity || std::abs(chamber.ActHum - chamber.SetHum) < closeHumidity);
}

void DumpToEV_CAN(const ChamberShare &share, int number)
{
    const auto frame = platform::valueAt<formats::CanData>(platform::bytesOf(share.extension(number)));
    if (mode() == CanChamberPerChannel && frame[1] != 0)
        state->EVCANShareData[number] = frame;
}

void exchange(const ChamberShare &share, int number)
{
    TEVChamberStatus &chamber = shared().chambers[number];
    DumpToEV_CAN(share, number);
    if (chamber.ChamberState == link::SetPointDue) {
        share.flags(number) &= ~EVFlag::ReadingValid; // it may be as old as the last test
        writeSetPoints(share, number);
        chamber.ChamberState = link::SetPointSent;
    } else if (chamber.ChamberState == link::SetPointSent) {
        const bool hasReading = takeReading(share, number);
        const auto pingRateMs = quint16(base::settings().Environmental_Chamber_Ping_Rate_ms);
        if (chamber.ChamberSetTime > 0 && msSinceSent(chamber) > pingRateMs)
            writeSetPoints(share, number);
        if (hasReading && isAtSetPoint(chamber))
            chamber.ChamberState = link::SetPointReached;
    }
}

void holdAtPowerFailTemperature(const ChamberShare &share, int number)
{
    link::setTestTemperatureAside(number);
    TEVChamberStatus &chamber = shared().chambers[number];
    chamber.SetTemp = chamber.ActTemp = state->PowerFailTemp;
    share.record(number).SetTempK = float(chamber.SetTemp + zeroCelsius);
    share.flags(number) |= EVFlag::NewSetPoint;
    chamber.ChamberSetTime = base::steadyTime();
}

// Whether tests in the chamber stand since a power failure. A new run of the program doesn't resume them by
// itself.
bool standsSincePowerFailure(int number)
{
    const auto hasLostPower = [&](const VBPositionData &position) {
        return position.EVchamber == number && position.Stat == ChannelState::PowerFail;
    };
    return std::ranges::any_of(shared().positions, hasLostPower) && !link::hasTestThatGoesOn(number);
}

void readPowerFailSettings()
{
    const auto read = [](QStringView name) {
        return platform::IniFile::load(base::systemFile(name)).value_or(platform::IniFile());
    };
    state->PowerFailTemp = float(read(u"System.ini").readFloat(u"Misc_Options", u"Chmb_Power_Fail_Temp", 25));
    state->PowerFailChamberCount =
        read(u"EVType44.ini").readInt(u"General_Settings", u"MaxChambers", lastChamber);
}

} // namespace

Unit &chamberExchangeUnit()
{
    return state;
}

void InitEVChambers()
{
    state->PowerFailActive = false;
    state->EVCANShareData.clear();
    for (int number = 0; number <= lastChamber; ++number) {
        TEVChamberStatus &chamber = shared().chambers[number];
        chamber.StepConflict = chamber.SubLevelConflict = 0;
        chamber.ChamberState = link::SetPointDue;
        chamber.ChamberSetTime = 0;
    }
    for (VBPositionData &position : shared().positions) {
        if (position.EVchamber > lastChamber)
            position.EVchamber = 0;
    }
    if (usesController())
        base::guarded(exchangePlace, keepControllerRunning);
    if (!state->watch.isActive()) {
        state->watch.callOnTimeout(watchControllers);
        state->watch.start(watchMs);
    }
    if (mode() == ChambersWithPowerFailTemperature)
        readPowerFailSettings();
    state->notTakenUp.clear();
    for (int number = 1; number <= state->PowerFailChamberCount; ++number)
        state->notTakenUp.insert(number);
}

void ExchangeEVChamber(int chamber)
{
    if (mode() == AnalogChambers)
        return base::frontEnd().SetEvChmbrVB(chamber);
    const ChamberShare *share = mode() == NoChambers || state->PowerFailActive ? nullptr : shareOf(chamber);
    if (!share)
        return;
    base::guarded(exchangePlace, [&] {
        if (state->notTakenUp.erase(chamber) != 0 && standsSincePowerFailure(chamber))
            holdAtPowerFailTemperature(*share, chamber);
        TEVChamberStatus &entry = shared().chambers[chamber];
        // Its test has not come to a chamber step yet: the set point in the table is not that test's.
        const bool isOnlyRead = entry.ChamberState == link::SetPointSent && entry.ChamberSetTime == 0;
        return keepControllerRunning().map([&] {
            if (!isOnlyRead || entry.ChamberState == link::SetPointSent)
                exchange(*share, chamber);
        });
    });
}

void RefreshEVChamber(int chamber)
{
    if (!isOneOf(mode(), ForgetfulChambers, ForgetfulChambersToo))
        return;
    TEVChamberStatus &entry = shared().chambers[chamber];
    if (entry.ChamberSetTime <= 0 || msSinceSent(entry) <= refreshAfterMs)
        return;
    const quint8 stage = std::exchange(entry.ChamberState, link::SetPointDue);
    ExchangeEVChamber(chamber);
    entry.ChamberState = stage;
    entry.ChamberSetTime = base::steadyTime();
}

void ReleaseEVChamber(int channel)
{
    if (mode() == AnalogChambers)
        return base::frontEnd().StopEVChamber(channel);
    const int number = shared().positions[channel].EVchamber;
    const auto usesIt = [&](const VBPositionData &position) { return position.EVchamber == number; };
    if (mode() == NoChambers || number == 0 || std::ranges::count_if(shared().positions, usesIt) != 1)
        return;
    if (const ChamberShare *share = shareOf(number)) {
        share->flags(number) &= ~EVFlag::NewSetPoint; // or it would pass for a newer order
        share->flags(number) |= EVFlag::StopRequest;
        base::guarded(exchangePlace, keepControllerRunning);
    }
    state->EVCANShareData.erase(channel + 1);
}

void SetChmbrPfTemp()
{
    for (int number = 1; number <= state->PowerFailChamberCount && shareOf(number); ++number)
        holdAtPowerFailTemperature(*shareOf(number), number);
    state->PowerFailActive = true;
}

void setPowerFailActive(bool active)
{
    state->PowerFailActive = active;
}

bool chamberReportsFault(int chamber)
{
    const ChamberShare *share = shareOf(chamber);
    return share && (share->flags(chamber) & EVFlag::Fault);
}

void claimCANChamber(int chamber)
{
    constexpr quint32 survivingFlags = 0xD0; // a stop or shutdown is still to be carried out
    if (const ChamberShare *share = shareOf(chamber)) {
        share->extension(chamber).InUseChamber = quint8(chamber);
        share->flags(chamber) &= survivingFlags;
    }
}

void shutDownChamber(int chamber)
{
    if (const ChamberShare *share = shareOf(chamber))
        share->flags(chamber) |= EVFlag::ShutDownByTester;
}

void reviveCANChamber(int chamber)
{
    if (const ChamberShare *share = shareOf(chamber)) {
        share->flags(chamber) &= ~EVFlag::ShutDownByTester;
        if (shared().chambers[chamber].ChamberSetTime > 0) // or it is another test's
            share->flags(chamber) |= EVFlag::NewSetPoint;
    }
}

formats::CanData GetCANShareData(int channel)
{
    const auto found = state->EVCANShareData.find(channel + 1);
    return found == state->EVCANShareData.end() ? formats::CanData{} : found->second;
}

} // namespace engine::devices
