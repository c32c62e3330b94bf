/*
 * Applies one setting to a whole waveform at a time, with separate values for charge and discharge
 * where these may differ. Where a limit, end or report is absent its value is zeroed too, since
 * Compress() compares these values and would keep apart levels that differ in a meaningless
 * remainder. The functions are independent and change the levels in place, except countLosses(),
 * which compares two states of them.
 */
#include "editors/waveform/core/columns.h"

namespace waveform {

void setLimits(Levels &levels, const LimitSide &charge, const LimitSide &discharge)
{
    for (TQWFStep &level : levels) {
        const LimitSide &side = level.LevelType == 'C' ? charge : discharge;
        level.Limit = side.limit == level.Mode ? char(0) : side.limit;
        level.LimitValue = level.Limit ? side.value : 0;
    }
}

void setEnds(Levels &levels, const EndSide &charge, const EndSide &discharge)
{
    for (TQWFStep &level : levels) {
        const EndSide &side = level.LevelType == 'C' ? charge : discharge;
        level.EndType = side.type;
        level.Oper = side.type ? side.oper : char(0);
        level.EndValue = side.type ? side.value : 0;
    }
}

std::size_t countLosses(const Levels &before, const Levels &after, char TQWFStep::*setting)
{
    // `after` needs at least as many levels as `before`. A change from one letter to another is no
    // loss.
    std::size_t losses = 0;
    for (std::size_t index = 0; index < before.size(); ++index)
        losses += before[index].*setting && !(after[index].*setting) ? 1 : 0;
    return losses;
}

void setReports(Levels &levels, char report, float value)
{
    for (TQWFStep &level : levels) {
        level.Report = report;
        level.ReportValue = report == 'T' || report == 'V' ? value : 0;
    }
}

void setRanges(Levels &levels, quint8 range)
{
    for (TQWFStep &level : levels)
        level.Range = range;
}

void selectAllRanges(Levels &levels, const TChanSpec &spec)
{
    for (TQWFStep &level : levels)
        level.Range =
            level.Mode == 'I' ? quint8(spec.rangeFor(level.LevelType, level.ModeValue)) : quint8(Range::Auto);
}

} // namespace waveform
