#pragma once

#include "formats/waveform/levelline.h"
#include "platform/texts/regions.h"

namespace formats {

// Finds "1,000" ohms, which may be 1 or 1000. With a thousandth of its ohms a cell gets a thousand times the
// current; of other amounts it gets less.
class UnclearOhms
{
public:
    explicit UnclearOhms(std::string_view file) : m_hasCommas(file.find(',') != file.npos) {}

    void note(const LevelLine &level) // each of the file
    {
        ++m_levels;
        if (m_hasCommas) // few files have any
            look(level);
    }

    // The number of the first such level; 0 if there is none, or if it is clear what the file's commas do.
    int level() const { return m_first > 0 && m_commas.mayPartThousands() ? m_first : 0; }

private:
    void look(const LevelLine &level);

    bool m_hasCommas;
    platform::CommasOfFile m_commas;
    int m_levels = 0, m_first = 0;
};

} // namespace formats
