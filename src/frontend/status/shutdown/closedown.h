#pragma once

namespace frontend {

// Closes the links and the data files, tells of a shutdown for safety, and ends the program. A step that
// fails is logged, and the others follow.
void closeDown();

} // namespace frontend
