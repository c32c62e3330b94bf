/*
 * Collects the uncertainties of the meter and shunt and leads on to the verification window. What
 * is typed goes straight into the caller's UncertaintyEntries as text, so it outlasts this form;
 * the two Fetch methods turn it into numbers only on request and fail if one is missing. Continue
 * hides the form and opens the verification window.
 */
#include "engine/calibration/windows/uncertaintyform.h"

#include "engine/calibration/runs/servicecode.h"
#include "engine/calibration/windows/verificationform.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace engine::calibration {

using namespace widgets;

Result<metrology::TFMrange> UncertaintyEntries::FetchMeterCalUncValues() const
{
    // Same order as the unit list in the constructor, since the list index is what gets stored.
    // "8.8" with index 1, uV, becomes 8.8e-6 volts.
    constexpr std::array voltsOfUnit{1e-9, 1e-6, 1e-3, 1.0};
    metrology::TFMrange volts{};
    for (std::size_t range = 0; range < volts.size(); ++range) {
        // One range without a number fails the whole fetch, so no caller receives a partly filled
        // array.
        const std::optional<double> value = typedNumber(meter[range].value);
        if (!value)
            return failure(
                "Meter must have valid DC Voltage calibration uncertainties. Aborting calibration...");
        volts[range] = *value * voltsOfUnit.at(meter[range].unit);
    }
    return volts;
}

Result<double> UncertaintyEntries::FetchShuntUncPPM() const
{
    // Needs no scaling: microohms per ohm are already parts per million.
    if (const std::optional<double> ppm = typedNumber(shuntPpm))
        return *ppm;
    return failure("Shunt must have a valid uncertainty. Aborting calibration...");
}

TUncertaintyForm::TUncertaintyForm(int VerChan, UncertaintyEntries &entries, QWidget *parent)
    : Dialog("TUncertaintyForm", "Equipment Calibration Uncertainties", parent),
      m_channel(VerChan),
      m_entries(entries),
      m_note(add(label("NoteLabel", "Please enter all uncertainty values before clicking Continue.")))
{
    QFont font = m_note->font();
    font.setBold(true);
    font.setItalic(true);
    m_note->setFont(font);
    m_note->hide();

    auto *meter = new Form;
    for (const QString range : {"100mV", "1V", "10V", "100V", "1000V"}) {
        // The number of fields made so far is the index of this range: at "10V" two exist, so it
        // takes meter[2]. This must come before the push_back.
        UncertaintyEntries::OfRange &typed = entries.meter[m_meter.size()];
        m_meter.push_back(entry("Unc" + range + "Edit", typed.value));
        QComboBox *unit = choice("Unc" + range + "CB", {"nV", "uV", "mV", "V"}, typed.unit);
        // Captures a reference to the caller's entry, so the entries must outlive this form.
        connect(unit, &QComboBox::currentIndexChanged, this, [&typed](int index) { typed.unit = index; });
        meter->add(range, row({m_meter.back(), unit}));
    }
    add(group("Meter Calibration Uncertainties (k=2)", meter));
    auto *shunt = new Form;
    m_shuntOhms = shunt->add("Value", entry("ShuntValEdit", entries.shuntOhms), "Ohms");
    m_shuntPpm = shunt->add("Uncertainty", entry("ShuntUncEdit", entries.shuntPpm), "microOhms/Ohm");
    add(group("Shunt Value and Uncertainty (k=2)", shunt));
    addButton("ReadBtn", "Read from File", {})->setEnabled(false);
    addButton("SaveBtn", "Save to File", {})->setEnabled(false);
    addButton(
        "ContinueBtn", "Continue", [this] { proceed(); }, QDialogButtonBox::AcceptRole);
}

Field *TUncertaintyForm::entry(const QString &name, QString &text)
{
    auto *field = new Field(name, 12, text);
    // textChanged also fires on setText, unlike textEdited, so the values from presetLaboratory
    // reach the entries too.
    connect(field, &QLineEdit::textChanged, this, [&text](const QString &typed) { text = typed; });
    return field;
}

void TUncertaintyForm::ask(Focus focus)
{
    // Only when the form is about to appear, as the preset overwrites the fields; asking again
    // while it is open keeps what was typed.
    if (!isVisible() && isLabAsR950())
        presetLaboratory();
    // The note then stays until Continue is pressed.
    if (focus == MissingValues)
        m_note->show();
    show();
    raise();
    activateWindow();
    if (focus == ShuntValue || focus == ShuntUncertainty)
        (focus == ShuntValue ? m_shuntOhms : m_shuntPpm)->setFocus();
}

void TUncertaintyForm::presetLaboratory()
{
    // Sets the numbers only; each range keeps the unit chosen for it.
    for (Field *field : m_meter)
        field->setText("8.8");
    m_shuntOhms->setText("1.562885581");
    m_shuntPpm->setText("14.82");
}

void TUncertaintyForm::proceed()
{
    m_note->hide();
    hide();
    // The new window gets this form's parent as its own, so it is not a child of the form that has
    // just been hidden.
    m_verification.open([this] { return new TSimpleVerForm(m_channel, *this, parentWidget()); },
                        Qt::NonModal);
    // Passed on at every Continue, so a shunt value changed since the last time arrives as well.
    if (auto *window = m_verification.window<TSimpleVerForm>())
        window->setShunt(m_entries.shuntOhms);
}

void TUncertaintyForm::closeWithVerification()
{
    hide();
    // There may be no verification window yet. If there is, reject lets it go through its own
    // closing steps.
    if (auto *window = m_verification.window<TSimpleVerForm>())
        window->reject();
}

} // namespace engine::calibration
