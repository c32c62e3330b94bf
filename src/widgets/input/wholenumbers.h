#pragma once

namespace widgets {

// A double click marks a whole number, where Qt would end at the decimal point. So is the number marked that
// has the focus as a window or a page of tabs opens, until somebody types or clicks there, and a zero that
// nobody typed by the first click into its field: a 2 before it would be 20. applyLook does this for all
// fields of the program.
void markWholeNumbers();

} // namespace widgets
