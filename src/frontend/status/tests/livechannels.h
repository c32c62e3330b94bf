#pragma once

#include "frontend/startup/state/state.h"
#include "records/channel.h"
#include "records/channelstate.h"
#include "records/devices/auxiliary.h"
#include "records/devices/type18chamber.h"
#include "records/position.h"
#include "records/positionext.h"
#include "records/status.h"
#include "records/vocabulary.h"
#include "testing/frontend/standin.h"
#include "testing/windows/windows.h"

namespace frontend {

// Channels of 0 to 5 V, 2 A in charge and 4 A in discharge, whose readings the test sets. No board is polled.
class LiveChannels : public testing::Test
{
protected:
    LiveChannels()
    {
        test::must(dll::attach());
        makeChannels(16);
    }
    ~LiveChannels() override { dll::detach(); }

    static void makeChannels(int count)
    {
        State &tester = state() = {};
        tester.paths.SysPath = "C:\\Trevik\\System\\Lab1";
        tester.settings.Max_Channels = qint16(count);
        tester.positions.resize(count);
        tester.status.resize(count);
        tester.extParams.resize(count);
        tester.QuickTraces.resize(count);
        tester.chParms.assign(count, {.chg = {.Imax = 2}, .dis = {.Imax = 4}, .maxV = 5});
        tester.boards.assign(count / 8, {.activeChan = 7, .minorTic = 1250});
        for (int channel = 0; channel < count; ++channel) {
            tester.status[channel].Chan = quint8(channel);
            tester.extParams[channel].BrdNr = qint16(channel / 8);
            tester.BoardPositionTable.push_back(quint16(channel));
        }
    }

    // `share` is that of the current's full scale.
    static void run(int channel, records::Mode mode, double volts, double share = 0)
    {
        state().positions[channel].Stat = ChannelState::Active;
        state().status[channel].RF1 = quint8(mode);
        state().status[channel].voltage = quint16(qRound(volts / 5 * 65535));
        state().status[channel].current = quint16(qRound(share * 65535));
    }

    // Of the charge counter, which adds the raw current a hundred times a second.
    static constexpr qint64 hourAtFullScale = 65535ll * 100 * 3600;
};

} // namespace frontend
