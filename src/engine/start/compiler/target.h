#pragma once

#include "engine/start/compiler/steptext.h"
#include "records/channel.h"
#include "records/devices/panelkind.h"
#include "records/numbers.h"
#include "records/system.h"

namespace engine::start {

enum class Side { Charge, Discharge };

inline constexpr int autoRangeCode = 0; // the board chooses
inline constexpr int fullRangeCode = 4;
inline constexpr int rangeCount = 4;

// "1" to "4" or "A"; anything else means the full range.
constexpr int rangeCodeOf(char range)
{
    if (range >= '1' && range <= '4')
        return range - '0';
    return range == 'A' || range == 'a' ? autoRangeCode : fullRangeCode;
}

constexpr double rangeRatioOf(const records::CdParm &side, int range)
{
    return range == 1 ? side.Ratio1 : range == 2 ? side.Ratio2 : range == 3 ? side.Ratio3 : side.Ratio4;
}

// The values of a board's SpecialRange.
namespace SpecialRange {
enum : int { Dual = 1, Triple = 2, OtherCombined = 3, HyperSwitching = 4 };
}

// The bits of a channel's ExtParam.mode.
namespace ExternalMode {
enum : int { Charger = 1, Load = 2 };
}

// All that the compiler knows of the channel for which it works.
struct CompileTarget {
    records::TSystemRecord settings{};
    records::TVBChParm channel{};
    records::TVBExtParam ext{};
    records::TVBBrdTypeStruct board{};
    Rates rates;

    bool isCombined = false;
    records::TVBChParm nextChannel{}; // of a combined channel
    bool isHighPowerBoard = false;
    records::u16 presentVoltage = 0; // as the board reported it
    // How many, by records::PanelKind from Voltage on
    std::array<records::u16, records::PanelKind::Pressure> auxInputs{};
    int SMBbrd = 0; // from 1; 0 without a smart battery
    int balancerBoards = 0;

    bool isSystem(auto... types) const { return ((settings.SystemType == types) || ...); }
    bool isBoard(auto... types) const { return ((board.brdType == types) || ...); }

    records::CdParm parameters(Side side) const { return side == Side::Charge ? channel.chg : channel.dis; }
    // The ratios of both directions stand on the charge side.
    double rangeRatio(int range) const { return rangeRatioOf(channel.chg, range); }
    double voltageSpan() const { return double(channel.maxV) - channel.minV; }

    int TickGroup() const { return board.activeChan + 1; } // the channels that share the board's time
    // In hundredths of a second.
    float TickLength() const;
    // Of a step that lasts as long as ParseHmsTime says; not rounded.
    double ticksIn(double time) const;
};

} // namespace engine::start
