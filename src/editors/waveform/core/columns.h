#pragma once

#include "editors/waveform/core/chanspec.h"

// One setting for all levels of a direction. Levels without a type go with the discharges.
namespace waveform {

struct LimitSide {
    char limit = 0;
    float value = 0;
};
// A level whose mode is the same quantity keeps no limit.
void setLimits(Levels &levels, const LimitSide &charge, const LimitSide &discharge);

struct EndSide {
    char type = 0;
    char oper = '>';
    float value = 0;
};
void setEnds(Levels &levels, const EndSide &charge, const EndSide &discharge);

// How many levels have the setting before, and none of the kind after.
std::size_t countLosses(const Levels &before, const Levels &after, char TQWFStep::*setting);

void setReports(Levels &levels, char report, float value);
void setRanges(Levels &levels, quint8 range);
void selectAllRanges(Levels &levels, const TChanSpec &spec);

} // namespace waveform
