#include "engine/base/state/arrays.h"

#include "engine/base/state/shared.h"
#include "records/boardmessage.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/initialdata.h"
#include "records/smartbattery/scans.h"
#include "records/system.h"

namespace engine::base {
namespace {

constinit UnitOf<EngineArrays> state;

void resize(int count, auto &...lists)
{
    (lists.resize(std::size_t(std::max(count, 0))), ...);
}

} // namespace

Unit &arraysUnit()
{
    return state;
}

EngineArrays &arrays()
{
    return *state;
}

void sizeEngineArrays()
{
    const records::TSystemRecord &system = settings();
    const int channels = system.Max_Channels;
    const int type = system.SystemType;
    const int smartBatteryBoards = system.Smart_Battery_Boards + system.SMB2_Boards + system.SMB3_Boards;

    EngineArrays &all = *state = {};
    resize(channels, all.channelInfo, all.safety, all.auxAssignments, all.extendedAuxReadings,
           all.initialData, all.auxBlocks, all.downloadStatus);
    resize(system.SW_DIG_OUT_Boards || system.SW_DIG_IN_Boards ? channels : 0, all.digitalLines);
    resize(type == 1 ? channels : 0, all.singleSteps);
    resize(channels + system.Auxiliary_Input_Boards + smartBatteryBoards, all.binFooters);
    resize(system.Auxiliary_Input_Boards, all.auxBuffers);
    resize(system.SW_DIG_OUT_Boards, all.maintDigIO);
    resize(smartBatteryBoards, all.smbSetup, all.smbHeaderSetup, all.smbRawData, all.smbStatus);
    resize(system.CAN_Channels, all.canPositions);
}

int auxFilterLength()
{
    return std::clamp(+settings().AiThermoFilter, 1, records::TAIBuf::capacity);
}

bool hasAuxReadings(int auxBoard)
{
    return arrays().auxBuffers.has(auxBoard) && arrays().auxBuffers[auxBoard].BufSize > 0;
}

} // namespace engine::base
