#pragma once

#include "engine/exec/expressions/channelitems.h"
#include "formats/expression/statements.h"

// What a channel does with its compiled formulas.
namespace engine::exec {

// What a step's function says. A user library may answer any other number, which means nothing.
namespace Verdict {
enum : int { NothingGiven = 0, GoOn = 1, NextStep = 2, Failed = 3, Suspend = 4 };
}

enum CalcError : qint32 { NoCalcError = 0, NoSetpointEntry = 1, LibraryCrashed = 2 };

struct Calculation {
    int verdict = Verdict::NothingGiven;
    formats::SetPointValues values;
    std::optional<quint32> Flag; // what a library's entry returned
    CalcError Error = NoCalcError;
};

// Evaluates the statements, or asks the channel's user library. No set point comes from what the channel
// lacks.
Calculation CalcExpression(const formats::SetPointFormula &formula, ChannelItems &items, bool inPulse);

Result<bool> CalcBoolExpression(const formats::Expression &condition, ChannelItems &items);

// Whether the channel has all that the set points depend on, be it silent for now.
bool canFollow(int channel, const formats::SetPointFormula &formula);

// Returns false while a value is missing. A name that is neither a variable nor a flag is given nothing. A
// failure changes nothing.
Result<bool> SetVar(const formats::Assignment &assignment, ChannelItems &items);

// `number` counts from 1. The channel's next data point carries the change; the flags are saved at once, the
// variable within a second.
void setUserVariable(int channel, int number, float value);
void setGlobalFlag(int number, bool on);

// Makes the value, once there is one, the temperature of the channel's chamber.
Result<void> SetEVChamber(const formats::Expression &temperature, ChannelItems &items);

// The formula with its values, for the operator.
QString ParseSecond(const formats::SetPointFormula &formula, ChannelItems &items);

} // namespace engine::exec
