#pragma once

namespace records {

inline constexpr int maxProcedureSteps = 128;
inline constexpr int maxProcedureRows = maxProcedureSteps + 1; // row 0 is the header

} // namespace records
