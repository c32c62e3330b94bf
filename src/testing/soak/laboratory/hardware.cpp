/*
 * Builds the simulated laboratory: channel boards with a tapped wire each, chambers, auxiliary
 * boards, a battery server, a CAN gateway and an analyzer. Channel boards are numbered in the
 * order of the ledgers, so board and position follow from a channel's number. Later it is asked
 * which channels run and whether the chamber channels discharge at the right temperature.
 */
#include "testing/soak/laboratory/hardware.h"

#include "records/devices/auxiliary.h"
#include "testing/support.h"

namespace soak {

using namespace simulator;
using test::must;

namespace {

constexpr quint32 gatewayAddress = 0xC0A87FF0, analyzerAddress = 0xC0A87FF1; // 192.168.127.240 and .241
// 5 degrees in a real second, at a speed of 10.
constexpr double degreesPerSecond = 0.5 * speed;

} // namespace

Hardware::Hardware(const Plan &plan, std::vector<BoardLedger> &ledgers)
    : m_batteries(must(SimulatedSmb4Server::start(0))),
      m_gateway(must(SimulatedCanGateway::start(gatewayAddress, CanGateway::Type::Tcp))),
      m_analyzer(must(SimulatedFraController::start(analyzerAddress)))
{
    // A value that is already set stays, and the boards are made only after this.
    if (!qEnvironmentVariableIsSet(lifelikeBoards))
        qputenv(lifelikeBoards, "1");
    // In this class the plain name means the vector of chambers, so the count needs its namespace.
    for (int number = 1; number <= soak::chambers; ++number)
        chambers.push_back(must(startLaboratoryChamber(number, degreesPerSecond)));
    const simulator::Hardware kind{.fourRanges = true, .speed = speed};
    int number = 0;
    for (BoardLedger &ledger : ledgers) {
        boards.push_back(std::make_unique<SimulatedBoard>(
            std::make_unique<Board>(number, BoardLedger::positions, kind),
            tapped(must(openBoardWire(number, {})), number, ledger), speed / kind.tickSeconds));
        ++number;
    }
    // The numbers go on behind the channel boards. A last group of fewer channels still takes a
    // whole board.
    for (int input = 0; hasAuxInputs(plan) && input < plan.channels; input += records::auxInputsPerBoard) {
        m_auxBoards.emplace_back(thermocoupleBoard(number), must(openBoardWire(number, {})));
        ++number;
    }
    m_gateway->with([](CanGateway &gateway) { gateway.bus = {{256, "\x78\x10\x0E"}}; }); // 60 % and 36 V
}

bool Hardware::isRunning(int channel) const
{
    // Channel 13 is position 5 on the board with index 1.
    return boards.at(channel / BoardLedger::positions)->with([&](Board &board) {
        const Channel &each = board.channel(channel % BoardLedger::positions);
        return each.isRunning() || each.isWaiting();
    });
}

QStringList Hardware::lookAtChambers()
{
    constexpr double tolerance = 2;
    QStringList wrong;
    for (int index = 0; index < soak::chambers; ++index) {
        const int channel = firstChamberChannel + index;
        const bool discharges = boards.at(channel / BoardLedger::positions)->with([&](Board &board) {
            return board.channel(channel % BoardLedger::positions).mode() == Discharge;
        });
        // Counts the beginnings of discharges. One that begins and ends between two calls is
        // missed, so the calls must come often.
        if (!std::exchange(m_discharges[index], discharges) && discharges)
            ++m_chamberCycles[index];
        const double celsius =
            chambers[index]->with([](auto &peer) { return peer.unit.climate.now().celsius; });
        // From 28 to 32 °C is accepted for a set point of 30.
        if (discharges && std::abs(celsius - dischargeCelsius) > tolerance)
            wrong
                << QString("channel %1 discharges at %2 °C at %3 s").arg(channel + 1).arg(celsius).arg(now());
    }
    return wrong;
}

} // namespace soak
