#pragma once

class QPoint;

namespace widgets {

// For the whole program. Gloves and shaky hands move the mouse while they click: until the pointer has left
// the place of the press, it hasn't moved. Every pixel counts on sliders, where colors are mixed, on the
// title of a window in a window, and in texts, on borders and wherever else the pointer's shape promises it.
void forgiveSlippedClicks();

// Whether a click may slip from one to the other.
bool isSlip(QPoint from, QPoint to);

} // namespace widgets
