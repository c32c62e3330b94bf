#pragma once

#include <QLatin1String>

// What tells the files of a laboratory apart.
namespace formats {

inline constexpr QLatin1String procedureExtension(".000"), waveformExtension(".QWF"), regimeExtension(".QRF");

} // namespace formats
