#pragma once

namespace widgets {

// From now on the messages and questions of platform/messages.h appear in modal boxes.
// Every program with windows calls this once, after its application object was made.
void installMessageBoxes();

} // namespace widgets
