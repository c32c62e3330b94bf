#include "frontend/start/dialogs.h"

#include "platform/messages.h"

namespace frontend {
namespace {

void tellUnavailable()
{
    platform::notify({.text = "This dialog is not available.", .title = "Operator Alert"});
}

} // namespace

bool openStartDialog(QWidget &, const StartOpening &)
{
    tellUnavailable();
    return false;
}

bool isStartDialogVisible()
{
    return false;
}

void openSuspendDialog(QWidget &)
{
    tellUnavailable();
}

void openResumeDialog(QWidget &)
{
    tellUnavailable();
}

void suspendChannel(int)
{
    tellUnavailable();
}

} // namespace frontend
