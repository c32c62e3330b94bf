#pragma once

#include <QtGlobal>

// What the operator does to channels. Each checks the right, and may wait for an answer.
namespace frontend {

void suspendCommand(int channel);
void resumeCommand(int channel);

void clearChannel(int channel);
void clearAllCompleted();
void stopAndReset(int channel);
void resetAllChannels();

class ForceStep
{
public:
    // To the next step, and at most once a second.
    void toNextStep(int channel);
    static void toChosenStep(int channel);

private:
    quint64 m_lastTick = 0;
};

} // namespace frontend
