#pragma once

#include "widgets/windows/dialog.h"

class QLabel;
class QLineEdit;

namespace engine::prompts {

// Asks for one number of a calibration. Nobody waits in it: its owner watches it, or its signal finished().
class TCalInputForm : public widgets::Dialog
{
    Q_OBJECT

public:
    explicit TCalInputForm(QWidget *parent = nullptr);

    void ask(const QString &prompt, const QString &preset = {});
    // Until the readings are ready; Enter does nothing meanwhile either.
    void setOkEnabled(bool enabled);

    void reject() override;

    bool OK = false; // it was left with a number
    float Value = 0;

private:
    void takeValue();

    QLabel *m_prompt;
    QLineEdit *m_edit;
    QPushButton *m_okButton;
};

} // namespace engine::prompts
