#include "nettools/jsonprobe/mainform.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(1, 0, 0, 1);

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"JsonProbe", ownVersion, "network-connect"}, [] {
        jsonprobe::TMainForm window;
        window.show();
        return QApplication::exec();
    });
}
