/*
 * Builds the window that shows an error of the instrument's library together with a fixed list of
 * remedies. The text goes into a read-only memo, an OK button closes the window, and the caller
 * gets it without its being shown here.
 */
#include "engine/instruments/drivers/parstat/errorwindow.h"

#include "platform/texts/text.h"
#include "widgets/windows/dialog.h"

#include <QFontDatabase>
#include <QPlainTextEdit>

namespace engine::instruments {
namespace {

constexpr char instrumentId[] = "12030069";
constexpr QSize windowSize(420, 600);
constexpr int memoPoints = 9;

constexpr char advice[] =
    "Exception: \n%1\n\nInstrument ID: %2\nFailed to connect or communicate with the instrument.\n\n"
    "Please try the following:\n\n"
    "1. Power cycle the instrument. \n  - If this does not help, try step 2.\n\n"
    "2. This may be a USB compatibility issue.\n\n"
    "[! Virtual Machine]\n"
    "If using a virtual machine, you may need to re-register your instrument. In situations where device "
    "manager no longer sees the instrument or one suspects there's been a device disconnection and the "
    "instrument is no longer visible to the virtual machine!\n"
    " 1. Shutdown the virtual machine\n"
    " 2. Open settings to the virtual machine, select USB\n"
    " 3. Remove the Instrument if listed, if not continue\n"
    " 4. Disconnect the device's USB from the server\n"
    " 5. Plug the USB back in\n"
    " 6. Add the device back to the virtual machine\n"
    " 6. Check device manager on re-start!\n\n"
    "If situation persists, please contect your device manufacturer about your specific, likely unique "
    "situation.";

} // namespace

QWidget *instrumentErrorWindow(const QString &error, QRect bounds)
{
    const QString said = platform::trim(error);
    auto *window =
        new widgets::Dialog("InstrumentErrorForm", QString("Instrument Error! [%1]").arg(instrumentId));
    // Both places are filled in one go, so a %2 within the library's own text stays as it is. A
    // text that is blank after trimming becomes "None!".
    auto *memo = window->add(
        new QPlainTextEdit(QString(advice).arg(said.isEmpty() ? "None!" : said, instrumentId)), 1);
    memo->setObjectName("Memo");
    memo->setReadOnly(true);
    memo->setTabChangesFocus(true);
    QFont font = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    font.setPointSize(memoPoints);
    memo->setFont(font);
    window->setEnterButton(window->addButton(
        "OKBtn", "OK", [window] { window->close(); }, QDialogButtonBox::AcceptRole));

    // Belongs before the window is shown, since Qt hides a visible window when its flags change.
    window->setWindowFlag(Qt::WindowStaysOnTopHint);
    window->resize(windowSize);
    // The size must be set by now, as half of it is taken off the centre. Bounds of 1920 by 1080
    // at the origin have their centre at 959, 539; less 209, 299 the corner lies at 750, 240.
    if (!bounds.isEmpty())
        window->move(bounds.center() - window->rect().center());
    return window;
}

} // namespace engine::instruments
