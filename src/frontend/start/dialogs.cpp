/*
 * Keeps one start dialog, built at the first opening and used again later; before that it counts
 * as not visible, and a cancel does nothing.
 */
#include "frontend/start/dialogs.h"

#include "frontend/start/dialog/startdialog.h"

#include <QPointer>

namespace frontend {
namespace {

QPointer<start::Initialize2> startDialog;

} // namespace

bool openStartDialog(QWidget &mainWindow, const StartOpening &opening)
{
    if (!startDialog)
        startDialog = new start::Initialize2(mainWindow);
    return startDialog->openFor(opening);
}

bool isStartDialogVisible()
{
    return startDialog && startDialog->isVisible();
}

void cancelStartDialog()
{
    if (startDialog)
        startDialog->reject();
}

} // namespace frontend
