#pragma once

#include <QEvent>

namespace widgets {

// Whether the button or entry of a menu cancels or stops something. Such a command acts whatever is still
// being typed, and whichever window that belongs to.
bool actsAnyway(const QObject *command);

// Before an entry of a menu acts, in whatever way it was chosen: false if a field holds it back, because what
// is typed there can't be taken. The field gets this event by a filter on the program, and ignores it.
bool mayAct(QObject &command);
QEvent::Type aboutToAct();

} // namespace widgets
