#include "formats/config/installation.h"
#include "utilities/sysevents/windows/readsyseventsform.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(2, 0, 0, 1);

namespace {

// Unless another is named, the tester's own.
QString chooseLog(const QStringList &arguments)
{
    const auto tester = formats::findInstallation(formats::Tester::TG);
    return arguments.size() > 1 ? arguments[1] : tester ? tester->systemFolder + "\\SysEvent.log" : QString();
}

} // namespace

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"System events", ownVersion, "view-calendar-list"}, [] {
        sysevents::TReadSysEventsForm window;
        window.start(chooseLog(QApplication::arguments()));
        return QApplication::exec();
    });
}
