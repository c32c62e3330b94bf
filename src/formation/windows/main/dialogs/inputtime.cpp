/*
 * Asks for hours, minutes and seconds in a masked field and turns them into a fraction of hours.
 */
#include "formation/windows/main/dialogs/inputtime.h"

#include "widgets/fields/controls.h"

namespace formation {

TInputTime::TInputTime(QWidget *parent)
    : Dialog("InputTime", "Enter time", parent), TimeEdit(widgets::textField("TimeEdit"))
{
    // In the mask a 0 is an optional digit and a 9 a required one, so the hours take one to four
    // digits.
    TimeEdit->setInputMask("0009:99:99;_");
    add(widgets::row(
        {widgets::label("Caption", "Enter time "), TimeEdit, widgets::label("Unit", "(HH:MM:SS)")}));
    addOkCancel();
    TimeEdit->setFocus();
}

bool TInputTime::ask()
{
    const bool isEntered = widgets::runModal(*this);
    SHours = isEntered ? TimeEdit->text() : QString();
    const QStringList parts = SHours.split(u':');
    const auto part = [&](int index) { return parts.value(index).toInt(); };
    // 12:30:36 gives 12 + 0.5 + 0.01 = 12.51. After a cancel the parts are missing or empty and
    // count as 0.
    Hours = part(0) + part(1) / 60.0 + part(2) / 3600.0;
    return isEntered;
}

} // namespace formation
