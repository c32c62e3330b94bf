/*
 * Pairs the two position records of one stopped test, as values.
 */
#pragma once

#include "records/position.h"
#include "records/positionext.h"

namespace engine::neighbours {

struct StoppedTest {
    records::VBPositionData position;
    records::VBPositionDataExt extension;
};

} // namespace engine::neighbours
