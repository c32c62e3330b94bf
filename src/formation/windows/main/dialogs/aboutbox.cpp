/*
 * Builds a box with the program's name, version, release and date, all read once in the
 * constructor. The version and the date come from the program named in the code, while the name
 * comes from the running application.
 */
#include "formation/windows/main/dialogs/aboutbox.h"

#include "platform/files/files.h"
#include "platform/processes/programs.h"
#include "platform/processes/programversion.h"
#include "platform/time/datetime.h"
#include "widgets/fields/controls.h"

#include <QApplication>

namespace formation {

TAboutBox::TAboutBox(QWidget *parent) : Dialog("AboutBox", "About", parent)
{
    constexpr char program[] = "FormationDesk";
    QLabel *name = add(widgets::label("ProductName", QApplication::applicationName()));
    widgets::setEmphasis(*name, name->font().pointSize() + 4);
    const auto version = platform::programVersion(program).value_or(platform::ProgramVersion{});
    add(widgets::label("Version", QString("Version: %1.%2").arg(version.major).arg(version.minor)));
    add(widgets::label("Release", QString("Release: %1.%2").arg(version.release).arg(version.build)));
    // The date is the time of the program's file. Without one, the caption stands alone.
    const auto built = platform::fileTime(platform::programPath(program));
    add(widgets::label("CompDT",
                       "Compilation date: " + (built ? platform::dateTimeText(*built) : QString())));
    // The single button answers both Enter and Escape.
    QPushButton *ok = addButton("OKBtn", "OK", [this] { accept(); });
    setEnterButton(ok);
    setEscapeButton(ok);
}

} // namespace formation
