#pragma once

#include "engine/base/neighbours/dialogs.h"
#include "platform/bytes.h"
#include "records/boardmessage.h"
#include "records/devices/auxiliary.h"
#include "records/positionext.h"
#include "testing/bench/stepbench.h"

#include <gmock/gmock.h>

namespace test {

// The hand-driven tester with a simulated board that takes its commands and is never polled.
class Steps : public testing::Test, public StepBench
{
public:
    explicit Steps(const TesterSetup &setup = {.auxBoards = 1}) : StepBench(setup), board(addBoard())
    {
        InitLAN(adapter, sysPath.toLatin1());
        initialize();
        LoadPosXX();
        for (engine::base::TBoardComms &comms : engine::base::arrays().boardComms)
            comms.NextPing = std::numeric_limits<qint64>::max() / 2;
        s_commands.clear();
        engine::neighbours::dialogs().AddCommStatsMessage = [](const records::MsgType &request, bool,
                                                               quint16 outcome) {
            if (engine::link::Outcome(outcome) != engine::link::Outcome::TimeOut) // or else it is sent again
                note(platform::bytesOf(request));
        };
    }

    // What moved or stopped a channel since the last call.
    static QStringList commands() { return std::exchange(s_commands, {}); }

    // The channel's inputs are two voltages and two pressures that read as they are given here.
    void setAuxInputs(std::array<quint16, 4> raw)
    {
        engine::base::arrays().auxAssignments[0] = {.NrInput = {2, 0, 0, 2}, .AbsAuxPos = {1, 2, 3, 4}};
        for (std::size_t i = 0; i < raw.size(); ++i) {
            auxBoards[0].Panel[0].Input[i].Cal = {1, 0};
            rawAuxReadings[0].Input[i + 1] = raw[i];
        }
        engine::base::arrays().auxBuffers[0].BufSize = 1;
    }

    float variable(int number) const { return positionExts[0].VarF[number - 1]; }

    simulator::SimulatedBoard &board;

private:
    static void note(QByteArrayView request)
    {
        const auto at = [&](int offset) { return int(quint8(request[offset])); };
        const int command = at(16) & ~7, position = at(16) & 7, kindOfGoto = at(17);
        if (command == 32)
            s_commands << "safety stop";
        else if (command == 16 && kindOfGoto == 0)
            s_commands << "next step";
        else if (command == 16 && kindOfGoto == 1)
            s_commands << QString("%1: %2 to %3 by %4").arg(position).arg(at(19)).arg(at(20)).arg(at(21));
        else if (command == 16)
            s_commands << QString("record %1").arg(at(21));
    }

    static inline QStringList s_commands;
};

} // namespace test
