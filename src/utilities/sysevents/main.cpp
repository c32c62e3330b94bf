#include "utilities/sysevents/windows/readsyseventsform.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(2, 0, 0, 1);

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"System events", ownVersion, "view-calendar-list"}, [] {
        sysevents::TReadSysEventsForm window;
        window.start(QApplication::arguments().value(1));
        return QApplication::exec();
    });
}
