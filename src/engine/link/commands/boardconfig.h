#pragma once

namespace engine::link {

// Tells a channel board what it is. Switching delays that could harm its power stage are sent as zeros, and
// the operator is told. False: the board didn't answer.
bool SendBoardConfig(int board);

} // namespace engine::link
