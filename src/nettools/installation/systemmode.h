#pragma once

namespace nettools {

// The tester software on this computer: this system's, which counts steps from 0, or the newer one.
enum class SystemMode { Nothing, Legacy, VeruZuv };

// A tester that runs decides; else the one that is installed; else the operator.
SystemMode DetectSystemMode();

} // namespace nettools
