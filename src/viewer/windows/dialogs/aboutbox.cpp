#include "viewer/windows/dialogs/aboutbox.h"

#include "platform/files/files.h"
#include "platform/time/datetime.h"
#include "widgets/fields/controls.h"

#include <QApplication>

namespace viewer {

using namespace widgets;

TAboutBox::TAboutBox(QWidget *parent) : Dialog("AboutBox", "About", parent)
{
    constexpr int pictureSize = 64, productPoints = 14;
    const platform::DateTime linked = platform::fileTime(QApplication::applicationFilePath()).value_or(0);
    QLabel *picture = label("ProgramIcon"), *product = label("ProductName", "Data Scope 2");
    picture->setPixmap(QApplication::windowIcon().pixmap(pictureSize));
    setEmphasis(*product, productPoints);
    add(row(
        {picture,
         column({product, label("Version", "Version: " + QApplication::applicationVersion() + "   64-bit"),
                 label("Release",
                       "Release: " + platform::formatDateTime(u"yyyy - MMM - dd   hh:mm:ss", linked))})}));
    QPushButton *ok = addButton(
        "OKBtn", "OK", [this] { accept(); }, QDialogButtonBox::AcceptRole);
    setEnterButton(ok);
    setEscapeButton(ok);
}

} // namespace viewer
