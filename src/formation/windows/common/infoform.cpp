/*
 * Shows a barcode for 100 ms in a window that takes no focus, so that typing goes on in the window
 * below.
 */
#include "formation/windows/common/infoform.h"

#include "widgets/fields/controls.h"

#include <QTimer>

namespace formation {

using namespace std::chrono_literals;

TInfoForm::TInfoForm(const QString &title, const QString &text, QWidget *parent)
    : Dialog("InfoForm", title, parent)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setWindowFlags(Qt::Tool | Qt::WindowStaysOnTopHint | Qt::WindowDoesNotAcceptFocus);
    add(widgets::label("InfoMemo", text));
}

void TInfoForm::showBarcode(QWidget *parent, const QString &code)
{
    auto *window = new TInfoForm("Barcode", code, parent);
    window->show();
    // Closing deletes the window; as it is also the timer's context, an earlier close cancels the
    // call.
    QTimer::singleShot(100ms, window, [window] { window->close(); });
}

} // namespace formation
