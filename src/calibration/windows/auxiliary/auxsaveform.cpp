/*
 * Asks whether new calibration values are saved now or later, and passes the choice to a callback.
 */
#include "calibration/windows/auxiliary/auxsaveform.h"

#include "widgets/fields/controls.h"

namespace calibration {

TAuxSaveForm::TAuxSaveForm(const Take<bool> &answered, QWidget *parent)
    : Dialog("TAuxSaveForm", "Auxiliary Save", parent)
{
    add(widgets::label("QuestionLabel", "Would you like to save new calibration values now or continue?"));
    setEnterButton(addButton("SaveNowBtn", "&Save now", [this] { accept(); }));
    setEscapeButton(addButton("ContinueBtn", "&Continue", [this] { reject(); }));
    // "finished" follows accept and reject alike, so Escape is answered too, as false.
    connect(this, &QDialog::finished, this, [answered](int result) { answered(result == Accepted); });
}

} // namespace calibration
