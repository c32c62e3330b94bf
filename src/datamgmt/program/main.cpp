#include "datamgmt/program/windowkinds.h"
#include "platform/files/file.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(2, 0, 0, 1);

int main(int argc, char **argv)
{
    using namespace datamgmt;
    return widgets::runProgram(argc, argv, {"KVEL client", ownVersion, "office-chart-line"}, [] {
        platform::raiseOpenFileLimit(); // each window holds the data files of its cells open
        TMainForm window(windowKinds());
        window.start(QApplication::arguments().mid(1));
        return QApplication::exec();
    });
}
