#pragma once

#include "records/forward.h"
#include "records/numbers.h"

#include <array>

// A channel's calibration and safety values in the units of its board.
namespace metrology {

struct CalibrationSource {
    int systemType = 0;
    const records::TVBChParm &channel;
    const records::TVBExtParam &ext;
    const records::TVBBrdTypeStruct &board;
    const records::VBPositionData &position;
};

// All zeros for a channel without a voltage span.
records::MdlParam BuildCalMessage(const CalibrationSource &source);

// Slope and offset of the outputs of ranges 4 to 1, first for charging and then for discharging.
std::array<records::u16, 16> calConstants(const records::TVBChParm &channel);

// The same for the boards that take them as a table: offset and slope, charging and discharging in turn.
using CalTable = std::array<records::u16, 48>;
CalTable calTable(const records::TVBChParm &channel);       // system types 6 and 7
CalTable markedCalTable(const records::TVBChParm &channel); // system types 4 and 5
CalTable defaultCalTable();                                 // changes nothing

std::array<records::i32, 4> powerSafetyBlock(const records::TVBChParm &channel);

// On these systems the outputs' slopes and offsets are whole-number scales of another meaning.
constexpr bool hasOutputScales(int systemType)
{
    return systemType == 6 || systemType == 7;
}

enum class Constant { VoltageSlope, CurrentSlope, ExternalSlope, Offset, OutputSlope, OutputOffset };

// Whether the value would reach the board as itself. A voltage slope must not reach it as 0, which would
// blind the safe voltages.
bool boardCanHold(Constant constant, float value, int systemType);

// Half of the magnitude, with the sign in bit 15.
records::u16 ToHalfSignedWord(double value);

} // namespace metrology
