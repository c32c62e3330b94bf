#include "engine/start/request/options.h"

#include "engine/base/state/shared.h"
#include "engine/start/files/section/initialdata.h"
#include "platform/texts/text.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/positionflags.h"
#include "records/starttest.h"
#include "records/system.h"
#include "records/vocabulary.h"

namespace engine::start {
namespace {

using namespace records;
using base::shared;

void enterResistors(const StartRequest &request, VBPositionDataExt &extension)
{
    const bool used = base::settings().UseParallelR;
    const bool hasDivider = used && request.VDivHiR >= 0 && request.VDivLoR > 0;
    extension.ParallelR = used && request.ParallelR > 0 ? request.ParallelR : 0;
    extension.VDivHiR = hasDivider ? request.VDivHiR : 0;
    extension.VDivLoR = hasDivider ? request.VDivLoR : 0;
}

} // namespace

int addressedChannel(const StartRequest &request)
{
    return std::max(request.channel, 0);
}

RegimeSlot regimeSlotOf(const StartRequest &request)
{
    const TRegimeSlot &slot = shared().regimeSlots[addressedChannel(request)];
    return {platform::trimmedText(slot.RegimeEntryName), platform::trimmedText(slot.RegimeDataName)};
}

Checked checkCycles(int startCycle, int totalCycles)
{
    constexpr qint64 lastCycle = std::numeric_limits<u16>::max() - 1;
    if (qint64(std::max(startCycle, 0)) + std::max(totalCycles, 0) > lastCycle)
        return objection(StartResult::InvalidEntry,
                         QString("The cycles of a test must end at cycle %1 or before.").arg(lastCycle));
    return {};
}

void enterCycles(int channel, int startCycle, int totalCycles)
{
    VBPositionData &position = shared().positions[channel];
    position.initCycle = u16(std::max(startCycle, 0));
    enterLastCycle(channel, position.initCycle, totalCycles);
}

void enterLastCycle(int channel, int cycle, int totalCycles)
{
    shared().positions[channel].EndCycle = u16(totalCycles > 0 ? cycle + totalCycles + 1 : 0);
}

void enterOptions(const StartRequest &request, int channel)
{
    VBPositionData &position = shared().positions[channel];
    position.VGain = request.VGain;
    position.AbsTRepAlign = request.AbsTRepAlign;
    position.CrateVal = request.Crate > 0 ? request.Crate : 0;
    enterResistors(request, shared().positionExts[channel]);
    if (base::settings().CAN_Channels != 0)
        position.CANpos = u16(request.CANpos + 1);

    const int option = base::settings().LostSMBOption;
    const bool onRequest = option == LostSmbChoiceIsOff || option == LostSmbChoiceIsOn;
    const bool outlastsIt =
        option == LostSmbNeverStops || (onRequest && (request.Lost2ndBoardsFlags & outlastsSmartBatteryFlag));
    position.SmartBatteryFlags = u8((position.SmartBatteryFlags & ~outlastsSmartBatteryFlag) | outlastsIt);
}

void enterRestartOptions(const StartRequest &request, int channel)
{
    const TSystemRecord &settings = base::settings();
    VBPositionData &position = shared().positions[channel];
    position.AddInitInfo = initialDataKind(request);
    if (request.TotCycles > 0)
        position.EndCycle = u16(position.initCycle + request.TotCycles + 1);
    if (request.VGain < 1 || request.VGain > highestGain || !settings.UseVGain)
        position.VGain = 0;
    if (!settings.UseAbsTRepAlign)
        position.AbsTRepAlign = 0;
    if (!(settings.LostSMBOption & LostSmbNeverStops))
        position.SmartBatteryFlags &= ~outlastsSmartBatteryFlag;
}

int initialDataKind(const StartRequest &request)
{
    const int screen = base::settings().Initialization_Screen;
    const bool isEntered = (screen >= 2 && screen <= 7) || screen == 11;
    const bool hasData = screen == tareKind || (isEntered && request.hasStartPage);
    return hasData && !request.PName.isEmpty() && !request.TName.isEmpty() ? screen : 0;
}

} // namespace engine::start
