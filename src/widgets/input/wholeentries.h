#pragma once

class QLineEdit;

namespace widgets {

// For the field of a box that asks for one number or text, and may open while somebody types on. Keys that
// come all at once, as over a remote desktop, are lost in part while one window closes and the next opens.
// The field takes no rest of them, nor the Enter behind it: it keeps its proposal until there is a pause.
void takeWholeEntries(QLineEdit &field);

// For the whole program: notes how fast the keys come.
void guardWholeEntries();

} // namespace widgets
