#pragma once

#include "records/position.h"

namespace engine::neighbours {

struct StoppedTest {
    records::VBPositionData position;
    records::VBPositionDataExt extension;
};

} // namespace engine::neighbours
