#include "engine/devices/smb4/link/linkstate.h"

namespace engine::devices::smb4 {
namespace {

constinit UnitOf<LinkState> state;

// A module whose plug-in is not loaded yet is to read nothing.
TSMB4PosSettings listToSend(const PositionSetup &setup)
{
    if (setup.plugin.QSCI_Loaded || !setup.plugin.QSCI_Configured)
        return setup.moduleList();
    TSMB4PosSettings empty = setup.batteryList.Settings;
    empty.num_fields = 0;
    return empty;
}

void supervise(ServerBoard &board, Place place)
{
    switch (board.positions[place.position].supervise(board.hasWaitingCommands())) {
    case TSMB4PosStatus::Supervision::SendScanList:
        SendScanList(place.board, place.position, listToSend(setupOf(place)));
        break;
    case TSMB4PosStatus::Supervision::StartScanning:
        board.QueueServerCmd({quint16(place.position), MessageType::StartScan});
        break;
    case TSMB4PosStatus::Supervision::Nothing:
        break;
    }
}

} // namespace

Unit &linkUnit()
{
    return state;
}

LinkState &linkState()
{
    return *state;
}

ServerBoard *serverBoard(int board)
{
    return board >= 0 && board < std::ssize(state->boards) ? &state->boards[board] : nullptr;
}

TSMB4PosStatus *positionStatus(Place place)
{
    ServerBoard *board = serverBoard(place.board);
    return board && exists(place) ? &board->positions[place.position] : nullptr;
}

void SuperviseScans()
{
    for (int board = 0; board < std::ssize(state->boards); ++board) {
        for (int position = 0; position < positionsPerBoard; ++position)
            supervise(state->boards[board], {board, position});
    }
}

bool isCheckingFirmware()
{
    return state->transport && state->transport->FirmwareCheckActive;
}

bool RequestCtrlDataDirect(int board)
{
    if (!serverBoard(board) || !isCheckingFirmware())
        return false;
    state->transport->SendToController(*serverBoard(board), {.CMD = MessageType::ControlData});
    return true;
}

} // namespace engine::devices::smb4
