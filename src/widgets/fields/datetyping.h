#pragma once

class QDateTimeEdit;

namespace widgets {

// By itself such a field takes "31 Dec 2026", typed over a February, for 31 March. With this, a date that is
// typed in full, as the field shows it, is that date. Tab leads to the next field, not to the next part.
void takeWrittenDates(QDateTimeEdit *field);

} // namespace widgets
