#include "viewer/windows/main/mainwindow.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(2, 0, 0, 1);

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"Data Scope 2", ownVersion, "view-form-table"}, [] {
        viewer::TDataScope2Form window;
        window.start(QApplication::arguments().value(1));
        return QApplication::exec();
    });
}
