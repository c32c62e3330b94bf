/*
 * Shows a small modal dialog with the application's icon, name, version and the time stamp of its
 * executable file, which stands as the release date.
 */
#include "procedure_editor/windows/aboutbox.h"

#include "platform/files/files.h"
#include "platform/time/datetime.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/dialog.h"

using namespace widgets;

namespace editor {

void showAboutBox(QWidget *parent, platform::ProgramVersion version)
{
    constexpr int pictureSize = 64;
    // If the time of the executable can't be read, 0 is used, so the dialog still opens.
    const platform::DateTime built = platform::fileTime(QApplication::applicationFilePath()).value_or(0);
    Dialog dialog("AboutBox", "About", parent);
    QLabel *picture = label("Picture");
    picture->setPixmap(QApplication::windowIcon().pixmap(pictureSize));
    QLabel *product = label("ProductName", "Trevik Test Editor");
    setEmphasis(*product, 14);
    dialog.add(row(
        {picture,
         column({product,
                 label("Version", QString("Version: %1.%2    32-bit").arg(version.major).arg(version.minor)),
                 label("Release",
                       "Release:  " + platform::formatDateTime(u"yyyy - MMM - dd   hh:mm:ss", built))})}));
    QPushButton *ok = dialog.addButton("OKBtn", "OK", [&] { dialog.accept(); });
    // Both Enter and Escape press OK, for the dialog has nothing to cancel.
    dialog.setEnterButton(ok);
    dialog.setEscapeButton(ok);
    runModal(dialog);
}

} // namespace editor
