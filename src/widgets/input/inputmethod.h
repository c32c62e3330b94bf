#pragma once

class QLineEdit;

namespace widgets {

// An input method that is on, as on Chinese desktops, takes each key before the program does: it would write
// a scanned command or a number in Chinese. So it gets the keys only where a text is written: not in tables
// that typing doesn't edit, read-only texts, and fields for numbers. applyLook does this for the whole
// program.
void keepInputMethodToTexts();

// Says that the field takes a number; NumberField and spin boxes say so themselves.
QLineEdit *forNumber(QLineEdit *field);

} // namespace widgets
