#pragma once

#include "records/readings.h"
#include "records/status.h"

namespace engine::link {

records::ChannelMeasurements measureChannel(int channel, const records::VBchInfoType &status);

} // namespace engine::link
