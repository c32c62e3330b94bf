#pragma once

#include "engine/api/link.h"
#include "engine/base/stores/procstore.h"
#include "engine/link/supervision/channelstate.h"
#include "engine/link/tests/linkbench.h"
#include "records/channelstate.h"
#include "records/position.h"

namespace test {

// What the neighbours were asked, in order. Their functions carry no context.
inline QStringList asked;

class SupervisedBench : public LinkBench
{
public:
    explicit SupervisedBench(const TesterSetup &setup = {}) : LinkBench(setup) { asked.clear(); }

    // As if the channel's board had reported it, of a test unless the channel is available.
    void reports(int channel, records::ChannelState state, int mode, int RF2 = 0)
    {
        positions[channel].Stat = state;
        if (state != records::ChannelState::Available && positions[channel].HdrPtr == 0)
            positions[channel].HdrPtr = 1;
        status[channel].RF1 = quint8(mode);
        status[channel].RF2 = quint8(RF2);
    }

    // The state machine alone, whatever has become of the board's link.
    void follow(int channel)
    {
        engine::link::beginPassOverChannels();
        engine::link::UpdateChannelState(status[channel].RF1, status[channel].RF2, channel);
    }

    // `step` counts from 0.
    void standsAt(int channel, int step, const formats::StepParamStr &row)
    {
        auto &rows = engine::base::procRows(channel).text;
        rows.resize(std::max(rows.count(), step + 2));
        rows[step + 1] = row;
        status[channel].Step = quint8(step);
    }

    // Runs the front end's main timer until the condition holds.
    bool runUntil(const std::function<bool()> &condition)
    {
        return eventually([&] {
            MainPollTester(0);
            UpdateStat();
            return condition();
        });
    }

    QStringList messages(int count)
    {
        eventually([&] { return user.seen().size() >= count; });
        return user.seen();
    }
};

} // namespace test
