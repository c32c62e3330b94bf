#include "editors/canprofile/windows/mainform.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(1, 0, 0, 1);

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"TvkCAN Edit", ownVersion, "document-edit"}, [] {
        canedit::TTvkCANEditForm window(QApplication::arguments().value(1));
        window.show();
        return QApplication::exec();
    });
}
