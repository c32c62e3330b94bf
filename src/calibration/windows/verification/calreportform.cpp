/*
 * Takes the details of the calibration certificate from the operator and prints it or saves it as
 * a PDF. The text fields, the date and the unit keep what is typed until typed() gathers and
 * checks it, while the equipment table writes straight into m_report. set() puts the gathered
 * report into the session, and output() starts with set(), so a certificate is built from what the
 * form shows. Closing the form drops what hasn't been set.
 */
#include "calibration/windows/verification/calreportform.h"

#include "calibration/core/reports/consolidatedlog.h"
#include "calibration/windows/messages.h"
#include "calibration/windows/verification/certificateprint.h"
#include "printing/printer/printer.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/datetyping.h"
#include "widgets/fields/form.h"
#include "widgets/windows/busycursor.h"
#include "widgets/windows/filedialogs.h"

#include <QDateEdit>
#include <QHeaderView>

namespace calibration {

TCalReportForm::TCalReportForm(Session &session, QWidget *parent)
    : Dialog("TCalReportForm", "Calibration Certificate", parent),
      m_session(session),
      m_report(session.settings.report)
{
    add(widgets::row({makeUnit(), makeLaboratory()}));
    add(widgets::group("Test Equipment", makeEquipment()), 1);
    addButton("SetBtn", "&Set", [this] { set(); });
    addButton("PrintBtn", "&Print", [this] { output({}); });
    addButton("SavePDFBtn", "Save as P&DF", [this] { saveAsPDF(); });
    setEscapeButton(addButton(
        "CloseBtn", "Close", [this] { reject(); }, QDialogButtonBox::RejectRole));
}

// Makes a line edit that shows one text of the report and enters it in m_fields with its place.
// typed() goes through that list, so a field made in another way would be shown but not stored.
QLineEdit *TCalReportForm::field(const QString &name, Text place)
{
    QLineEdit *field = widgets::textField(name, m_report.*place);
    constexpr int usualLetters = 30;
    // The temperature stays narrow, since it shares its row with the choice of the unit.
    if (place != &ReportSettings::labTemperature)
        field->setMinimumWidth(field->fontMetrics().averageCharWidth() * usualLetters);
    m_fields.emplace_back(field, place);
    return field;
}

QWidget *TCalReportForm::makeUnit()
{
    auto *unit = new widgets::Form;
    const std::tuple<const char *, const char *, Text> rows[] = {
        {"&Equipment Type:", "edEquip", &ReportSettings::equipmentType},
        {"Unit Serial &Number:", "edSerialNr", &ReportSettings::unitSerialNumber},
        {"Unit Job Number:", "edJobNr", &ReportSettings::unitJobNumber},
        {"Unit &Location:", "edLocation", &ReportSettings::unitLocation},
        {"Certificate Number:", "edCertificateNr", &ReportSettings::certificateNumber},
        {"Reference Number:", "edReference", &ReportSettings::referenceNumber},
        {"C&ustomer:", "edCustomer", &ReportSettings::customer},
        {"Address:", "CustAddrEdit", &ReportSettings::address1},
        {"Address 2:", "CustAddr2Edit", &ReportSettings::address2},
        {"Contact:", "edContact", &ReportSettings::contact}};
    for (const auto &[label, name, place] : rows)
        unit->add(label, field(name, place));
    return widgets::group("Unit", unit);
}

QWidget *TCalReportForm::makeLaboratory()
{
    auto *laboratory = new widgets::Form;
    // A report without a valid date starts with today's.
    const QDate date = certificationDate(m_report);
    m_date = new QDateEdit(date.isValid() ? date : QDate::currentDate());
    m_date->setObjectName("CalDateTimePick");
    m_date->setCalendarPopup(true);
    m_date->setDisplayFormat("d MMM yyyy");
    widgets::takeWrittenDates(m_date);
    // The index is the stored unit: 0 for °C, 1 for °F. Clamping keeps a stored value outside this
    // range from selecting nothing: 5 becomes 1, and -1 becomes 0.
    m_units =
        widgets::choice("UnitsComboBox", {u8"°C", u8"°F"}, std::clamp(m_report.labTemperatureUnit, 0, 1));
    laboratory->add("Certificate D&ate:", m_date);
    laboratory->add("Recalibration Date:", field("edReCalDate", &ReportSettings::recalibrationDate));
    laboratory->add("Service/Calibration Engineer:", field("edName", &ReportSettings::serviceEngineer));
    laboratory->add("ISO Accreditation Number:", field("edAccredNum", &ReportSettings::accreditationNumber));
    laboratory->add("ISO Calibration Entity:", field("edCalEntity", &ReportSettings::calibrationEntity));
    laboratory->add("Ambient &Temperature:",
                    widgets::row({field("TempEdit", &ReportSettings::labTemperature), m_units}));
    const std::tuple<const char *, const char *, Text> uncertainties[] = {
        {"Unc. of Temperature Coefficient:", "TempCoefUncEdit", &ReportSettings::tempCoefficient},
        {"Unc. of Thermal EMF:", "ThermalEMFUncEdit", &ReportSettings::thermalEMF},
        {"Unc. of Ambient Temperature:", "AmbTempUncEdit", &ReportSettings::ambientTemperature}};
    for (const auto &[label, name, place] : uncertainties)
        laboratory->add(label, field(name, place), "ppm");
    return widgets::group("Calibration", laboratory);
}

QWidget *TCalReportForm::makeEquipment()
{
    using Device = ReportSettings::TestEquipment;
    std::vector<widgets::Column> columns;
    // The last item of each entry is a sample text that stands for the widest expected content of
    // its column. It isn't shown as data.
    for (const auto &[title, text, widest] :
         {std::tuple("Description", &Device::description, "Modular auto-calibrator"),
          {"Model", &Device::model, "Model 34470A"},
          {"Serial No.", &Device::serialNumber, "MY0000000000"},
          {"Cal Due", &Device::calDueDate, "30 September 2026"},
          {"Certificate No.", &Device::certificateNumber, "0000000000"}}) {
        // The cells keep no texts of their own. They read and write m_report by row number, so the
        // model may not have more rows than testEquipment.
        columns.push_back(
            {.title = title,
             .cell = [this, text](
                         int row) { return widgets::Cell(m_report.testEquipment[std::size_t(row)].*text); },
             .store =
                 [this, text](int row, const QString &typed) {
                     m_report.testEquipment[std::size_t(row)].*text = typed.trimmed();
                     return true;
                 },
             .widest = widest});
    }
    m_equipment = new widgets::TableModel(std::move(columns));
    m_equipment->refresh(int(m_report.testEquipment.size()));
    QTableView *view = widgets::tableView("TestEquipmentGrid", m_equipment);
    constexpr int shownRows = 4;
    widgets::showAllColumns(*view, shownRows);
    // Adding and deleting both go through here, so that the row count of the model follows the
    // vector. After a deletion without the refresh, the last row would read past the end.
    const auto change = [this](auto changeRows) {
        changeRows(m_report.testEquipment);
        m_equipment->refresh(int(m_report.testEquipment.size()));
    };
    // Captured by value, because view and change are locals that are gone when the button is
    // clicked. The model and the form are reached through the copied pointer.
    QPushButton *more =
        widgets::button("AddRowBtn", "Add &row", [=] { change([](auto &rows) { rows.emplace_back(); }); });
    QPushButton *fewer = widgets::button("DeleteRowBtn", "De&lete row", [=] {
        // Without a current cell the row is -1, and nothing is deleted.
        const int row = view->currentIndex().row();
        if (row >= 0)
            change([row](auto &rows) { rows.erase(rows.begin() + row); });
    });
    return widgets::column({view, widgets::row({more, fewer, widgets::stretch})});
}

// Builds the report from the form without changing m_report or the session. The first entry that
// doesn't pass ends it with a failure that quotes the text.
Result<ReportSettings> TCalReportForm::typed() const
{
    // Starts from m_report, because the equipment is edited there and has no entry in m_fields.
    // Settings without a field here are kept in the same way.
    ReportSettings report = m_report;
    for (const auto &[field, place] : m_fields)
        report.*place = field->text().trimmed();
    // The C locale writes English month names whatever the language of the PC, as in "5 Mar 2025".
    report.calibrationDate = QLocale::c().toString(m_date->date(), "d MMM yyyy");
    report.labTemperatureUnit = m_units->currentIndex();
    for (const QString &text : {report.tempCoefficient, report.thermalEMF, report.ambientTemperature}) {
        if (const auto value = numberIn(text); !value || *value < 0)
            return failure(QString("\"%1\" is no uncertainty in ppm.").arg(text));
    }
    // Unlike the uncertainties, the temperature may be left empty, and it may be below zero.
    if (!report.labTemperature.isEmpty() && !numberIn(report.labTemperature))
        return failure(QString("\"%1\" is no temperature.").arg(report.labTemperature));
    return report;
}

// An accredited certificate has its consolidated log from now on.
bool TCalReportForm::set()
{
    const auto report = typed();
    if (!report) {
        complain(report.error());
        return false;
    }
    // Stored before the log is updated, because the log is made from the session's settings. If
    // the update then fails, the report stays set all the same, though set() returns false.
    m_session.settings.report = *report;
    m_session.ChangesMade = true;
    Q_EMIT saveWanted();
    if (report->accreditationNumber.isEmpty())
        return true;
    // Runs in a lambda so that the busy cursor is gone before a failure is shown in a message.
    const auto saved = [&] {
        const widgets::BusyCursor busy;
        return UpdateConsolidatedLog(m_session.tester, m_session.settings, m_session.verifyData);
    }();
    if (!saved)
        complain(saved.error());
    return saved.has_value();
}

void TCalReportForm::output(const std::optional<QString> &pdfPath)
{
    // This also stops when the consolidated log couldn't be updated, so an accredited certificate
    // isn't printed without its log.
    if (!set())
        return;
    const auto certificate =
        certificateOf(m_session.tester, m_session.settings, m_session.advancedVerify, m_session.verifyData);
    if (!certificate)
        return complain(certificate.error());
    // Notes are shown one by one but don't hold up the certificate. Only an error does.
    for (const QString &note : certificate->notes)
        warn(note);
    // The print dialog belongs to paper alone. With a path for the PDF it is passed over, and
    // printCertificate() chooses the printer itself.
    if (!pdfPath && !printing::Printer().runPrintDialog(0, this))
        return;
    const auto printed = [&] {
        const widgets::BusyCursor busy;
        return printCertificate(*certificate, pdfPath);
    }();
    // Tests for an error, not for the value. A result that holds false, when the operator gave no
    // name for the printer's file, passes without a message.
    if (!printed)
        complain(printed.error());
}

void TCalReportForm::saveAsPDF()
{
    const auto path = widgets::chooseFileToSave(this, {.title = "Save the certificate",
                                                       .start = m_session.tester.paths().SystemPath,
                                                       .filters = {"PDF files (*.pdf)"},
                                                       .defaultSuffix = "pdf"});
    // Without a path nothing may be output, because output() takes an empty path as the wish to
    // print on paper.
    if (path)
        output(path);
}

} // namespace calibration
