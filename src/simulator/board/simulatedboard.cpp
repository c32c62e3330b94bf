#include "simulator/board/simulatedboard.h"

#include "platform/clock.h"
#include "simulator/common/wire.h"

#include <QLoggingCategory>

namespace simulator {
namespace {

Q_LOGGING_CATEGORY(lcSimulator, "simulator", QtInfoMsg)

constexpr quint32 firstBoardAddress = 0xC0A87E64; // 192.168.126.100
constexpr std::chrono::milliseconds idleWait(5);

Hardware hardwareOf(const BoardSetup &setup)
{
    Hardware hardware = setup.hardware;
    hardware.speed = setup.speed;
    return hardware;
}

} // namespace

Result<std::unique_ptr<SimulatedBoard>> SimulatedBoard::start(const BoardSetup &setup)
{
    if (setup.number < 0 || setup.number > 63 || setup.channels < 1 || setup.channels > 8)
        return failure("A board has a number from 0 to 63 and 1 to 8 channels.");
    auto wire = setup.adapter.isEmpty() ? openUdpWire({firstBoardAddress + setup.number, setup.port})
                                        : openEthernetWire(setup.adapter);
    if (!wire)
        return failure(wire.error() + " Simulated boards need the network of tools/private-network.");
    return std::unique_ptr<SimulatedBoard>(new SimulatedBoard(setup, std::move(*wire)));
}

SimulatedBoard::SimulatedBoard(const BoardSetup &setup, std::unique_ptr<Wire> wire)
    : m_wire(std::move(wire)), m_board(setup.number, setup.channels, hardwareOf(setup))
{
    const double ticksPerCount = setup.speed / setup.hardware.tickSeconds / platform::counterFrequency;
    m_thread =
        std::jthread([this, ticksPerCount](const std::stop_token &stop) { serve(stop, ticksPerCount); });
}

SimulatedBoard::~SimulatedBoard() = default;

void SimulatedBoard::setFaults(const Faults &faults)
{
    with([&](Board &board) { board.faults = faults; });
}

records::chInfoType SimulatedBoard::status(int position)
{
    return with([&](Board &board) { return board.channel(position).status(); });
}

QByteArray SimulatedBoard::memory(int position, int address, int count)
{
    return with([&](Board &board) { return board.channel(position).read(address, count); });
}

void SimulatedBoard::serve(const std::stop_token &stop, double ticksPerCount)
{
    const qint64 switchedOn = platform::counter();
    qint64 ticks = 0;
    while (!stop.stop_requested()) {
        const auto request = m_wire->receive(idleWait);
        if (!request) {
            qCWarning(lcSimulator) << "The board is off the network:" << request.error();
            return;
        }
        const Board::Answer answer = with([&](Board &board) {
            for (const auto due = qint64(double(platform::counter() - switchedOn) * ticksPerCount);
                 ticks < due; ++ticks)
                board.tick();
            return board.receive(*request);
        });

        // A late board is busy: what it is sent meanwhile waits.
        std::this_thread::sleep_for(answer.delay);
        for (const QByteArray &frame : answer.frames) {
            qCDebug(lcSimulator) << "heard" << request->toByteArray().toHex(' ') << "answers"
                                 << frame.toHex(' ');
            if (const auto sent = m_wire->send(frame); !sent)
                qCWarning(lcSimulator) << sent.error();
        }
    }
}

} // namespace simulator
