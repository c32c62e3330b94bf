#pragma once

#include <QString>

namespace engine::link {

// Why the channel is in the state Problem, or still in Start, and what to do about it. The export DispProblem
// shows it.
QString problemText(int channel);

} // namespace engine::link
