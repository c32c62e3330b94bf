/*
 * Asks how the numbers of a sampled file are to be understood: which sign charges, what the values
 * measure and by what factor they are scaled. The dialog is accepted only through import, which
 * insists on a usable scale, so settings is to be read after that.
 */
#include "editors/waveform/windows/importform.h"

#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace waveform {

TImportForm::TImportForm(QWidget *parent) : Dialog("ImportForm", "Import settings", parent)
{
    auto *form = add(new widgets::Form);
    m_sign = form->add("Sign", widgets::choice("SignCB", {"Negative = Charge", "Negative = Discharge"}, 1));
    m_mode = form->add("Mode", widgets::choice("ModeCB", {"Current", "Voltage", "Power", "Resistance"}));
    m_scale = form->add("Value scale", widgets::textField("ScaleEdit", "1"));
    auto *reading =
        add(widgets::label("ReadingLabel", "Each line of the file begins with the time in seconds and the "
                                           "value. The scale makes A, V, W or ohms of it. The waveform "
                                           "begins with the second line of numbers and ends at an empty "
                                           "line."));
    reading->setWordWrap(true);
    setEnterButton(addButton(
        "ImportBtn", "Import", [this] { import(); }, QDialogButtonBox::AcceptRole));
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

void TImportForm::import()
{
    const std::optional<double> scale = numberIn(m_scale->text());
    const Result<void> isClear = platform::checkIsClear(m_scale->text());
    if (scale && *scale > 0 && isClear)
        return accept();
    // The order of the cases matters: for a number above 0 only isClear can have failed, so its
    // error exists there. A scale of -1 is a number but gets the last message, since the direction
    // is chosen by the sign.
    platform::ask({.text = !scale       ? m_scale->text() + " is not a valid number"
                           : *scale > 0 ? isClear.error()
                                        : "The scale must be above 0. To turn the drive round, choose the "
                                          "other \"Sign\"."});
    m_scale->setFocus();
}

ImportSettings TImportForm::settings() const
{
    // In the order of the entries of ModeCB: index 2, "Power", gives 'P'. Both lists must change
    // together.
    constexpr char modes[] = {'I', 'V', 'P', 'R'};
    return {.negativeIsCharge = m_sign->currentIndex() == 0,
            .mode = modes[m_mode->currentIndex()],
            .scale = numberIn(m_scale->text()).value_or(1)};
}

} // namespace waveform
