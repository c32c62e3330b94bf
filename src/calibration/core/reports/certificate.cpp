/*
 * Builds a certificate from titled tables and from notes on what it lacks. The verification
 * records are first narrowed to those in force: what drops out is named in a note, and the rest
 * feeds the tables of standards and points. Auxiliary inputs come from a text log instead and are
 * filtered line by line. Tables without rows are left out. A certificate date that doesn't fit, or
 * nothing verified at all, gives a failure in place of a certificate.
 */
#include "calibration/core/reports/certificate.h"

#include "calibration/core/auxiliary/auxverifylog.h"
#include "calibration/core/reports/consolidatedlog.h"
#include "platform/texts/numbers.h"
#include "records/devices/auxiliary.h"

#include <set>

namespace calibration {
namespace {

using Section = Certificate::Section;

const char *nameOf(VerifyType type)
{
    return type == VerifyType::PreCal ? "As Found" : "As Left";
}

// Widens a pair of earliest and latest day record by record, so the order of the records doesn't
// matter. Records without a valid date are passed over. If none has one the text is empty, and the
// unit table then drops its row.
QString verifiedDays(const VerifyData &data)
{
    std::optional<std::pair<QDate, QDate>> days;
    for (const auto &[key, record] : data.all()) {
        if (const QDate day = dateOf(*record); day.isValid())
            days = days ? std::pair(std::min(days->first, day), std::max(days->second, day))
                        : std::pair(day, day);
    }
    const auto text = [](QDate day) { return QLocale::c().toString(day, "d MMMM yyyy"); };
    // A single day is written once, not as a span from itself to itself.
    return !days                         ? QString()
           : days->first == days->second ? text(days->first)
                                         : text(days->first) + " to " + text(days->second);
}

Section unitSection(const Settings &settings, const VerifyData &data)
{
    const ReportSettings &report = settings.report;
    // The unit is added only to a temperature that was entered. Alone it would count as text and
    // get a row of its own below.
    const QString temperature =
        report.labTemperature.isEmpty()
            ? QString()
            : report.labTemperature + (report.labTemperatureUnit == 1 ? u8" °F" : u8" °C");
    Section section{.title = "Unit"};
    const std::pair<const char *, QString> fields[] = {
        {"Certificate Number", report.certificateNumber},
        {"Certificate Date", QLocale::c().toString(certificationDate(report), "d MMMM yyyy")},
        {"Points Verified", verifiedDays(data)},
        {"Recalibration Date", report.recalibrationDate},
        {"Reference Number", report.referenceNumber},
        {"Equipment Type", report.equipmentType},
        {"Unit Serial Number", report.unitSerialNumber},
        {"Unit Job Number", report.unitJobNumber},
        {"Unit Location", report.unitLocation},
        {"Customer", report.customer},
        {"Address", report.address1},
        {"", report.address2},
        {"Contact", report.contact},
        {"Ambient Temperature", temperature},
        {"ISO Accreditation Number", report.accreditationNumber},
        {"ISO Calibration Entity", report.calibrationEntity},
        {"Service/Calibration Engineer", report.serviceEngineer}};
    // Blank fields get no row. The second address line has an empty label because it continues the
    // row above it, and it vanishes in the same way when it isn't filled in.
    for (const auto &[label, text] : fields) {
        if (!text.trimmed().isEmpty())
            section.rows.push_back({label, text});
    }
    return section;
}

Section equipmentSection(const ReportSettings &report)
{
    Section section{
        "Test Equipment", {"Description", "Model", "Serial No.", "Cal Due", "Certificate No."}, {}};
    for (const ReportSettings::TestEquipment &row : report.testEquipment) {
        // Only a row that equals a new, untouched one is skipped. One that is filled in partly is
        // kept, with its gaps.
        if (row != ReportSettings::TestEquipment())
            section.rows.push_back(
                {row.description, row.model, row.serialNumber, row.calDueDate, row.certificateNumber});
    }
    return section;
}

// The meters and shunts of the points themselves, whatever the list above names.
Section standardsSection(const VerifyData &data)
{
    // The set merges repeats: ten points taken with one meter give one row. A different serial
    // number or due date makes another row. It also sorts by name, so meters come before shunts.
    std::set<std::tuple<QString, QString, QString>> standards;
    for (const auto &[key, record] : data.all()) {
        standards.emplace("Meter", record->MeterSerialNumber, record->MeterCalibrationDueDate);
        for (const VerifyParam::UsedShunt &shunt : record->shunts) {
            // A shunt entry without a positive value counts as not used.
            if (shunt.ShuntValue > 0)
                standards.emplace(QString("Shunt, %1 ohms")
                                      .arg(platform::localized(platform::formatGeneral(shunt.ShuntValue))),
                                  shunt.EquipmentSerialNumber, shunt.EquipmentCalibrationDue);
        }
    }
    Section section{"Standards of the Verified Points", {"Standard", "Serial No.", "Cal Due"}, {}};
    const auto known = [](const QString &text) { return text.isEmpty() ? QString("not entered") : text; };
    for (const auto &[name, serialNumber, due] : standards)
        section.rows.push_back({name, known(serialNumber), known(due)});
    return section;
}

QString criterionText(const Criterion &criterion)
{
    // Indexed by the criterion's kind, so the order here must follow the values of that
    // enumeration.
    const char *kinds[] = {"full scale", "set point", "reading"};
    return QString("%1% of %2")
        .arg(platform::localized(platform::formatGeneral(criterion.percent)), kinds[criterion.kind]);
}

// The cells must match the columns that pointSection sets up: 9 for voltage, and 11 for current,
// which has the range and the set value as well.
QStringList pointRow(const Criterion &criterion, int channelNumber, const Target &target,
                     const VerifyParam &record, std::size_t index)
{
    const VerifyParam::Point &point = record.points[index];
    const auto value = [](double each) { return platform::shownNumber(u"0.0000#####", each); };
    const bool isMissing = !point.hasReading();
    QStringList row{QString::number(channelNumber), ModeName(target.charges)};
    if (!target.isVoltage())
        row << QString::number(target.range);
    row << QString::number(index + 1);
    // Seven digits hide the rounding of single precision: a share stored as 0.100000001490116 is
    // shown as 0.1.
    if (!target.isVoltage()) // the ranges that it is a share of have single precision
        row << value(platform::formatGeneral(point.SetVal, 7).toDouble());
    // Without a reading, neither the standard's value nor the tester's is shown, but the row still
    // gets a verdict. An uncertainty of 0 means that there is none, hence the dash.
    return row << (isMissing ? "no reading" : value(point.MeasVal))
               << (isMissing ? "no reading" : value(point.ChVal))
               << (point.UncComb != 0 ? platform::shownNumber(u"0.000E+00", point.UncComb) : "-")
               << criterionText(criterion)
               << (VerifyPointPasses(criterion, target, record.MaxVal, point) ? "Pass" : "Fail")
               << record.Date;
}

Section pointSection(const Tester &tester, const Settings &settings, const AdvancedVerify &advanced,
                     const VerifyData &data, VerifyType type, bool isVoltage)
{
    Section section{
        QString("%1 - %2").arg(isVoltage ? "Voltage" : "Current", nameOf(type)),
        isVoltage ? QStringList{"Channel", "Mode", "Point", "Standard (V)", "Tester (V)", "Exp. Unc. (V)"}
                  : QStringList{"Channel", "Mode", "Range", "Point", "Set (A)", "Standard (A)", "Tester (A)",
                                "Exp. Unc. (A)"},
        {}};
    section.columns << "Criterion"
                    << "Result"
                    << "Verified";
    for (const auto &[key, record] : data.all()) {
        const Target &target = key.second;
        // The key holds the type of verification first and the target second. Each call picks one
        // of the four combinations of type and quantity.
        if (key.first != type || target.isVoltage() != isVoltage)
            continue;
        // Worked out from the settings passed in, not taken from the record, so a changed
        // criterion also changes the verdict on points measured earlier.
        const Criterion criterion = criterionFor(tester, settings.verification, advanced, type, target);
        for (std::size_t index = 0; index < record->points.size(); ++index) {
            // Points that are switched off are left out, but the others keep their numbers: with
            // the second of three off, the rows say 1 and 3.
            if (!record->points[index].isSwitchedOff())
                section.rows.push_back(
                    pointRow(criterion, tester.shownNumber(target.channel), target, *record, index));
        }
    }
    return section;
}

// Of what was verified with constants that were replaced since.
void noteReplaced(const QStringList &names, QStringList &notes)
{
    if (!names.isEmpty())
        notes << QString(
                     "The certificate doesn't say how these were left, since their calibration was replaced "
                     "after it was verified: %1. Verify them again.")
                     .arg(names.join(", "));
}

QStringList replacedChannels(const Tester &tester, const VerifyData &all, const VerifyData &inForce)
{
    QStringList names;
    for (const auto &[key, record] : all.all()) {
        // What the full data has and the data in force lacks was dropped because of its constants.
        // A channel can have several such records, so its name may come up more than once until
        // the repeats are removed below.
        if (!inForce.find(key.first, key.second))
            names << QString("channel %1").arg(tester.shownNumber(key.second.channel));
    }
    names.removeDuplicates();
    return names;
}

// The log has a line for each input, and that of one that was never verified has the date 0.
constexpr qsizetype auxDate = 10;

Section auxiliarySection(const Tester &tester, QStringList &notes)
{
    Section section{"Auxiliary Inputs",
                    {"Verified", "Panel", "Input", "Tester 1", "Standard 1", "Tester 2", "Standard 2",
                     "Tester 3", "Standard 3", "Unit", "Date", "Exp. Unc. 1", "Exp. Unc. 2", "Exp. Unc. 3"},
                    {}};
    const QString path = tester.paths().inSystem("Auxiliary Verify Log.txt");
    // No auxiliary boards or no log is an ordinary case: the section stays empty and no note is
    // made. A log that is there but can't be read does leave a note, and the certificate goes on
    // without it.
    if (tester.settings.AddInputBrd == 0 || platform::isMissing(path))
        return section;
    const auto lines = platform::readLines(path);
    if (!lines) {
        notes << lines.error();
        return section;
    }
    constexpr qsizetype withoutUncertainties = 11;
    const AuxVerifiedConstants constants(tester);
    int damaged = 0;
    QStringList replaced;
    // The first line is skipped. The position of a line is also handed to the check of its
    // constants, so lines mustn't be removed or reordered before this loop.
    for (qsizetype number = 1; number < lines->size(); ++number) {
        const QString &line = lines->at(number);
        QStringList fields = line.split(u'\t');
        // A line has 11 fields without uncertainties and up to 14 with them. Anything else counts
        // as damaged, except an empty line. The lower bound also makes the indexes used below
        // valid, up to the date at 10.
        if (fields.size() < withoutUncertainties || fields.size() > section.columns.size()) {
            damaged += line.isEmpty() ? 0 : 1;
            continue;
        }
        if (fields[auxDate].trimmed() == u"30 Dec 1899")
            continue;
        const bool isAsLeft = fields[0].startsWith(u"Post");
        // The log counts panels and inputs from 1, the check from 0: input 5 of panel 2 is asked
        // for as 1 and 4. Only what was verified after calibration is checked; the state before it
        // stays on the certificate whatever the constants are now.
        if (isAsLeft && !constants.areInForce(number, fields[1].toInt() - 1, fields[2].toInt() - 1)) {
            replaced << QString("input %1 of panel %2").arg(fields[2], fields[1]);
            continue;
        }
        fields[0] = nameOf(isAsLeft ? VerifyType::PostCal : VerifyType::PreCal);
        // Fills up to the 14 columns, so a line of 11 fields gets three dashes.
        while (fields.size() < section.columns.size())
            fields << "-";
        section.rows.push_back(fields);
    }
    noteReplaced(replaced, notes);
    if (damaged > 0)
        notes << QString(
                     "%1 lines of \"Auxiliary Verify Log.txt\" are damaged, and the certificate lacks them.")
                     .arg(damaged);
    return section;
}

} // namespace

Result<Certificate> certificateOf(const Tester &tester, const Settings &settings,
                                  const AdvancedVerify &advanced, const VerifyData &all)
{
    // The tables use only this narrowed data. The full data serves just to name what was dropped.
    const VerifyData data = all.inForce(tester);
    if (const auto checked = checkCertificationDate(tester, settings.report, data); !checked)
        return failure(checked.error());
    Certificate certificate{{unitSection(settings, data)}, {}};
    noteReplaced(replacedChannels(tester, all, data), certificate.notes);
    const auto add = [&](const Section &section) {
        if (!section.rows.empty())
            certificate.sections.push_back(section);
    };
    add(equipmentSection(settings.report));
    add(standardsSection(data));
    // Remembers how many sections there are before any results. If the unit and the equipment make
    // 2 and there are still 2 at the end, nothing was verified.
    const std::size_t withoutPoints = certificate.sections.size();
    for (const bool isVoltage : {true, false}) {
        for (const VerifyType type : {VerifyType::PreCal, VerifyType::PostCal})
            add(pointSection(tester, settings, advanced, data, type, isVoltage));
    }
    const Section inputs = auxiliarySection(tester, certificate.notes);
    // The date check above covers only the channels' records, so the inputs need their own. It
    // runs before their table is added, and one input that is too late fails the whole
    // certificate.
    for (const QStringList &row : inputs.rows) {
        if (QLocale::c().toDate(row[auxDate], "d MMM yyyy") > certificationDate(settings.report))
            return failure(
                QString("Input %1 of panel %2 was verified on %3, after the certificate's date. Correct "
                        "that date.")
                    .arg(row[2], row[1], row[auxDate]));
    }
    add(inputs);
    // The notes go into the error too, since they may explain why nothing is left, such as
    // replaced calibrations or a log that can't be read.
    if (certificate.sections.size() == withoutPoints)
        return failure((QStringList("Nothing has been verified yet, so there is nothing to certify.")
                        + certificate.notes)
                           .join("\r\n"));
    // The first section is the unit's, which is put in directly and so is there even without rows.
    if (!settings.report.accreditationNumber.isEmpty())
        certificate.sections.front().rows.push_back(
            {"Accredited Points", "Only those with an expanded uncertainty."});
    return certificate;
}

} // namespace calibration
