#pragma once

#include "frontend/start/aim.h"

// What the operator does to channels. Each checks the right, and may wait for an answer. Behind that it acts
// only on what he looked at; a suspend always acts.
namespace frontend {

void suspendCommand(int channel);
// Of a cell that somebody stands at, who doesn't see the screen: a login that is cancelled names it. False
// while somebody else logs in, and it has to wait.
bool suspendScanned(int channel);

void clearChannel(const Aim &aim);
void clearAllCompleted();
void stopAndReset(const Aim &aim);
void resetAllChannels();

class ForceStep
{
public:
    // To the next step, and at most once a second.
    void toNextStep(const Aim &aim);
    static void toChosenStep(const Aim &aim);

private:
    quint64 m_lastTick = 0;
};

} // namespace frontend
