#include "engine/link/wire/boardtable.h"

#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/logging.h"
#include "engine/link/vocabulary.h"
#include "formats/config/defaults.h"
#include "platform/files.h"
#include "platform/inichange.h"

namespace engine::link {
namespace {

using base::TBoardComms;

constexpr int lastChannelKey = 8160;
constexpr qint16 smallSystemPingRate = 350;
constexpr quint16 otherBoardPort = 10040;
constexpr int firstHostNumber = 100;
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
    const auto isOn = [&](QStringView section, const QString &key, bool value) {
        platform::settle(ini, section, key, value);
        return value;
    };
    const QString prefix = isOn(u"General", "DefAddrRange", true) ? "192.168.126." : "172.16.127.";
    const quint16 port = isOn(u"General", "DefPort", true) ? defaultBoardPort : otherBoardPort;
    for (int number = 0; number < boards.count(); ++number) {
        if (!isOn(u"Enabled", QString::asprintf("Brd_%02d", number), false))
            continue;
        TBoardComms &board = boards[number];
        board.CommType = TBoardComms::udp;
        board.IPaddr = prefix + QString::number(firstHostNumber + number);
        board.Port = port;
        board.ControllerSockAddr = {platform::parseAddress(board.IPaddr).value_or(0), port};
    }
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
    const records::TVBBrdTypeStruct &board = boardOf(channel);
    return base::settings().SystemType == 0 && (board.activeChan != 0 || board.SpecialRange == 4);
}

bool isPulseBoard(const records::TVBBrdTypeStruct &board)
{
    return board.brdType == 3 || board.brdType == 4;
}

bool hasSeveralRanges(const records::TVBBrdTypeStruct &board)
{
    return isOneOf(board.brdType, 1, 3, 6, 7);
}

bool IsHighPowerBoard(int board)
{
    constexpr float highPowerWatts = 300;
    if (!isOneOf(base::settings().SystemType, 0, 6))
        return false;
    for (int channel = 0; channel < base::channelCount(); ++channel) {
        const records::TVBChParm &limits = base::shared().chParms[channel];
        if (boardNumberOf(channel) == board
            && limits.maxV * std::max(+limits.chg.Imax, +limits.dis.Imax) >= highPowerWatts)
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
