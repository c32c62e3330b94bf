#pragma once

#include "engine/start/waveform/levelstep.h"

#include <map>

namespace engine::start {

// Whether a channel can play all levels of a file, without compiling each: two levels that differ in their
// numbers alone speak for all that lie between them.
class OutermostLevels
{
public:
    using Numbers = std::array<double, 5>; // of the value, the limit, the end, the report, and the duration

    struct Refused {
        int line = 0;
        Refusal refusal;
    };

    // `text` is that of the line, and must outlive this.
    void add(int number, std::string_view text, const formats::LevelLine &line, const Numbers &numbers);
    // The first of the outermost levels that can't be compiled.
    std::optional<Refused> findRefused(const CompileTarget &target) const;

private:
    struct Level {
        double amount = 0;
        int number = 0;
        std::string_view text;
    };
    struct Bounds {
        Level lowest, highest;
    };
    using Kind = std::array<char, 8>;

    std::map<Kind, std::array<Bounds, std::tuple_size_v<Numbers>>> m_bounds;
};

} // namespace engine::start
