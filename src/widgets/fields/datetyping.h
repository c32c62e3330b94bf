#pragma once

class QDateTimeEdit;

namespace widgets {

// By itself such a field reads each part as it is typed, and "2026-03-12" may become the year 6031. With this
// it reads all that was typed as a whole (typeddate.h), and refuses in a notice what is no date or time. The
// arrows lead through its parts, and Tab to the next field.
void takeWrittenDates(QDateTimeEdit *field);

} // namespace widgets
