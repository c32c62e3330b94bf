#include "labels/trayloader/windows/mainform.h"
#include "widgets/fields/scans/scaninput.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(1, 0, 0, 1);

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"Trevik Barcode", ownVersion, "view-list-icons"}, [] {
        widgets::ScanInput::guardAllWindows();
        trayloader::TMainForm window;
        window.show();
        return QApplication::exec();
    });
}
