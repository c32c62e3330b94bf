#pragma once

#include "engine/api/link.h"
#include "engine/link/wire/frame.h"

// Moving a running channel off its step. ChForceStepDLL and ChForceStepFromToDLL are exports.
namespace engine::link {

// What RF2 tells of a step that was ended from outside.
inline constexpr int operatorForcedStep = 199;

// The step behind the last level of a waveform. Whoever forces a channel there has it leave the waveform.
inline constexpr int behindWaveform = 128;

// A jump on the board, which moves the channel only from the step `from`. Steps count from 1.
struct Jump {
    int from = 0;
    int to = 0;
    int reason = operatorForcedStep; // for RF2
    bool isFast = false;
};
void goToStep(int channel, const Jump &jump);
// Jumps from wherever the board has the channel by now; from `jump.from` if it doesn't tell.
void jumpFromPresentStep(int channel, Jump jump);

// Asks the board for a data record with this end code; the channel stays in its step.
void SendGotoStep(int channel, int endCode);

enum class GotoKind : quint8 { NextStep = 0, FromTo = 1, Report = 2 };

// The form for boards of the second generation, which carries an inverted copy of itself.
Outcome SendGuardedGoto(int channel, GotoKind kind, quint8 from, quint8 to, quint8 code, bool noWait);

} // namespace engine::link
