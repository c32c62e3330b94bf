/*
 * Notes a level's amounts in the file's tally of commas, even after the first level with unclear
 * ohms is found, since level() goes by both.
 */
#include "formats/waveform/unclearohms.h"

namespace formats {

void UnclearOhms::look(const LevelLine &level)
{
    for (const std::string_view number :
         {level.Value, level.LimitValue, level.Duration, level.EndValue, level.ReportValue})
        m_commas.note(number);
    const auto isUnclear = [](std::string_view quantity, std::string_view amount) {
        return letterOf(quantity) == 'R' && platform::mayBeThousands(amount);
    };
    if (m_first == 0 && (isUnclear(level.Mode, level.Value) || isUnclear(level.Limit, level.LimitValue)))
        m_first = m_levels;
}

} // namespace formats
