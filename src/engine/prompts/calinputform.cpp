#include "engine/prompts/calinputform.h"

#include "platform/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"

namespace engine::prompts {

TCalInputForm::TCalInputForm(QWidget *parent)
    : Dialog("TCalInputForm", "Input", parent),
      m_prompt(add(widgets::label("InputLabel"))),
      m_edit(add(widgets::textField("InputEdit"))),
      m_okButton(addButton(
          "OKBtn", "OK", [this] { takeValue(); }, QDialogButtonBox::AcceptRole))
{
    setWindowFlag(Qt::WindowStaysOnTopHint);
    setEnterButton(m_okButton);
    setEscapeButton(addButton(
        "CancelBtn", "Cancel", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

void TCalInputForm::ask(const QString &prompt, const QString &preset)
{
    OK = false;
    m_prompt->setText(prompt);
    m_edit->setText(preset);
    show();
    activateWindow();
    m_edit->setFocus();
    m_edit->selectAll();
}

void TCalInputForm::setOkEnabled(bool enabled)
{
    m_okButton->setEnabled(enabled);
}

void TCalInputForm::reject()
{
    OK = false;
    Dialog::reject();
}

void TCalInputForm::takeValue()
{
    const std::optional<double> value = platform::parseFloat(m_edit->text());
    if (!value || !(std::abs(*value) <= std::numeric_limits<float>::max())) {
        m_edit->setFocus();
        m_edit->selectAll();
        return platform::notify({m_edit->text() + " is not a valid number"});
    }
    Value = float(*value);
    OK = true;
    accept();
}

} // namespace engine::prompts
