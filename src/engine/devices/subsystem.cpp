/*
 * Assembles the devices part of the engine from the smb4 subsystem and the units added here. The
 * rest of the engine reaches device functions through the table neighbours::devices(), whose
 * entries are filled when enterCalls runs, not when subsystem() is called. The helpers each fill
 * the entries of one kind of device.
 */
#include "engine/base/subsystem.h"

#include "engine/base/neighbours/devices.h"
#include "engine/devices/balancer/cellbalance.h"
#include "engine/devices/balancer/windows/cellbalancedetailform.h"
#include "engine/devices/can/canlink.h"
#include "engine/devices/can/profiles.h"
#include "engine/devices/chambers/exchange.h"
#include "engine/devices/r950/auxprocessors.h"
#include "engine/devices/r950/neutralvalues.h"
#include "engine/devices/smb4/service.h"
#include "engine/devices/smbdetails/showsmbform.h"

namespace engine::devices {
namespace {

// Stores function pointers and calls none of them, so no device is touched here. Each function
// must keep the signature of its entry.
void enterChambers(neighbours::Devices &calls)
{
    calls.InitEVChambers = InitEVChambers;
    calls.ExchangeEVChamber = ExchangeEVChamber;
    calls.RefreshEVChamber = RefreshEVChamber;
    calls.ReleaseEVChamber = ReleaseEVChamber;
    calls.SetChmbrPfTemp = SetChmbrPfTemp;
    calls.setPowerFailActive = setPowerFailActive;
    calls.chamberReportsFault = chamberReportsFault;
    calls.claimCANChamber = claimCANChamber;
    calls.shutDownChamber = shutDownChamber;
    calls.reviveCANChamber = reviveCANChamber;
    calls.GetCANShareData = GetCANShareData;
}

void enterCan(neighbours::Devices &calls)
{
    calls.StartCAN = StartCAN;
    calls.CheckCanPositions = CheckCanPositions;
    calls.forgetSleepingPack = forgetSleepingPack;
    calls.GetTCANRegData = GetTCANRegData;
    calls.SendCANmessage = SendCANmessage;
    calls.LoadCANProfile = LoadCANProfile;
    calls.LoadCANSetStat = LoadCANSetStat;
    calls.FindCANDataReq = FindCANDataReq;
    calls.GetCANDataReqValue = GetCANDataReqValue;
}

void enterBalancers(neighbours::Devices &calls)
{
    calls.InitCellBalance = InitCellBalance;
    calls.CloseCellBalanceUDP = CloseCellBalanceUDP;
    calls.BoardsOnChan = BoardsOnChan;
    calls.GetBalancingStatus = GetBalancingStatus;
    calls.leadsBalancing = leadsBalancing;
    calls.StopAndClearBalancing = StopAndClearBalancing;
    calls.ForceStopBalancing = ForceStopBalancing;
}

void enterAuxProcessors(neighbours::Devices &calls)
{
    calls.ProgramAuxBoards = ProgramAuxBoards;
    calls.areAuxBoardsBeingProgrammed = areAuxBoardsBeingProgrammed;
    calls.FreeAuxBoardProgrammer = FreeAuxBoardProgrammer;
    // The table's entry has one parameter more than the function. The first is dropped: a call
    // with 2, 1, 3, 500 reaches AuxThermistorTemp(1, 3, 500).
    calls.AuxThermistorTemp = [](int, int panel, int input, int raw) {
        return AuxThermistorTemp(panel, input, raw);
    };
}

} // namespace

Subsystem subsystem()
{
    Subsystem room = smb4::subsystem();
    // Appended at the end, so the units of smb4 keep their place before these.
    room.units.insert(room.units.end(), {&chamberExchangeUnit(), &canProfilesUnit(), &canLinkUnit(),
                                         &cellBalanceUnit(), &cellBalanceDetailUnit(), &auxProcessorsUnit(),
                                         &neutralValuesUnit(), &smbDetailsUnit()});
    // This replaces the enterCalls that came with smb4, so that one has to be called from within,
    // or the entries of smb4 would stay unfilled. It is taken from a fresh smb4::subsystem(),
    // because room's own member is now this lambda. Running it first lets the assignments below
    // win where both set the same entry.
    room.enterCalls = [] {
        smb4::subsystem().enterCalls();
        neighbours::Devices &calls = neighbours::devices();
        enterChambers(calls);
        enterCan(calls);
        enterBalancers(calls);
        enterAuxProcessors(calls);
        calls.smb3PositionStatus = smb3PositionStatus;
    };
    return room;
}

} // namespace engine::devices
