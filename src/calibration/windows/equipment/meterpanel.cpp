/*
 * Shows the meter, its uncertainties and the operator's data, and writes changes to the session.
 * Most fields are bound by LiveSettings; the model, port, date and ISO box have handlers of their
 * own. A new model, address or port is announced by meterChanged(), on which the owner reconnects,
 * and the ISO state by isoChanged(). showModel() fits the fields to the chosen model and can
 * thereby end ISO mode.
 */
#include "calibration/windows/equipment/meterpanel.h"

#include "calibration/core/settings/dates.h"
#include "calibration/windows/messages.h"
#include "platform/files/files.h"
#include "platform/oneof.h"
#include "widgets/fields/datetyping.h"
#include "widgets/fields/form.h"

#include <QButtonGroup>
#include <QDateEdit>
#include <QGridLayout>

namespace calibration {
namespace {

using platform::isOneOf;

// Object name and caption of each button. The position is cast to MeterModel and back, so the
// order must be that of the enumeration.
constexpr std::pair<const char *, const char *> models[] = {
    {"NoMeter", "None"},       {"HP34401A", "Agilent 34401A"}, {"HP34410A", "Agilent 34410A"},
    {"KS34465A", "KS 34465A"}, {"KS34470A", "KS 34470A"},      {"FL8846A", "FL 8846A"}};

} // namespace

MeterPanel::MeterPanel(Session &session) : m_session(session), m_live(session)
{
    auto *content = new QVBoxLayout(this);
    content->setContentsMargins({});
    content->addWidget(widgets::group("Meter", makeMeter()));
    content->addWidget(m_uncertainties =
                           widgets::group("Meter Cal. Uncertainties (k=2)", makeUncertainties()));
    content->addWidget(m_operator = widgets::group("Operator Information", makeOperator()));
    m_operator->setObjectName("GroupBox12");
    content->addStretch();
    m_uncertainties->setObjectName("MeterUncGroupBox");
    // Matches the unchecked ISO box. IsoCalClick() shows the group, but runs only when the box
    // changes.
    m_uncertainties->hide();
}

QWidget *MeterPanel::makeMeter()
{
    auto *choices = new QWidget;
    auto *grid = new QGridLayout(choices);
    grid->setContentsMargins({});
    m_models = new QButtonGroup(this);
    for (int index = 0; const auto &[name, caption] : models) {
        QRadioButton *model = widgets::radioButton(name, caption);
        m_models->addButton(model, index);
        // Two buttons to a row: index 5, the last model, goes to row 2, column 1.
        grid->addWidget(model, index / 2, index % 2);
        ++index;
    }
    // idClicked comes from the user's clicks only, so the setChecked() in showModel() doesn't lead
    // back into choose().
    connect(m_models, &QButtonGroup::idClicked, this, [this](int index) { choose(MeterModel(index)); });
    const auto textOf = [this](const char *name, QString MeterSettings::*text) {
        return m_live.text(name, [=](Settings &all) -> QString & { return all.meter.*text; });
    };
    m_form = new widgets::Form;
    m_IP = m_form->add("&IP address:", textOf("IPEdit", &MeterSettings::IP));
    // Not bound by m_live, as the port belongs to the tester's system settings and is saved by
    // changePort().
    m_port = m_form->add("Serial port COM:", widgets::spinBox("cbPortNum", 1, 99, 1));
    m_NPLC = m_form->add("&NPLC:", textOf("NPLCedit", &MeterSettings::NPLC));
    for (const auto &[label, name, text] :
         {std::tuple("Serial no.:", "MeterSerialNrEdit", &MeterSettings::serialNumber),
          {"Cal. due:", "MeterCalDueEdit", &MeterSettings::calibrationDue},
          {"Comment:", "MeterOther1Edit", &MeterSettings::comment}})
        m_details.push_back(m_form->add(label, textOf(name, text)));
    QCheckBox *highZ =
        m_live.flag("HiZCheckBox", "High Z input", [](Settings &all) -> bool & { return all.meter.highZ; });
    // The signal also comes when the field is merely left, so only typed text causes a
    // reconnection. Resetting the flag keeps the next exit from causing another.
    connect(m_IP, &QLineEdit::editingFinished, this, [this] {
        if (m_IP->isModified())
            Q_EMIT meterChanged();
        m_IP->setModified(false);
    });
    // Waits for the end of the typing: on the way to 12, port 1 is neither saved nor opened.
    connect(m_port, &QSpinBox::editingFinished, this, [this] { changePort(m_port->value()); });
    return widgets::column({choices, m_form, highZ});
}

QWidget *MeterPanel::makeUncertainties()
{
    auto *form = new widgets::Form;
    const char *names[] = {"Unc100mV", "Unc1V", "Unc10V", "Unc100V", "Unc1kV"},
               *labels[] = {"100 mV:", "1 V:", "10 V:", "100 V:", "1 kV:"};
    // The position in the two lists is also the index in the settings, so index 0 must stay the
    // 100 mV range.
    for (std::size_t range = 0; range < std::size(names); ++range) {
        QLineEdit *value = m_live.text(QString(names[range]) + "Edit", [range](Settings &all) -> QString & {
            return all.meter.uncertainties[range];
        });
        // The setting keeps the unit's index and not its name: 0 is nV, 1 is uV. Reordering the
        // units would change the meaning of stored values.
        QComboBox *unit =
            m_live.choice(QString(names[range]) + "Combo", {"nV", "uV", "mV", "V"},
                          [range](Settings &all) -> int & { return all.meter.uncertaintyUnits[range]; });
        form->add(labels[range], widgets::row({value, unit}));
    }
    return form;
}

QWidget *MeterPanel::makeOperator()
{
    auto *form = new widgets::Form;
    const auto add = [&](const char *label, const char *name, QString Settings::*text) {
        form->add(label, m_live.text(name, [=](Settings &all) -> QString & { return all.*text; }));
    };
    add("&Operator:", "OperatorNameEdit", &Settings::operatorName);
    add("Operator ID:", "OperatorIDEdit", &Settings::operatorID);
    add("Comment:", "OperatorOtherEdit", &Settings::operatorComment);
    m_date = form->add("&Date:", new QDateEdit);
    m_date->setObjectName("OpDateDatTimPick");
    m_date->setCalendarPopup(true);
    widgets::takeWrittenDates(m_date);
    connect(m_date, &QDateEdit::userDateChanged, this,
            [this](QDate date) { m_session.settings.operatorDate = date; });
    m_ISO = form->add({}, widgets::checkBox("ISOCalCheckBox", "ISO Calibration"));
    // toggled also comes when code sets the box, so showSettings() and showModel() run
    // IsoCalClick() whenever they change it.
    connect(m_ISO, &QCheckBox::toggled, this, &MeterPanel::IsoCalClick);
    return form;
}

void MeterPanel::showSettings()
{
    m_live.show();
    m_port->setValue(m_session.tester.settings.CommPort);
    m_date->setDate(m_session.settings.operatorDate);
    // Comes before showModel(), which unchecks the box again if the model can't do ISO
    // calibration.
    m_ISO->setChecked(m_session.isISO);
    // This model is offered only if the file is in the system folder, which is looked up at each
    // call.
    m_models->button(int(MeterModel::FL8846A))
        ->setVisible(platform::fileExists(m_session.tester.paths().inSystem("Fluke.txt")));
    showModel();
}

void MeterPanel::choose(MeterModel model)
{
    MeterSettings &meter = m_session.settings.meter;
    // Stores the model and stops if it was chosen already, so a second click neither resets the
    // NPLC nor reconnects the meter.
    if (std::exchange(meter.model, model) == model)
        return;
    m_session.ChangesMade = true;
    // Set through the bound field, so the setting follows. A value typed for the earlier model is
    // overwritten.
    m_NPLC->setText(isOneOf(model, MeterModel::KS34465A, MeterModel::KS34470A) ? "10" : "1");
    showModel();
    Q_EMIT meterChanged();
}

void MeterPanel::showModel()
{
    const MeterModel model = m_session.settings.meter.model;
    m_models->button(int(model))->setChecked(true);
    const bool isSerial = model == MeterModel::HP34401A, isThere = model != MeterModel::None;
    // Even for these three models the row appears only in a service installation. Hiding it leaves
    // the stored value as it is.
    const bool hasNPLC = isOneOf(model, MeterModel::HP34410A, MeterModel::KS34465A, MeterModel::KS34470A)
                         && isServiceInstallation(m_session.tester.paths().SystemPath);
    // The serial model shows the port and the others the address; with "None" both rows are
    // hidden.
    m_form->setRowVisible(m_port, isSerial);
    m_form->setRowVisible(m_IP, isThere && !isSerial);
    m_form->setRowVisible(m_NPLC, hasNPLC);
    for (QWidget *detail : m_details)
        m_form->setRowEnabled(detail, isThere);
    const bool canISO = isOneOf(model, MeterModel::KS34465A, MeterModel::KS34470A);
    m_ISO->setEnabled(canISO);
    // If the box was checked, this runs IsoCalClick(false), which clears the session's flag, hides
    // the uncertainties and tells the owner.
    if (!canISO)
        m_ISO->setChecked(false);
}

void MeterPanel::changePort(int number)
{
    SystemSettings &system = m_session.tester.settings;
    // The end of editing is signalled even without a change, and the same port must not be saved
    // and opened again.
    if (number == system.CommPort)
        return;
    // Saved first, and taken over only on success. After a failure the box goes back to the old
    // port; setValue() doesn't signal the end of editing, so this method isn't entered again.
    if (const auto saved = saveCommPort(m_session.tester.paths().SystemPath, number); !saved) {
        m_port->setValue(system.CommPort);
        return complain(saved.error());
    }
    system.CommPort = number;
    Q_EMIT meterChanged();
}

void MeterPanel::IsoCalClick(bool isISO)
{
    constexpr int manualInput = 0;
    // Unchecking the box calls this method again with false, which sets everything to the state
    // without ISO. Returning then keeps the refused true out of the session.
    if (isISO && m_session.settings.calibrate.input == manualInput) {
        warn("ISO Calibration is not compatible with Manual input.");
        return m_ISO->setChecked(false);
    }
    // A due date that fails here only brings a warning; ISO mode is still switched on.
    if (isISO && !FixShuntCalDate(m_session.settings.equipment.shunts[0].CalDue))
        warn("Please reformat shunt calibration due dates to use spaces or /slashes.");
    // Leaving ISO mode doesn't bring the earlier NPLC back.
    if (isISO)
        m_NPLC->setText("10");
    m_session.isISO = isISO;
    m_uncertainties->setVisible(isISO);
    m_operator->setStyleSheet(isISO ? "#GroupBox12 { background: skyblue; color: black }" : "");
    // Comes last, so receivers find the session and this panel already in the new state.
    Q_EMIT isoChanged(isISO);
}

} // namespace calibration
