/*
 * Builds a dialog that edits its own copy of the settings: the meter's data and a table of shunts.
 * A text field is registered together with a function that finds its place in a Settings; that
 * function first supplies the field's text and later says where the typed text goes. The meter's
 * model is an enum, so it stays outside that list and is translated through a table in both
 * directions. check() runs on OK, and LoadEquipUnc() then builds the result without changing the
 * dialog's copy.
 */
#include "calibration/windows/equipment/qrvalsform.h"

#include "calibration/windows/messages.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QGridLayout>

namespace calibration {
namespace {

// Read both ways: the text is searched for in a label, and it is shown for a stored model. The
// warning in check() spells out the same names, so a new row needs a change there too.
constexpr std::pair<const char *, MeterModel> models[] = {{"34401A", MeterModel::HP34401A},
                                                          {"34410A", MeterModel::HP34410A},
                                                          {"34465A", MeterModel::KS34465A},
                                                          {"34470A", MeterModel::KS34470A},
                                                          {"8846A", MeterModel::FL8846A}};

std::optional<MeterModel> modelIn(const QString &label)
{
    // The name may stand anywhere in the label and in either case: "Model 34401a" gives HP34401A.
    // The first row that fits wins.
    const auto *found = std::ranges::find_if(
        models, [&](const auto &model) { return label.contains(model.first, Qt::CaseInsensitive); });
    return found == std::end(models) ? std::nullopt : std::optional(found->second);
}

} // namespace

TQRValsForm::TQRValsForm(const Settings &settings, QWidget *parent)
    : Dialog("TQRValsForm", "Scan new equipment", parent), m_settings(settings)
{
    add(widgets::group("Meter", makeMeter()));
    add(widgets::group("Shunts of the auto-calibrator", makeShunts()));
    addOkCancel([this] { return check(); });
    // With no button bound to Enter, the Enter behind a scanned code moves the focus and doesn't
    // close a half-filled dialog.
    setEnterButton(nullptr);
}

// The function is called here on m_settings and again in LoadEquipUnc() on another object, so it
// must return a reference into its argument, not into m_settings.
QLineEdit *TQRValsForm::field(const QString &name, std::function<QString &(Settings &)> place)
{
    QLineEdit *field = widgets::textField(name, place(m_settings));
    connect(field, &QLineEdit::returnPressed, this, [this] { focusNextChild(); });
    m_fields.emplace_back(field, std::move(place));
    return field;
}

QWidget *TQRValsForm::makeMeter()
{
    // A stored model that isn't in the table leaves the field blank, which LoadEquipUnc() takes as
    // no change.
    const auto present =
        std::ranges::find(models, m_settings.meter.model, &std::pair<const char *, MeterModel>::second);
    m_model = widgets::textField("ModelEdit", present == std::end(models) ? "" : present->first);
    connect(m_model, &QLineEdit::returnPressed, this, [this] { focusNextChild(); });
    auto *label = new widgets::Form, *uncertainties = new widgets::Form;
    label->add("&Model:", m_model);
    label->add("Serial no.:",
               field("SerialNrEdit", [](Settings &all) -> QString & { return all.meter.serialNumber; }));
    label->add("Cal. due:",
               field("CalDueEdit", [](Settings &all) -> QString & { return all.meter.calibrationDue; }));
    const char *units[] = {"nV", "uV", "mV", "V"}, *ranges[] = {"100 mV", "1 V", "10 V", "100 V", "1 kV"};
    for (std::size_t range = 0; range < std::size(ranges); ++range) {
        // A stored unit outside 0 to 3 is drawn to the nearest end for display: 7 shows "V" and -1
        // shows "nV". The setting itself isn't altered.
        const int unit = std::clamp(m_settings.meter.uncertaintyUnits[range], 0, int(std::size(units)) - 1);
        uncertainties->add(
            QString("Uncertainty at %1:").arg(ranges[range]),
            field(QString("MeterUnc%1Edit").arg(range + 1),
                  [range](Settings &all) -> QString & { return all.meter.uncertainties[range]; }),
            units[unit]);
    }
    return widgets::row({label, uncertainties});
}

QWidget *TQRValsForm::makeShunts()
{
    auto *table = new QWidget;
    auto *grid = new QGridLayout(table);
    grid->setContentsMargins({});
    // Column 0 is kept for the row labels. The titles must stand in the same order as the members
    // in the loop below.
    for (int column = 1;
         const char *title : {"Value (ohms)", "k=2 Unc.(ppm)", "Location", "Serial no.", "Cal. due"})
        grid->addWidget(widgets::label({}, title), 0, column++);
    // Rows count from 1 because row 0 holds the titles; S1 is therefore shunts[0], and its value
    // field is named "Val1Edit".
    for (int row = 1; row <= shuntCount; ++row) {
        grid->addWidget(widgets::label({}, QString("S%1").arg(row)), row, 0);
        for (int column = 1; const auto &[name, text] : {std::pair("Val", &Shunt::Value),
                                                         {"Unc", &Shunt::Unc},
                                                         {"Loc", &Shunt::location},
                                                         {"Serial", &Shunt::SerialNr},
                                                         {"Due", &Shunt::CalDue}})
            grid->addWidget(field(QString("%1%2Edit").arg(name).arg(row),
                                  [=](Settings &all) -> QString & {
                                      return all.equipment.shunts[std::size_t(row - 1)].*text;
                                  }),
                            row, column++);
    }
    return table;
}

bool TQRValsForm::check()
{
    // A blank model passes, as it means that the stored one stays.
    if (!m_model->text().trimmed().isEmpty() && !modelIn(m_model->text())) {
        warn(
            QString("\"%1\" is no meter that this program knows. It knows 34401A, 34410A, 34465A, 34470A and "
                    "8846A.")
                .arg(m_model->text()));
        return false;
    }
    // Finds the field by its object name and uses it without a test for null, so the names asked
    // for here must match those given in makeMeter() and makeShunts(). Blank text passes.
    const auto isNumber = [this](const QString &name, const QString &owner) {
        auto *field = findChild<QLineEdit *>(name);
        if (field->text().trimmed().isEmpty() || numberIn(field->text()))
            return true;
        // The focus is set before the message, so the operator is back in the wrong field once the
        // box is gone.
        field->setFocus();
        warn(QString("\"%1\" is no number. Correct %2.").arg(field->text(), owner));
        return false;
    };
    for (std::size_t range = 1; range <= m_settings.meter.uncertainties.size(); ++range) {
        if (!isNumber(QString("MeterUnc%1Edit").arg(range), "the meter's uncertainties"))
            return false;
    }
    for (int row = 1; row <= shuntCount; ++row) {
        for (const char *name : {"Val%1Edit", "Unc%1Edit", "Loc%1Edit"}) {
            if (!isNumber(QString(name).arg(row), QString("shunt S%1").arg(row)))
                return false;
        }
    }
    return true;
}

Settings TQRValsForm::LoadEquipUnc() const
{
    // Starts from the copy, so whatever has no field here comes back unchanged.
    Settings settings = m_settings;
    if (const auto model = modelIn(m_model->text()))
        settings.meter.model = *model;
    // Blank fields are stored too: emptying one clears the setting, unlike the model above.
    for (const auto &[field, place] : m_fields)
        place(settings) = field->text().trimmed();
    return settings;
}

} // namespace calibration
