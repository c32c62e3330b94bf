#pragma once

#include "engine/customer/vesk/station.h"

namespace engine::customer::vesk {

// When the data point is the first of its step, carries out the notes of that step and of the one that has
// ended: switches outputs, measures, judges, and on a failure stops the channel or sends it elsewhere.
void followDataPoint(Station &station, int channel, const records::VBchInfoType &point);

// As the steps have left them that a test went through in earlier runs of the program.
void takeUpOutputs(Station &station, int channel);

} // namespace engine::customer::vesk
