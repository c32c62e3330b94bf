#include "platform/files/files.h"
#include "utilities/statustray/windows/statustrayform.h"
#include "widgets/fields/scans/scaninput.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(1, 0, 0, 1);

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"Trevik View Formation Tray", ownVersion, "view-grid"}, [] {
        widgets::ScanInput::guardAllWindows();
        statustray::TStatusTrayForm window;
        window.show();
        const QString path = QApplication::arguments().value(1);
        if (!path.isEmpty() && platform::fileExists(path))
            window.open(path);
        return QApplication::exec();
    });
}
