// A window that closes at once, unless it is told to "stay". It may be told that all is "saved".
#include "widgets/program.h"
#include "widgets/windows/logout.h"

#include <QApplication>
#include <QCloseEvent>

namespace {

struct Window : QWidget {
    void closeEvent(QCloseEvent *event) override
    {
        event->setAccepted(!QApplication::arguments().contains("stay"));
    }
};

} // namespace

int main(int argc, char **argv)
{
    return widgets::runProgram(argc, argv, {"unsaved_window"}, [] {
        Window window;
        widgets::closeBeforeLogout(window, [] { return !QApplication::arguments().contains("saved"); });
        window.show();
        return QApplication::exec();
    });
}
