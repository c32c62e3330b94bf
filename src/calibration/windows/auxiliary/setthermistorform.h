/*
 * Declares the dialog that edits a copy of a panel's thermistor settings, which the caller fetches
 * with panel() once it was accepted.
 */
#pragma once

#include "records/devices/auxiliary.h"
#include "widgets/windows/dialog.h"

class QComboBox;
class QLineEdit;

namespace widgets {
class Form;
}

namespace calibration {

// The equation of a panel's thermistors.
class TSetThermistorForm : public widgets::Dialog
{
    Q_OBJECT

public:
    TSetThermistorForm(const records::AiPanelParam &panel, QWidget *parent);

    // After OK.
    const records::AiPanelParam &panel() const { return m_panel; }

private:
    void followChoices();
    bool store();

    records::AiPanelParam m_panel;
    widgets::Form *m_form;
    QComboBox *m_mode, *m_equation;
    // In the order of the table of fields, since both are walked with one index.
    std::vector<QLineEdit *> m_constants;
};

} // namespace calibration
