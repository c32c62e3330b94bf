/*
 * Parses the command line, starts the simulated boards and instruments it asks for and keeps them
 * alive in main() while the event loop runs. The starts go through started(), which ends the
 * program at the first failure, so the code after it can use the device at once. Board numbers run
 * on from the channel boards to the auxiliary boards and then the analyzer. The instruments come
 * last, because they are wired to boards that must already exist, and as later locals they are
 * destroyed before those boards.
 */
#include "platform/texts/numbers.h"
#include "simulator/auxboard/auxboard.h"
#include "simulator/board/simulatedboard.h"
#include "simulator/calibrators/rig.h"
#include "simulator/chamberboard/chamberboard.h"
#include "simulator/eda/edaboard.h"
#include "simulator/program/started.h"
#include "simulator/smb4/server.h"

#include <QCommandLineParser>
#include <QCoreApplication>

#include <cmath>
#include <list>

using namespace simulator;

namespace {

using Boards = std::vector<std::unique_ptr<SimulatedBoard>>;

// setup is a copy whose number serves as the loop counter, so each board gets the same settings
// under its own number.
Boards startBoards(int count, BoardSetup setup, bool inLoader)
{
    Boards boards;
    for (; setup.number < count; ++setup.number) {
        boards.push_back(started(SimulatedBoard::start(setup)));
        if (inLoader)
            boards.back()->with([](Board &device) { device.reset(); });
    }
    return boards;
}

// Has to run before startBoards(), which passes setup on to the boards. The system type is set
// first because positionsPerBoard() derives the number of channels from it.
void makeFormationBoard(BoardSetup &setup)
{
    setup.hardware.systemType = 1;
    setup.hardware.tickSeconds = 0.5;
    setup.channels = positionsPerBoard(setup.hardware.systemType);
}

// Small ones, so that a formation takes minutes, and no two of a tray alike.
void insertNewCells(const Boards &boards)
{
    // The fractional part of index * 0.618 spreads the capacities from 0.044 to just below 0.053:
    // index 1 gives 0.044 + 0.009 * 0.618 = 0.04956, index 2 gives 0.04612. As 0.618 is 309/500,
    // the values repeat only after 500 channels. Each board starts again at index 0, so channels
    // with the same index on two boards get equal cells.
    constexpr double smallest = 0.044, spread = 0.009, goldenRatio = 0.618;
    for (const auto &simulated : boards) {
        simulated->with([](Board &board) {
            for (int index = 0; index < board.channelCount(); ++index) {
                Cell &cell = board.channel(index).cell;
                cell.capacity = smallest + spread * std::fmod(index * goldenRatio, 1);
                cell.charge = cell.capacity / 10;
            }
        });
    }
}

// A list builds the boards in place and never moves them, so that startInstruments() can hand out
// their addresses.
std::list<SimulatedAuxBoard> startAuxBoards(int first, int count, const QString &adapter)
{
    std::list<SimulatedAuxBoard> boards;
    for (int number = first; number < first + count; ++number)
        boards.emplace_back(thermocoupleBoard(number), started(openBoardWire(number, adapter)));
    return boards;
}

std::vector<std::unique_ptr<SimulatedSmb4Server>> startSmb4Servers(int count)
{
    std::vector<std::unique_ptr<SimulatedSmb4Server>> servers;
    for (int number = 0; number < count; ++number)
        servers.push_back(started(SimulatedSmb4Server::start(number)));
    return servers;
}

// Says what a voltmeter would read whenever an output changes.
std::unique_ptr<SimulatedChamberBoard> startChamberBoard(int number, const QString &adapter)
{
    auto board = std::make_unique<ChamberBoard>(number);
    // Set before the board is joined to its wire, so that the first change is already reported.
    // Positions count from 0 and are told from 1.
    board->changed = [](int position, double volts) {
        qInfo("Chamber output %d: %.4f V", position + 1, volts);
    };
    return std::make_unique<SimulatedChamberBoard>(std::move(board), started(openBoardWire(number, adapter)));
}

// Both stay null without the "meters" option.
struct Instruments {
    std::unique_ptr<SimulatedMeter> meter;
    std::unique_ptr<CalibrationRig> rig;
};

// As the calibration program asks its operator for it: a shunt, and what external controllers of 5 A are set
// to.
void prepareForCalibration(Board &board)
{
    board.calibrationOhms = 0.5;
    for (int position = 0; position < board.channelCount(); ++position)
        board.channel(position).externalCodes = {0xBFFF, 0x3FFF}; // 75 % and 25 %
}

// The last channel of the first board is left for them to calibrate.
Instruments startInstruments(const Boards &boards, std::list<SimulatedAuxBoard> &auxBoards,
                             const QString &adapter)
{
    constexpr double error = 0.02, firstShunt = 0.01, secondShunt = 1.562885581;
    // front() needs at least one board, which main() ensures by refusing a count below 1.
    boards.front()->with(
        [](Board &board) { board.channel(board.channelCount() - 1).errors = HiddenErrors::about(error); });
    std::vector<SimulatedBoard *> all;
    std::ranges::transform(boards, std::back_inserter(all), [](const auto &board) { return board.get(); });
    for (SimulatedBoard *board : all)
        board->with(prepareForCalibration);
    std::vector<SimulatedAuxBoard *> allAux;
    std::ranges::transform(auxBoards, std::back_inserter(allAux), [](auto &board) { return &board; });
    // Braces evaluate from left to right, so the meter starts before the rig. Both are given the
    // same boards, each with a shunt of its own.
    return {started(SimulatedMeter::start(leadsTo(all, firstShunt))),
            started(CalibrationRig::start(all, adapter, secondShunt, allAux))};
}

void describeOptions(QCommandLineParser &parser)
{
    parser.setApplicationDescription(
        "Simulated channel boards with eight channels of 5 A and 0 to 5 V, each on a cell of 2 Ah.");
    parser.addHelpOption();
    parser.addOptions(
        {{"boards", "The number of boards, 1 to 64.", "count", "1"},
         {"aux-boards", "The number of thermocouple boards behind them.", "count", "0"},
         {"smb4-boards", "The number of SMB4 servers, each with twelve smart batteries.", "count", "0"},
         {"chamber-board", "A board of analog chamber outputs, if no other has that number.", "number"},
         {"eda-board", "An impedance analyzer board behind the other boards."},
         {"meters", "Meters with shunts at 192.168.127.200 and .215, a modular auto-calibrator at .15 and a "
                    "voltage source at .16. Channel 8 then reads 2 % high."},
         {"auto-calibrator", "With the meters: a relay auto-calibrator on this adapter.", "name"},
         {"formation", "The boards of a formation tester: each has 256 channels with new cells of 0.05 Ah, "
                       "and takes one step "
                       "at a time."},
         {"four-ranges", "The channels have four current ranges instead of one."},
         {"switched-on", "The channel boards begin in their loader, as after a loss of power."},
         {"adapter", "Answer raw Ethernet frames on this adapter instead of UDP.", "name"},
         {"speed", "Simulated seconds a second, up to 1000.", "factor", "1"}});
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    QCommandLineParser parser;
    describeOptions(parser);
    parser.process(application);

    // Text that is no number becomes a value that the check below refuses; for auxCount that is
    // -1, because 0 is allowed.
    const int count = platform::parseInt(parser.value("boards")).value_or(0);
    const int auxCount = platform::parseInt(parser.value("aux-boards")).value_or(-1);
    const int total = count + auxCount;
    const double speed = platform::parseFloat(parser.value("speed")).value_or(0);
    // showHelp() does not return but exits with code 2. Channel and auxiliary boards share 64
    // numbers: 60 and 4 pass, 61 and 4 do not.
    if (count < 1 || auxCount < 0 || count > 64 - auxCount || speed <= 0 || speed > 1000)
        parser.showHelp(2);

    const QString adapter = parser.value("adapter");
    BoardSetup setup{
        .hardware = {.fourRanges = parser.isSet("four-ranges")}, .speed = speed, .adapter = adapter};
    if (parser.isSet("formation"))
        makeFormationBoard(setup);
    const Boards boards = startBoards(count, setup, parser.isSet("switched-on"));
    if (parser.isSet("formation"))
        insertNewCells(boards);
    // With 2 channel boards and 3 auxiliary ones, the latter get the numbers 2 to 4 and the
    // analyzer gets 5.
    auto auxBoards = startAuxBoards(count, auxCount, adapter);
    std::optional<SimulatedEdaBoard> analyzer;
    if (parser.isSet("eda-board"))
        analyzer.emplace(std::make_unique<EdaBoard>(), started(openBoardWire(total, adapter)));
    const auto servers = startSmb4Servers(parser.value("smb4-boards").toInt());
    std::unique_ptr<SimulatedChamberBoard> chamberBoard;
    // An empty optional compares less than a number, so a missing or unreadable option starts
    // nothing, as does a number below total.
    if (const auto number = platform::parseInt(parser.value("chamber-board")); number >= total)
        chamberBoard = startChamberBoard(*number, adapter);
    const Instruments instruments = parser.isSet("meters")
                                        ? startInstruments(boards, auxBoards, parser.value("auto-calibrator"))
                                        : Instruments();

    qInfo() << "Simulated boards listening:" << total;
    return QCoreApplication::exec();
}
