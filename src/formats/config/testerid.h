#pragma once

#include <QString>

namespace formats {

// Tester_ID.txt: the first three characters of the customer's name, or three blanks where it names none.
QString customerInitials(const QString &systemFolder);

} // namespace formats
