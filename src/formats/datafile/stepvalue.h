#pragma once

#include "formats/datafile/readdata.h"

namespace formats {

// A step's value in the unit of its mode: "0.5C" is half the test's C rate. Nothing for a formula or the
// like.
std::optional<float> StepValueToNumber(const QString &value, const THeaderData &header);

} // namespace formats
