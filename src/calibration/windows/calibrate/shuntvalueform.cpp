/*
 * Asks for the shunt resistance of the full range, which can be typed or measured with the
 * session's meter. A measured value only fills the field; the setting changes when OK accepts it.
 */
#include "calibration/windows/calibrate/shuntvalueform.h"

#include "calibration/windows/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QLineEdit>
#include <QPushButton>

namespace calibration {

TShuntValueForm::TShuntValueForm(Session &session, QWidget *parent)
    : Dialog("TShuntValueForm", "Get Shunt Value", parent),
      m_session(session),
      m_value(widgets::textField("ShuntValue"))
{
    // Refers to the setting itself. The OK handler writes through it later, so the shunts must
    // stay where they are while the dialog exists.
    QString &ofRange4 = session.settings.equipment.shunts[fullRange - 1].Value;
    m_value->setText(ofRange4);
    auto *fields = add(new widgets::Form);
    fields->add("&Shunt value:", m_value, "ohms");
    m_measure = addButton("CalShuntBtn", "Cal S&hunt", [this] { measure(); });
    addOkCancel([this, &ofRange4] {
        // Written as a negation so that a value which isn't a number at all is refused as well.
        // Text that can't be read arrives here as 0.
        if (!(FastShuntValue() > 0)) {
            warn("The value of a shunt must be a number above 0.");
            return false;
        }
        // Must be compared before the assignment below, after which both texts are equal.
        if (ofRange4 != m_value->text())
            m_session.ChangesMade = true;
        ofRange4 = m_value->text();
        return true;
    });
}

double TShuntValueForm::FastShuntValue() const
{
    return numberIn(m_value->text()).value_or(0);
}

// With four wires, as such a small resistance needs.
void TShuntValueForm::measure()
{
    // Prevents a second measurement while one is under way. Each way out, both failures and the
    // success, has to enable the button again.
    m_measure->setEnabled(false);
    Meter &meter = m_session.meter;
    const auto fail = [this](const QString &reason) {
        m_measure->setEnabled(true);
        warn(reason);
    };
    // Works in two steps, each with a callback: the port is opened, and only then is the
    // resistance read. The inner step runs on the same sequence.
    meter.OpenMasterCommPort(m_steps, false, [=, this, &meter](const Result<void> &opened) {
        if (!opened)
            return fail("Unable to connect to meter.");
        meter.measureOnce(m_steps, "FRES", [=, this](const Result<double> &ohms) {
            if (!ohms)
                return fail(ohms.error());
            m_measure->setEnabled(true);
            m_value->setText(platform::localized(platform::formatGeneral(*ohms, 6)));
        });
    });
}

} // namespace calibration
