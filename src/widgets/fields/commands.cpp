/*
 * Tells from a caption's first word whether a command stops something, and asks the program's
 * event filters whether another may act.
 */
#include "widgets/fields/commands.h"

#include "platform/oneof.h"

#include <QCoreApplication>
#include <QVariant>

namespace widgets {

bool actsAnyway(const QObject *command)
{
    const QString caption = command->property("text").toString().remove(u'&');
    return platform::isOneOf(caption.section(u' ', 0, 0), "Cancel", "Close", "Exit", "Suspend", "Stop",
                             "Abort", "Off");
}

bool mayAct(QObject &command)
{
    // An event starts out accepted, so without an objection the command acts.
    QEvent event(aboutToAct());
    QCoreApplication::sendEvent(&command, &event);
    return event.isAccepted();
}

QEvent::Type aboutToAct()
{
    static const auto type = QEvent::Type(QEvent::registerEventType());
    return type;
}

} // namespace widgets
