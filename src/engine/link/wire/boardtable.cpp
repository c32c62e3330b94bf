#include "engine/link/wire/boardtable.h"

#include "boards/addresses.h"
#include "boards/calibration.h"
#include "boards/configuration.h"
#include "boards/logging.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/vocabulary.h"
#include "formats/config/defaults.h"
#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "records/channel.h"
#include "records/system.h"

namespace engine::link {
namespace {

using base::TBoardComms;

constexpr int lastChannelKey = 8160;
constexpr qint16 smallSystemPingRate = 350;
constexpr int edaPingDelayMs = 200;

void limitPingRate(records::TSystemRecord &system)
{
    const int boards = system.Channel_Controller_Boards;
    const int activeChan = boards > 0 ? base::shared().boards[0].activeChan : 0;
    if ((boards == 1 && activeChan < 4) || (boards == 2 && activeChan == 0)) {
        if (system.MaxPingRate == 0 || system.MaxPingRate > smallSystemPingRate)
            system.MaxPingRate = smallSystemPingRate;
    }
    if (system.SystemType == 1 || system.SystemType == 3)
        system.MaxPingRate = 0;
}

void listBoards(const records::TSystemRecord &system, std::vector<TBoardComms> &boards)
{
    const qint64 start = platform::counter();
    const auto everyMs = [](qint64 ms) { return platform::counterFrequency * ms / 1000; };
    const auto add = [&](int count, BoardKind kind, int timeOutMs, qint64 interval, quint8 SMBtype = 0) {
        boards.insert(boards.end(), std::size_t(std::max(count, 0)),
                      {.PingTimeOut = quint16(timeOutMs),
                       .BoardType = kind,
                       .SMBtype = SMBtype,
                       .NextPing = start + interval,
                       .NextPingIncr = interval});
    };
    const qint64 smbInterval = everyMs(system.SMBPingDelay);

    boards.clear();
    add(system.Channel_Controller_Boards, ChannelBoard, system.SystemType == 3 ? 350 : 170,
        system.MaxPingRate ? platform::counterFrequency / system.MaxPingRate : 0);
    add(system.Auxiliary_Input_Boards, AuxInputBoard, system.R340_Enabled ? 500 : 200,
        everyMs(system.AUXPingDelay));
    add(system.Smart_Battery_Boards, SmartBatteryBoard, system.Smart_Battery_Timeout, smbInterval, 1);
    add(system.SMB2_Boards, LaterSmartBatteryBoard, system.Smart_Battery_Timeout, smbInterval, 2);
    add(system.SMB3_Boards, LaterSmartBatteryBoard, system.Smart_Battery_Timeout, smbInterval, 3);
    add(system.EDA_Boards, EdaBoard, 500, everyMs(edaPingDelayMs));
}

void chooseTransports(platform::IniFile &ini, base::Array<TBoardComms> &boards)
{
    const auto addresses = boards::takeUdpAddresses(ini, boards.count());
    for (int number = 0; number < boards.count(); ++number) {
        if (const auto &address = addresses[std::size_t(number)]) {
            TBoardComms &board = boards[number];
            board.CommType = TBoardComms::udp;
            board.IPaddr = platform::addressText(address->address);
            board.Port = address->port;
            board.ControllerSockAddr = *address;
        }
    }
}

// The EDA board answers to a number of its own, wherever it stands in the table.
const TBoardComms *recordOf(Station station)
{
    const auto &boards = base::arrays().boardComms;
    if (station.isFiringController)
        return nullptr;
    if (boards.has(station.number))
        return &boards[station.number];
    const auto eda = std::ranges::find(boards, EdaBoard, &TBoardComms::BoardType);
    return station.number == edaBoardNumber && eda != boards.end() ? &*eda : nullptr;
}

} // namespace

Result<void> LoadIPBoardConfig()
{
    limitPingRate(base::settings());
    listBoards(base::settings(), base::arrays().boardComms);

    const QString path = base::systemFile(u"IPBrd.cfg");
    if (platform::isMissing(path))
        return checkBoardCount();
    return platform::IniFile::load(path).and_then([&](platform::IniFile ini) {
        chooseTransports(ini, base::arrays().boardComms);
        // The boards can be reached all the same.
        if (const auto saved = ini.save(path); !saved)
            qCWarning(lcBoardLink).noquote() << saved.error();
        return checkBoardCount();
    });
}

Result<void> checkBoardCount()
{
    if (const int count = base::arrays().boardComms.count(); count > maxBoards)
        return failure(QString("The configuration has %1 boards, but a tester can have at most %2.")
                           .arg(count)
                           .arg(maxBoards));
    return {};
}

int boardCount()
{
    return std::min(base::arrays().boardComms.count(), maxBoards);
}

int BoardSlot(int board)
{
    const int firstEdaBoard = base::arrays().boardComms.count() - base::settings().EDA_Boards;
    return board < firstEdaBoard ? board : maxBoards - 1 - (board - firstEdaBoard);
}

const platform::Endpoint *udpEndpointOf(Station station)
{
    const TBoardComms *board = recordOf(station);
    return board && board->CommType == TBoardComms::udp ? &board->ControllerSockAddr : nullptr;
}

bool isSmartBatteryBoard(int board)
{
    return isOneOf(base::arrays().boardComms[board].BoardType, SmartBatteryBoard, LaterSmartBatteryBoard);
}

bool isChannelBoard(int board)
{
    return base::shared().boards.has(board);
}

std::vector<int> channelsOf(int board)
{
    std::vector<int> channels;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (boardNumberOf(channel) == board)
            channels.push_back(channel);
    }
    return channels;
}

std::vector<int> inTurnsOfBoards(std::vector<int> channels)
{
    std::ranges::stable_sort(channels, {},
                             [](int channel) { return +base::shared().extParams[channel].BrdPos; });
    return channels;
}

int boardNumberOf(int channel)
{
    return base::shared().extParams[channel].BrdNr;
}

records::TVBBrdTypeStruct &boardOf(int channel)
{
    return base::shared().boards[boardNumberOf(channel)];
}

std::optional<int> channelOfKey(int key)
{
    const auto &map = base::shared().channelMap;
    if (!map.has(key) || key > lastChannelKey || map[key] >= base::channelCount())
        return std::nullopt;
    return map[key];
}

std::optional<int> channelAt(int board, int position)
{
    const int type = base::settings().SystemType;
    const int positionsPerBoard = formats::positionsPerBoard(type);
    return channelOfKey(board * positionsPerBoard + position);
}

bool IsSecondGenBoard(int channel)
{
    return boards::isSecondGeneration(base::settings().SystemType, boardOf(channel));
}

bool isPulseBoard(const records::TVBBrdTypeStruct &board)
{
    return board.brdType == 3 || board.brdType == 4;
}

bool IsHighPowerBoard(int board)
{
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        if (boardNumberOf(channel) == board
            && isStrong(base::settings().SystemType, base::shared().chParms[channel]))
            return true;
    }
    return false;
}

bool isHighPowerSystem()
{
    const int type = base::settings().SystemType;
    return type == 4 || type == 5;
}

extern "C" quint8 BoardStatusFailed(qint32 board)
{
    return base::isBound() && base::arrays().boardComms.has(board) ? base::arrays().boardComms[board].Failed
                                                                   : 0;
}

} // namespace engine::link
