/*
 * Starts simulated boards, servers and meters from the command line and keeps them alive in main()
 * while the event loop runs. The starts yield a Result; main() tests it, prints an error and
 * returns 1, so that devices already started are destroyed in the usual way. Numbers run on from
 * the channel boards through the auxiliary boards to the analyzer. The meters come last:
 * startMeters() needs started boards, and as a later local the vector of meters is destroyed
 * before them.
 */
#include "platform/numbers.h"
#include "simulator/auxboard/auxboard.h"
#include "simulator/board/simulatedboard.h"
#include "simulator/chamberboard/chamberboard.h"
#include "simulator/eda/edaboard.h"
#include "simulator/meter/meter.h"
#include "simulator/smb4/server.h"

#include <QCommandLineParser>
#include <QCoreApplication>

#include <list>

namespace {

// Says what a voltmeter would read whenever an output changes.
Result<std::unique_ptr<simulator::SimulatedChamberBoard>> startChamberBoard(int number,
                                                                            const QString &adapter)
{
    // The board is made only once its wire is open; otherwise the error is passed on.
    return simulator::openBoardWire(number, adapter).map([&](std::unique_ptr<simulator::Wire> wire) {
        auto board = std::make_unique<simulator::ChamberBoard>(number);
        // Set before the board is joined to its wire, so that the first change is already
        // reported.
        board->changed = [](int position, double volts) {
            qInfo("Chamber output %d: %.4f V", position + 1, volts);
        };
        return std::make_unique<simulator::SimulatedChamberBoard>(std::move(board), std::move(wire));
    });
}

// The last channel of the first board is left for them to calibrate.
Result<void> startMeters(const std::vector<std::unique_ptr<simulator::SimulatedBoard>> &boards,
                         std::vector<std::unique_ptr<simulator::SimulatedMeter>> &meters)
{
    using namespace simulator;
    constexpr double error = 0.02;
    // Two meters are wired to the same boards through different shunts: by Ohm's law 1 A makes
    // 0.01 V on the first and about 1.56 V on the second.
    constexpr std::pair<quint32, double> shunts[] = {{Meter::usualAddress, 0.01},
                                                     {Meter::usualAddress + 15, 1.562885581}};
    // Needs at least one board; main() refuses a count below 1. With eight channels the last index
    // is 7.
    boards.front()->with(
        [](Board &board) { board.channel(board.channelCount() - 1).errors = HiddenErrors::about(error); });
    std::vector<SimulatedBoard *> all;
    std::ranges::transform(boards, std::back_inserter(all), [](const auto &board) { return board.get(); });
    for (const auto &[address, ohms] : shunts) {
        auto meter = SimulatedMeter::start(leadsTo(all, ohms), address);
        if (!meter)
            return failure(meter.error());
        meters.push_back(std::move(*meter));
    }
    return {};
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);

    QCommandLineParser parser;
    parser.setApplicationDescription(
        "Simulated channel boards with eight channels of 5 A and 0 to 5 V, each on a cell of 2 Ah.");
    parser.addHelpOption();
    parser.addOptions(
        {{"boards", "The number of boards, 1 to 64.", "count", "1"},
         {"aux-boards", "The number of thermocouple boards behind them.", "count", "0"},
         {"smb4-boards", "The number of SMB4 servers, each with twelve smart batteries.", "count", "0"},
         {"chamber-board", "A board of analog chamber outputs, if no other has that number.", "number"},
         {"eda-board", "An impedance analyzer board behind the other boards."},
         {"meters", "Meters with shunts at 192.168.127.200 and .215. Channel 8 then reads 2 % high."},
         {"four-ranges", "The channels have four current ranges instead of one."},
         {"switched-on", "The channel boards begin in their loader, as after a loss of power."},
         {"adapter", "Answer raw Ethernet frames on this adapter instead of UDP.", "name"},
         {"speed", "Simulated seconds a second, up to 1000.", "factor", "1"}});
    parser.process(application);

    // Unreadable text falls back to values that the check refuses: 0 boards, -1 auxiliary ones,
    // speed 0.
    const int count = platform::parseInt(parser.value("boards")).value_or(0);
    const int auxCount = platform::parseInt(parser.value("aux-boards")).value_or(-1);
    const double speed = platform::parseFloat(parser.value("speed")).value_or(0);
    // The order matters: auxCount is known not to be negative when 64 - auxCount is formed, and
    // subtracting avoids the overflow that count + auxCount could have. showHelp() does not return
    // but exits with code 2.
    if (count < 1 || auxCount < 0 || count > 64 - auxCount || speed <= 0 || speed > 1000)
        parser.showHelp(2);

    std::vector<std::unique_ptr<simulator::SimulatedBoard>> boards;
    for (int number = 0; number < count; ++number) {
        auto board =
            simulator::SimulatedBoard::start({.number = number,
                                              .hardware = {.fourRanges = parser.isSet("four-ranges")},
                                              .speed = speed,
                                              .adapter = parser.value("adapter")});
        if (!board) {
            qCritical().noquote() << board.error();
            return 1;
        }
        if (parser.isSet("switched-on"))
            (*board)->with([](simulator::Board &device) { device.reset(); });
        boards.push_back(std::move(*board));
    }
    // A list never moves its elements, which emplace_back() builds in place from board and wire.
    std::list<simulator::SimulatedAuxBoard> auxBoards;
    for (int number = count; number < count + auxCount; ++number) {
        auto wire = simulator::openBoardWire(number, parser.value("adapter"));
        if (!wire) {
            qCritical().noquote() << wire.error();
            return 1;
        }
        auxBoards.emplace_back(simulator::thermocoupleBoard(number), std::move(*wire));
    }
    std::optional<simulator::SimulatedEdaBoard> analyzer;
    if (parser.isSet("eda-board")) {
        // This is the number after the last auxiliary board: 5 with 2 channel boards and 3
        // auxiliary ones.
        auto wire = simulator::openBoardWire(count + auxCount, parser.value("adapter"));
        if (!wire) {
            qCritical().noquote() << wire.error();
            return 1;
        }
        analyzer.emplace(std::make_unique<simulator::EdaBoard>(), std::move(*wire));
    }
    std::vector<std::unique_ptr<simulator::SimulatedSmb4Server>> servers;
    // toInt() gives 0 for unreadable text, and then the loop starts no server.
    for (int number = 0; number < parser.value("smb4-boards").toInt(); ++number) {
        auto server = simulator::SimulatedSmb4Server::start(number);
        if (!server) {
            qCritical().noquote() << server.error();
            return 1;
        }
        servers.push_back(std::move(*server));
    }
    // Begins as a success with a null pointer, so the check below passes when no chamber board was
    // asked for.
    Result<std::unique_ptr<simulator::SimulatedChamberBoard>> chamberBoard;
    // An empty optional compares less than a number, so a missing option starts nothing, and
    // neither does a number that the boards above have taken.
    if (const auto number = platform::parseInt(parser.value("chamber-board")); number >= count + auxCount)
        chamberBoard = startChamberBoard(*number, parser.value("adapter"));
    if (!chamberBoard) {
        qCritical().noquote() << chamberBoard.error();
        return 1;
    }
    std::vector<std::unique_ptr<simulator::SimulatedMeter>> meters;
    // Without the option a default Result<void> stands for success, and meters stays empty.
    if (const auto started = parser.isSet("meters") ? startMeters(boards, meters) : Result<void>();
        !started) {
        qCritical().noquote() << started.error();
        return 1;
    }
    qInfo() << "Simulated boards listening:" << count + auxCount;
    return QCoreApplication::exec();
}
