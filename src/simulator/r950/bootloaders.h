#pragma once

#include "simulator/r950/processor.h"

namespace simulator {

using BootLoaders = std::vector<std::unique_ptr<SimulatedR950Processor>>;

// The twelve processor boards of a high-power system after a loss of power, all in their boot loaders:
// controllers at 192.168.127.40 and .45 with four bricks behind each, auxiliary boards at .80 and .81.
// The addresses between them stop answering pings, so this needs the private network.
Result<BootLoaders> startBootLoaders();

} // namespace simulator
