#pragma once

#include "formation/core/files/commandfiles.h"
#include "formation/core/model.h"

#include <map>

namespace formation {

// The cells whose start is on its way: the tester hasn't shown them running yet.
class Launches
{
public:
    void add(const std::vector<CellStart> &cells);
    void remove(const std::vector<int> &channels);
    bool has(int channel) const { return m_launches.contains(channel); }
    std::vector<int> channels() const;

    // One that was suspended meanwhile must rest again once it comes up.
    void setResting(int channel, bool rests);
    bool mustRest(int channel) const;

    void forgetRunning(const std::vector<Cell> &cells);

    // Takes out those that stay idle though the tester has served them, by the reason that it gave.
    std::map<QString, std::vector<int>> takeRefused(const std::vector<ServedStart> &served,
                                                    const std::vector<Cell> &cells);

private:
    struct Launch {
        bool rests = false;
        int idleLooks = 0;
    };
    std::map<int, Launch> m_launches; // by channel
};

} // namespace formation
