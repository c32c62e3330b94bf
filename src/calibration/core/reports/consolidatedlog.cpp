/*
 * Makes the text file that lists a tester's verified points: a header of lines such as
 * "%DATE,...", then comma-separated rows for currents and for voltages. UpdateConsolidatedLog
 * builds header and rows from the settings and the verify data and replaces the whole file, while
 * rewriteConsolidatedHeader swaps the header and keeps the lines after it. Both need the
 * certificate's date, which is part of the file's name. Failures travel up as a Result with a text
 * for the operator, and writing is the last step.
 */
#include "calibration/core/reports/consolidatedlog.h"

#include "calibration/core/settings/dates.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/time/localdates.h"
#include "records/channel.h"

namespace calibration {
namespace {

// Must equal what consolidatedHeader makes: 19 lines, one for each of four ranges, then the fifth
// shunt, three comments and %BODY. If the two drift apart, rewriteConsolidatedHeader cuts off
// points or leaves old header lines among them.
constexpr int headerLines = 28;

using Device = ReportSettings::TestEquipment;

// Who has issued an accreditation number. Others can be added to Calibrate.ini.
QString AccreditationBody(const Tester &tester, const QString &number)
{
    if (number.isEmpty())
        return {};
    // The built-in name serves as the fallback for a number the ini doesn't list, and stands alone
    // when the ini can't be loaded.
    const auto ini = platform::IniFile::load(tester.paths().inSystem("Calibrate.ini"));
    const QString known = number == u"CNAS123" ? "China National Accreditation Service for Conformity" : "";
    return ini ? ini->readString(u"Accreditation Bodies", number, known) : known;
}

QString AutoCalibratorSerialNr(const std::vector<Device> &equipment)
{
    // An entry without a serial number is passed over, so that a later calibrator in the list can
    // still be found.
    const auto isCalibrator = [](const Device &device) {
        return !device.serialNumber.isEmpty()
               && std::ranges::any_of(
                   std::array{"auto cal", "autocal", "tvkcal", "auto-calibrator"},
                   [&](const char *name) { return device.description.contains(name, Qt::CaseInsensitive); });
    };
    const auto found = std::ranges::find_if(equipment, isCalibrator);
    return found == equipment.end() ? QString() : found->serialNumber;
}

// The first shunt in the list with a number other than the placeholder "N/A" counts; without one
// the log gets "N/A" itself.
QString ExtShuntSerialNr(const std::vector<Device> &equipment)
{
    const auto found = std::ranges::find_if(equipment, [](const Device &device) {
        return device.description.contains(u"shunt", Qt::CaseInsensitive) && device.serialNumber != u"N/A";
    });
    return found == equipment.end() ? QString("N/A") : found->serialNumber;
}

// Unit 1 is Fahrenheit, so "77" becomes 25.0. A text in the other unit goes through as typed,
// without a check that it is a number.
Result<QString> celsiusOf(const ReportSettings &report)
{
    if (report.labTemperatureUnit != 1)
        return report.labTemperature;
    const auto fahrenheit = numberIn(report.labTemperature);
    if (!fahrenheit)
        return failure(
            QString("\"%1\" is no temperature. Correct the ambient temperature of the certificate.")
                .arg(report.labTemperature));
    return platform::formatMask(u"0.0", (*fahrenheit - 32) * 5 / 9);
}

// A field ends at the comma, and a line at its end, whatever somebody has typed.
QString lineOf(const char *key, QString value)
{
    // A typed line break would add a line to the header and so upset the fixed count of
    // headerLines.
    std::ranges::replace_if(
        value, [](QChar character) { return character < u' '; }, QChar(u' '));
    // The first percent sign isn't followed by a digit, so arg leaves it in place: DATE gives
    // "%DATE,".
    return QString("%%1,").arg(key) + value;
}

// A decimal comma would split the number into two fields, so "0,02" is written as "0.02".
QString numberLineOf(const char *key, QString typed)
{
    return lineOf(key, typed.replace(u',', u'.'));
}

// Makes the first six columns, the same for currents and voltages, with a comma at the end for the
// caller to go on from. Channels count from 0 in a Target and from 1 in the log.
QString beginningOf(const VerifyData::Key &key, int point)
{
    const Target &target = key.second;
    return QString("%1,%2,%3,%4,%5,%6,")
        .arg(key.first == VerifyType::PreCal ? "Pre-Calibration" : "Post-Calibration",
             target.isVoltage() ? "V" : "A")
        .arg(target.channel + 1)
        .arg(ModeName(target.charges))
        .arg(target.range)
        .arg(point);
}

// The difference must stay below a tenth of the larger of the two: 4.6 and 5 agree (0.4 is below
// 0.5), 4.4 and 5 don't.
bool agree(double first, double second)
{
    const auto isNear = [](double value, double other) {
        return std::abs(value - other) < 0.1 * std::abs(value);
    };
    return isNear(first, second) || isNear(second, first);
}

// The log has no commanded voltage. A run may have gone through the points from either end.
Result<double> commandedVoltage(const Tester &tester, const VerificationPoints::Points &points, int channel,
                                std::size_t point, double measured)
{
    const records::ChParm &limits = tester.ChParms[channel];
    const std::array<const QString *, 3> texts{&points.low, &points.mid, &points.high};
    // With valueType 0 the text is a percentage of the channel's voltage span: 50 between 2 V and
    // 5 V is 50 * 3 / 100 + 2 = 3.5 V. Otherwise it is volts already.
    const auto voltsAt = [&](const QString &text) -> Result<double> {
        const auto value = numberIn(text);
        if (!value)
            return failure(QString("\"%1\" is no number. Correct the voltage verify points.").arg(text));
        return points.valueType == 0 ? *value * (limits.maxV - limits.minV) / 100 + limits.minV : *value;
    };
    // Low and high trade places and mid is its own opposite. The index must be below 3.
    const QString &first = *texts[point], &fromOtherEnd = *texts[texts.size() - 1 - point];
    // The opposite point is the next best source, and the measured value the last, so a blank text
    // doesn't make the log fail.
    if (first.trimmed().isEmpty()) // it is switched off now
        return voltsAt(fromOtherEnd).value_or(measured);
    // With points 2, 3 and 4 V, a first point measured at 3.98 V is far from 2, so the run began
    // at the high end and 4 is written. If the opposite text is no number, the point's own voltage
    // stands.
    return voltsAt(first).map(
        [&](double volts) { return agree(measured, volts) ? volts : voltsAt(fromOtherEnd).value_or(volts); });
}

// The columns follow the title line in UpdateConsolidatedLog: commanded, measured by the channel,
// scale, standard, uncertainty. An uncertainty of 0, or of 1 and more, leaves the last field empty
// after its comma.
QString currentRow(const VerifyData::Key &key, const VerifyParam &record, std::size_t index)
{
    const VerifyParam::Point &point = record.points[index];
    QString row = beginningOf(key, int(index) + 1);
    for (const double value : {point.SetVal, point.ChVal})
        row += platform::formatMask(u"0.0000######", value) + u',';
    row += platform::formatMask(u"0.000###", record.MaxVal) + u','
           + platform::formatMask(u"0.0000######", point.MeasVal) + u',';
    return point.UncComb != 0 && point.UncComb < 1 ? row + platform::formatMask(u"0.000E+00", point.UncComb)
                                                   : row;
}

// Same columns as currentRow, but the commanded value has to be worked out from the verify points
// in the settings, which is the one step that can fail here.
Result<QString> voltageRow(const Tester &tester, const VerificationPoints::Points &points,
                           const VerifyData::Key &key, const VerifyParam &record, std::size_t index)
{
    const VerifyParam::Point &point = record.points[index];
    return commandedVoltage(tester, points, key.second.channel, index, point.MeasVal).map([&](double volts) {
        const QString row = beginningOf(key, int(index) + 1) + platform::formatMask(u"0.0#", volts) + u','
                            + platform::formatGeneral(point.ChVal) + u','
                            + platform::formatGeneral(record.MaxVal, 6) + u','
                            + platform::formatGeneral(point.MeasVal) + u',';
        return point.UncComb != 0 ? row + platform::formatMask(u"0.000E+00", point.UncComb) : row;
    });
}

Result<QStringList> rowsOf(const Tester &tester, const VerificationPoints::Points &points,
                           const VerifyData &data, bool isVoltage)
{
    QStringList rows;
    for (const auto &[key, record] : data.all()) {
        for (std::size_t index = 0; index < record->points.size(); ++index) {
            // A switched-off point leaves a gap in the numbering: if the second is off, the third
            // is still written as point 3.
            if (key.second.isVoltage() != isVoltage || record->points[index].isSwitchedOff())
                continue;
            const Result<QString> row =
                isVoltage ? voltageRow(tester, points, key, *record, index) : currentRow(key, *record, index);
            if (!row)
                return failure(row.error());
            rows << *row;
        }
    }
    return rows;
}

} // namespace

QDate certificationDate(const ReportSettings &report)
{
    return report.calibrationDate.isEmpty() ? QDate() : FormatRegDate(report.calibrationDate, false).date;
}

// Verification on the certificate's own day passes; a later day is refused. With empty data this
// checks just that a date is set, which is how rewriteConsolidatedHeader uses it.
Result<void> checkCertificationDate(const Tester &tester, const ReportSettings &report,
                                    const VerifyData &data)
{
    const QDate date = certificationDate(report);
    if (!date.isValid())
        return failure("The certificate has no date. Set it in the certificate's window.");
    for (const auto &[key, record] : data.all()) {
        if (dateOf(*record) > date)
            return failure(
                QString("The certificate is dated %1, but channel %2 was verified on %3. Correct the "
                        "certificate's date.")
                    .arg(QLocale::c().toString(date, "d MMMM yyyy"))
                    .arg(tester.shownNumber(key.second.channel))
                    .arg(record->Date));
    }
    return {};
}

// Callers check the date first, because an invalid one would turn into an empty text and a name
// without a day.
Result<QString> consolidatedLogPath(const Tester &tester, const ReportSettings &report)
{
    const QDate date = certificationDate(report);
    const QString name =
        QString("%1_%2_%3.txt").arg(report.unitSerialNumber, report.equipmentType, date.toString("yyyyMMdd"));
    // Serial number and type are typed by the operator and may hold characters that a file name
    // can't.
    if (!platform::isPlainFileName(name))
        return failure(QString("\"%1\" can't be the name of a file. Correct the unit's serial number and the "
                               "equipment type in the certificate's window.")
                           .arg(name));
    return tester.paths().SystemPath + u'\\' + name;
}

// The order and number of lines are fixed, see headerLines. The temperature is the only part that
// can make it fail.
Result<QStringList> consolidatedHeader(const Tester &tester, const Settings &settings)
{
    const ReportSettings &report = settings.report;
    return celsiusOf(report).map([&](const QString &temperature) {
        const QString calibrator = AutoCalibratorSerialNr(report.testEquipment);
        QStringList lines{"%HEADER",
                          lineOf("DATE", certificationDate(report).toString("yyyyMMdd")),
                          lineOf("TIME", platform::timeText(QTime::currentTime())),
                          "%FILE_VERSION,3",
                          "%TESTER_MAKE,Trevik",
                          lineOf("TESTER_MODEL", report.equipmentType),
                          lineOf("TESTER_SN", report.unitSerialNumber),
                          lineOf("SITE_CODE", report.unitLocation),
                          numberLineOf("TEMPERATURE", temperature),
                          numberLineOf("RATED_ACCURACY_C", settings.verification.current.limit),
                          numberLineOf("RATED_ACCURACY_V", settings.verification.voltageCriteria.limit),
                          "%AMMETER_BITS,16",
                          "%VOLTMETER_BITS,16",
                          lineOf("ACCREDITATION_BODY", AccreditationBody(tester, report.accreditationNumber)),
                          lineOf("CERTIFICATE_NUMBER", report.accreditationNumber),
                          lineOf("CALIBRATION_ENTITY", report.calibrationEntity),
                          lineOf("OPERATOR", report.serviceEngineer),
                          lineOf("AUTO-CALIBRATOR_SN", calibrator),
                          lineOf("METER_SN", settings.meter.serialNumber)};
        for (int range = 1; range <= rangeCount; ++range) {
            // A shunt without its own number is named after the calibrator: serial "A7" gives
            // "A7-2" for range 2. Ranges count from 1, the array from 0.
            const QString &shunt = settings.equipment.shunts[std::size_t(range - 1)].SerialNr;
            lines << lineOf(qPrintable(QString("SHUNT_%1_SN").arg(range)),
                            shunt.isEmpty() ? QString("%1-%2").arg(calibrator).arg(range) : shunt);
        }
        return lines << lineOf("SHUNT_5_SN", ExtShuntSerialNr(report.testEquipment)) << "%COMMENT1"
                     << "%COMMENT2"
                     << "%COMMENT3"
                     << "%BODY";
    });
}

Result<void> UpdateConsolidatedLog(const Tester &tester, const Settings &settings, const VerifyData &all)
{
    // The date check and the rows share this selection, so a record that inForce drops neither
    // appears in the log nor holds up its date.
    const VerifyData data = all.inForce(tester);
    // A failure here is kept until the end; one in the header or the rows is reported before it.
    const auto path = checkCertificationDate(tester, settings.report, data).and_then([&] {
        return consolidatedLogPath(tester, settings.report);
    });
    auto lines = consolidatedHeader(tester, settings);
    const VerificationPoints::Points &points = settings.verification.voltage;
    const auto currents = rowsOf(tester, points, data, false), voltages = rowsOf(tester, points, data, true);
    // Beyond this loop the three results hold values and can be dereferenced.
    for (const auto &part : {lines, currents, voltages}) {
        if (!part)
            return failure(part.error());
    }
    // Without current rows, the titles and the closing "%" still appear if a current verify log
    // exists. Otherwise the voltage rows follow %BODY directly.
    if (!currents->isEmpty() || !platform::isMissing(tester.paths().inSystem("Current Verify Log.txt")))
        *lines << "Verify_Type,VoltsorAmps,Channel,Mode,Range,Point,Commanded_Value,Measured_Value,Scale,"
                  "Standard_Value,Expanded_total_U"
               << *currents << "%";
    *lines << *voltages;
    return path.and_then([&](const QString &file) { return platform::replaceLines(file, *lines); });
}

Result<void> rewriteConsolidatedHeader(const Tester &tester, const Settings &settings)
{
    // The path comes from the date, serial number and type now set, so after a change to one of
    // them a different file is looked for.
    return checkCertificationDate(tester, settings.report, {})
        .and_then([&] { return consolidatedLogPath(tester, settings.report); })
        .and_then([&](const QString &path) {
            return platform::readLines(path).and_then([&](const QStringList &lines) -> Result<void> {
                // Exactly 28 lines is a log without points and is accepted.
                if (lines.size() < headerLines)
                    return failure(path + " is no consolidated calibration log. Write it anew.");
                return consolidatedHeader(tester, settings).and_then([&](const QStringList &header) {
                    // What follows the old header is copied as it stands, without being worked out
                    // again from the verify data.
                    return platform::replaceLines(path, header + lines.sliced(headerLines));
                });
            });
        });
}

} // namespace calibration
