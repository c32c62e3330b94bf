#pragma once

#include "records/forward.h"

namespace engine::link {

// The bits of a status record's `cycle` that count cycles. Above them stand the alarm inputs of the board
// that has them.
inline constexpr qint32 cycleMask = 0xFFFFFF;

records::ChannelMeasurements measureChannel(int channel, const records::VBchInfoType &status);

// The amperes of a full count, in the range and the mode of `status`.
float measuredFullScale(int channel, const records::VBchInfoType &status);

} // namespace engine::link
