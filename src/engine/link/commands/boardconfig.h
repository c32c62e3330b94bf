#pragma once

namespace engine::link {

// Tells a channel board what it is. Switching delays that could harm its power stage are sent as zeros, and
// the operator is told.
void SendBoardConfig(int board);

} // namespace engine::link
