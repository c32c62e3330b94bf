/*
 * Lets the operator choose a thermistor panel's mode, equation and constants. One table describes
 * the constant fields, and the widgets are created in its order, so an index finds both a field's
 * description and its widget. followChoices enables the rows that the current mode and equation
 * use. On OK, store works on a copy and replaces m_panel only when everything has passed, so the
 * caller reads either the old panel or a complete new one.
 */
#include "calibration/windows/auxiliary/setthermistorform.h"

#include "calibration/core/settings/settings.h"
#include "calibration/windows/messages.h"
#include "metrology/auxiliary/inputs.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace calibration {
namespace {

// followChoices adds the index of the equation to ForBeta: 0 gives ForBeta and 1 gives
// ForSteinhartHart. The order must therefore match the entries of EquationCombo.
enum Use { Always, ForBeta, ForSteinhartHart };
struct Field {
    metrology::PanelConstant constant;
    const char *name, *label, *unit;
    Use use;
};
constexpr Field fields[] = {{metrology::ParallelR, "ParallelREdit", "&Parallel resistance:", "Ω", Always},
                            {metrology::Beta, "BetaEdit", "&Beta:", "K", ForBeta},
                            {metrology::T0, "T0Edit", "&T0:", "K", ForBeta},
                            {metrology::R0, "R0Edit", "&R0:", "Ω", ForBeta},
                            {metrology::A, "AEdit", "Coefficient of &1:", "", ForSteinhartHart},
                            {metrology::B, "BEdit", "Coefficient of &ln R:", "", ForSteinhartHart},
                            {metrology::C, "CEdit", "Coefficient of (ln R)&³:", "", ForSteinhartHart}};

// Without them every resistance is 0, and only the end of a calibration would tell.
Result<void> checkEquation(const records::AiPanelParam &panel)
{
    const auto constant = [&](metrology::PanelConstant each) { return panel.Constants[each]; };
    if (panel.Linearisation == metrology::BetaEquation) {
        // Written as "not above 0" so that NaN is refused as well, which "<= 0" would let pass.
        if (constant(metrology::Beta) == 0 || !(constant(metrology::T0) > 0)
            || !(constant(metrology::R0) > 0))
            return failure("The B-equation needs Beta, T0 and R0.");
    } else if (constant(metrology::A) == 0 || constant(metrology::B) == 0 || constant(metrology::C) == 0) {
        return failure("The Steinhart-Hart equation needs its three coefficients.");
    }
    return {};
}

} // namespace

TSetThermistorForm::TSetThermistorForm(const records::AiPanelParam &panel, QWidget *parent)
    : Dialog("TSetThermistorForm", "Thermistor", parent), m_panel(panel), m_form(add(new widgets::Form))
{
    const bool isExtended = panel.SubType != metrology::Standard;
    m_mode = m_form->add("&Mode:", widgets::choice("ModeCombo", {"Standard", "Extended"}, isExtended));
    // A stored number above 1 is shown as the second equation, since the box has only two entries.
    m_equation = m_form->add("&Equation:", widgets::choice("EquationCombo", {"B-equation", "Steinhart-Hart"},
                                                           std::min<int>(panel.Linearisation, 1)));
    for (const Field &field : fields) {
        const QString text = platform::localized(platform::formatGeneral(panel.Constants[field.constant], 7));
        m_constants.push_back(
            m_form->add(field.label, widgets::textField(field.name, text), QString::fromUtf8(field.unit)));
    }
    addOkCancel([this] { return store(); });
    for (QComboBox *choice : {m_mode, m_equation})
        connect(choice, &QComboBox::currentIndexChanged, this, &TSetThermistorForm::followChoices);
    // The initial choices were made before the signals were connected, so the rows are set once by
    // hand.
    followChoices();
}

void TSetThermistorForm::followChoices()
{
    const bool isExtended = m_mode->currentIndex() == 1;
    m_form->setRowEnabled(m_equation, isExtended);
    for (std::size_t index = 0; index < m_constants.size(); ++index) {
        const Use use = fields[index].use;
        m_form->setRowEnabled(m_constants[index],
                              isExtended && (use == Always || use == ForBeta + m_equation->currentIndex()));
    }
}

// Returns false after a complaint, with m_panel untouched.
bool TSetThermistorForm::store()
{
    records::AiPanelParam panel = m_panel;
    const bool isExtended = m_mode->currentIndex() == 1;
    // The subtype is written only when the mode has really changed, so a panel with another
    // extended subtype keeps it.
    if (isExtended != (panel.SubType != metrology::Standard))
        panel.SubType = isExtended;
    panel.Linearisation = quint16(m_equation->currentIndex());
    for (std::size_t index = 0; index < m_constants.size(); ++index) {
        // Modified fields are read even if their row is disabled by now, so a bad entry there is
        // still refused.
        if (!m_constants[index]->isModified())
            continue; // it shows fewer digits than the constant has
        const auto value = numberIn(m_constants[index]->text());
        // The constants are stored as float, so a number like 1e39, though finite as double, is
        // refused.
        if (!value || !std::isfinite(float(*value))) {
            complain(m_constants[index]->text() + " is not a valid input value.");
            return false;
        }
        const QString unit = QString::fromUtf8(fields[index].unit);
        if (const auto isClear = platform::checkIsClear(m_constants[index]->text(), unit); !isClear) {
            complain(isClear.error());
            return false;
        }
        panel.Constants[fields[index].constant] = float(*value);
    }
    // The standard mode doesn't use these constants, so they may be incomplete there.
    if (const auto checked = checkEquation(panel); isExtended && !checked) {
        complain(checked.error());
        return false;
    }
    m_panel = panel;
    return true;
}

} // namespace calibration
