#include "nettools/nettest/windows/mainform.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(1, 0, 0, 1);

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"TvkNetTest", ownVersion, "network-connect"}, [] {
        nettest::TForm1 window;
        window.show();
        return QApplication::exec();
    });
}
