/*
 * Checks a setup, opens the wire for it and hosts a board there. Afterwards status() and memory()
 * reach the channels through with().
 */
#include "simulator/board/simulatedboard.h"

namespace simulator {

Result<std::unique_ptr<SimulatedBoard>> SimulatedBoard::start(const BoardSetup &setup)
{
    const int positions = positionsPerBoard(setup.hardware.systemType);
    if (setup.number < 0 || setup.number > 63 || setup.channels < 1 || setup.channels > positions)
        return failure(QString("A board has a number from 0 to 63 and 1 to %1 channels.").arg(positions));
    // The setup's speed replaces whatever speed its hardware carries.
    Hardware hardware = setup.hardware;
    hardware.speed = setup.speed;
    // Without a wire no board is made and the error is passed on. The last argument is ticks per
    // real second: speed 2 with ticks of 0.01 s gives 200.
    return openBoardWire(setup.number, setup.adapter, setup.port).map([&](std::unique_ptr<Wire> &&wire) {
        return std::make_unique<SimulatedBoard>(
            std::make_unique<Board>(setup.number, setup.channels, hardware), std::move(wire),
            setup.speed / hardware.tickSeconds);
    });
}

records::chInfoType SimulatedBoard::status(int position)
{
    return with([&](Board &board) { return board.channel(position).status(); });
}

QByteArray SimulatedBoard::memory(int position, int address, int count)
{
    return with([&](Board &board) { return board.channel(position).read(address, count); });
}

} // namespace simulator
