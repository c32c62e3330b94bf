#pragma once

#include "engine/base/state/arrays.h"
#include "engine/base/stores/procstore.h"
#include "engine/exec/supervision/executechan.h"
#include "engine/library/linkedengine.h"
#include "formats/procedure/reader.h"
#include "records/channelstate.h"
#include "records/position.h"
#include "records/procedures/stepparam.h"
#include "testing/bench/bench.h"
#include "testing/bench/procedure.h"

namespace test {

// A linked engine whose channels' status the test writes by hand, in place of the polling.
class StepBench : public Bench
{
public:
    explicit StepBench(const TesterSetup &setup = {}) : Bench(engine::linkedApi(), setup)
    {
        settings.LogNormalEvents = records::wordTrue;
    }

    // Puts the procedure into the memory of the first channels and has them charge in its first step.
    void run(const std::vector<Step> &steps, int channels = 1)
    {
        const QString path = rootPath + "\\Procedur\\Steps.000";
        putProcedure(path, "By hand", steps);
        const auto procedure =
            must(formats::TReadProcFile::fromFile(path, formats::ProcedureVariant::Engine));
        for (int channel = 0; channel < channels; ++channel) {
            engine::base::ProcRows &rows = engine::base::procRows(channel);
            rows.legacy.assign(procedure.ProcArray.begin(), procedure.ProcArray.begin() + steps.size() + 1);
            rows.text.assign(procedure.ProcArrayStr.begin(),
                             procedure.ProcArrayStr.begin() + steps.size() + 1);
            engine::exec::ClearProcData(channel);
            engine::base::arrays().safety[channel].ProblemBM = 0;
            positions[channel].Stat = records::ChannelState::Active;
            ++positions[channel].HdrPtr;
            status[channel].RF1 = 1;
            status[channel].MRBstate = 8;
            enter(1, channel);
        }
    }

    // From 1.
    void enter(int step, int channel = 0)
    {
        status[channel].Step = quint8(step - 1);
        report(1, channel);
    }

    // A status so many ticks later.
    void report(int ticks, int channel = 0)
    {
        status[channel].test_time += ticks;
        engine::exec::ExecuteChan(channel, false);
    }

    // The same, and a supervision pass.
    void advance(int ticks = 50, int channel = 0)
    {
        report(ticks, channel);
        engine::exec::superviseChan(channel);
    }

    void setVolts(double volts, int channel = 0)
    {
        status[channel].voltage = quint16(std::lround(volts / 5 * 65535));
    }
    void setAmperes(double amperes) { status[0].current = quint16(std::lround(amperes / 5 * 65535)); }
    static quint64 problems(int channel = 0) { return engine::base::arrays().safety[channel].ProblemBM; }
};

} // namespace test
