#pragma once

namespace records {

// Why a data point was taken, a step ended or a channel stopped, by its RF2; nullptr for an unknown code.
const char *endText(unsigned code);

} // namespace records
