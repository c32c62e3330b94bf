#include "procedure_editor/core/config/installation.h"
#include "procedure_editor/editing/notices.h"
#include "procedure_editor/windows/mainform.h"
#include "widgets/program.h"

#include <QApplication>

TREVIK_PROGRAM_VERSION(4, 2, 0, 17);

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"Test Editor", ownVersion, "accessories-text-editor"}, [] {
        if (const Result<void> loaded = editor::loadConfiguration(); !loaded) {
            editor::complain(loaded.error());
            return EXIT_FAILURE;
        }
        editor::TMainForm form(ownVersion);
        form.show();
        if (const QStringList arguments = QApplication::arguments(); arguments.size() > 1)
            form.takeArgument(arguments[1]);
        return QApplication::exec();
    });
}
