#pragma once

#include "engine/base/unit.h"
#include "formats/procedure/steprows.h"

#include <QStringView>

// The channels of a chamber wait for each other at a chamber step. Then the chamber gets its set point, and
// when it is there they all go on. The export ProcessEVChamber takes each chamber one stage further.
namespace engine::link {

// TEVChamberStatus::ChamberState
enum ChamberStage : quint8 { SetPointDue = 0, SetPointSent = 1, SetPointReached = 2, ChannelsReleased = 3 };

Unit &chambersUnit();

bool waitsForChamber(int channel);
// Whether the channel has been told to leave the chamber step in which it still stands by its last status.
bool isReleased(int channel);
// To be called when the channel runs. If it does so in another step, it waits anew once it is back at that
// one.
void endRelease(int channel);

// Moves released channels on, one on each board at a call.
void ForceChamberSteps();
void ForceEnvChamberStep(int channel);

// A long power failure gives a chamber another temperature than its tests want. The tests' own stays stored,
// and is sent again with the first of them that goes on.
void setTestTemperatureAside(int chamber);
bool hasTestThatGoesOn(int chamber);

// Forgets what another test has set there.
void forgetSetPoint(int chamber);

// Sets the chamber as these steps would have, the last one first, for a test that begins behind them. It
// doesn't wait for the chamber.
void setAsBehindSteps(int chamber, const std::vector<formats::StepParamStr> &steps);

// A new temperature for the channel's chamber: 0 when done, 1 when it has none.
int SetChannelChamberValue(int channel, float value);

// "1" sets a bit of `outputs`, "x" one of `mask`; the highest comes first. A text of another length than
// `width` changes nothing. False for that, and for other characters than these and "0".
bool ParseDigitalPattern(QStringView text, quint16 &outputs, quint16 &mask, int width = 16);

} // namespace engine::link
