/*
 * Carries the settings between a Settings object and two ini files, one for the operator and one
 * for a service installation. The exchange functions name each key once, and the direction inside
 * Keys decides whether a value is read or written, so both ways stay in step. loadSettings() reads
 * the operator's file first and the service file on top of it, so the latter wins where both have
 * a say. saveSettings() writes them in the same order. The constructor runs the operator's list
 * over an empty file to obtain the defaults.
 */
#include "calibration/core/settings/settings.h"

#include "calibration/core/settings/dates.h"
#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "platform/texts/numbers.h"
#include "platform/time/localdates.h"

namespace calibration {
namespace {

using platform::IniFile;

// The mere presence of the second file in the system folder is what makes a service installation.
constexpr char operatorFile[] = "Calibrate.ini", serviceFile[] = "CalibrateCS.ini";

// The keys of a section, which are read or written by one and the same list.
class Keys
{
public:
    enum class Way { Read, Write };

    // Neither the file nor the section's name is copied, so both must outlive the object; the
    // sections passed here are literals.
    Keys(IniFile &ini, Way way, QStringView section = {}) : m_ini(ini), m_way(way), m_section(section) {}

    Keys in(QStringView section) const { return {m_ini, m_way, section}; }
    bool areRead() const { return m_way == Way::Read; }
    bool has(const QString &key) const { return m_ini.hasKey(m_section, key); }

    // The fallback matters in reading alone: writing stores the value as it stands, even when it
    // is empty.
    void text(const QString &key, QString &value, const QString &fallback = {}) const
    {
        if (areRead())
            value = m_ini.readString(m_section, key, fallback);
        else
            m_ini.writeString(m_section, key, value);
    }
    void whole(const QString &key, int &value, int fallback = 0) const
    {
        if (areRead())
            value = m_ini.readInt(m_section, key, fallback);
        else
            m_ini.writeInt(m_section, key, value);
    }
    void flag(const QString &key, bool &value, bool fallback = false) const
    {
        if (areRead())
            value = m_ini.readBool(m_section, key, fallback);
        else
            m_ini.writeBool(m_section, key, value);
    }
    // True only for 1.
    void strictFlag(const QString &key, bool &value) const
    {
        // A missing key counts as 1 and so as true, while a 2 in the file gives false. In writing,
        // the number is 1 or 0 and the flag comes out unchanged.
        int number = value;
        whole(key, number, 1);
        value = number == 1;
    }
    void real(const QString &key, double &value, double fallback) const
    {
        // The number travels as text so that numberIn() can accept a decimal comma; what it can't
        // parse becomes the fallback.
        QString number = platform::formatGeneral(value);
        text(key, number);
        if (areRead())
            value = numberIn(number).value_or(fallback);
    }

private:
    IniFile &m_ini;
    Way m_way;
    QStringView m_section;
};

void exchange(const Keys &keys, ChannelOptions &options)
{
    keys.whole("Control Mode", options.controlMode);
    keys.whole("Control Type", options.controlType);
    keys.whole("Range", options.range);
    keys.whole("On Set/Reset", options.onSetReset);
}

void exchange(const Keys &keys, CalibrateOptions &options)
{
    keys.whole("Type", options.type);
    keys.whole("Input", options.input);
    keys.whole("Task", options.task);
    keys.flag("Charge Mode", options.chargeMode);
    keys.flag("Discharge Mode", options.dischargeMode);
    // Ranges count from 1 in the keys and from 0 in the array, so "Range 1" is ranges[0].
    for (int range = 1; range <= rangeCount; ++range)
        keys.flag(QString("Range %1").arg(range), options.ranges[std::size_t(range - 1)]);
    keys.flag("Group Channels", options.groupChannels);
    keys.flag("All Channels", options.allChannels);
    keys.flag("Single Channel", options.singleChannel);
}

void exchange(const Keys &keys, CalibrationPoints &points)
{
    for (int range = rangeCount; range >= 1; --range) {
        keys.text(QString("Range %1 High Point").arg(range), points.high[std::size_t(range - 1)], "75");
        keys.text(QString("Range %1 Low Point").arg(range), points.low[std::size_t(range - 1)], "6.25");
    }
    keys.text("Voltage High Point", points.voltageHigh, "75");
    keys.text("Voltage Low Point", points.voltageLow, "25");
    keys.text("ECC_ELC High Point", points.eccElcHigh, "75");
    keys.text("ECC_ELC Low Point", points.eccElcLow, "25");
}

void exchange(const Keys &keys, const QString &name, VerificationPoints::Points &points,
              const std::array<const char *, 3> &fallbacks)
{
    // The fallbacks come in the order high, mid, low; a mix-up here would change the defaults of
    // all ranges and the voltage.
    keys.text(name + " High Point", points.high, fallbacks[0]);
    keys.text(name + " Mid Point", points.mid, fallbacks[1]);
    keys.text(name + " Low Point", points.low, fallbacks[2]);
    keys.whole(name + " Value Type", points.valueType);
}

void exchange(const Keys &keys, VerificationPoints &points, bool isService)
{
    for (int range = rangeCount; range >= 1; --range)
        exchange(keys, QString("Range %1").arg(range), points.ranges[std::size_t(range - 1)],
                 {"95", "50", "2"});
    exchange(keys, "Voltage", points.voltage, {"90", "50", "10"});
    keys.flag("Display Mode", points.displayVoltage);
    // One type used to serve both criteria. It is the fallback for the two newer keys, so an older
    // file with a 1 gives 1 for current and voltage, and a newer key overrides it.
    int commonType = 0; // of an older file
    if (keys.areRead())
        keys.whole("Passing Criteria Type", commonType);
    // A service installation begins with the window's own criteria.
    const bool keepsLimits = keys.areRead() && isService;
    // When this is skipped the limit remains the "0.02" that the constructor has set. Saving
    // writes the limit in either kind of installation.
    if (!keepsLimits)
        keys.text("Passing Current Criteria", points.current.limit, "0.02");
    keys.flag("Show Post Cal Values", points.showPostCal);
    keys.whole("Passing Current Criteria Type", points.current.type, commonType);
    if (!keepsLimits)
        keys.text("Passing Voltage Criteria", points.voltageCriteria.limit, "0.02");
    keys.whole("Passing Voltage Criteria Type", points.voltageCriteria.type, commonType);
}

void exchange(const Keys &keys, OperatorPrompts &prompts)
{
    keys.flag("On Channel Change", prompts.channelChange);
    keys.flag("On Range Change", prompts.rangeChange);
    keys.flag("On Meter Mode Change", prompts.meterModeChange);
    keys.flag("On Mode Change", prompts.modeChange);
    keys.flag("On Type Change", prompts.typeChange);
    keys.flag("On Calibration Start", prompts.calibrationStart);
    keys.flag("On Current On", prompts.currentOn);
    keys.flag("On Autocalibrator Start Index", prompts.autocalibratorStartIndex);
    // Unlike the other prompts, this one is on when its key is missing.
    keys.flag("On Meter Polarity Reversed", prompts.meterPolarity, true);
    keys.flag("On Set Meter To Local", prompts.meterToLocal);
    // Verification::enter() allows this many further readings of a point that narrowly fails.
    keys.whole("Retries On Fail", prompts.retries, 3);
    // beginSettings() may raise this delay afterwards for one type of system.
    keys.whole("I Measure Delay", prompts.currentMeasureDelay, 200);
    keys.flag("Defaults Warning", prompts.warnOfDefaults);
}

// A key for each choice, of which only one can be made: the last one that is marked.
template<typename Choice>
class ChoiceKeys
{
public:
    // m_present has to take its copy before the body clears the choice. If a file marks no key and
    // no fallback applies, the value-initialized choice remains.
    ChoiceKeys(const Keys &keys, Choice &chosen) : m_keys(keys), m_present(chosen), m_chosen(chosen)
    {
        if (keys.areRead())
            chosen = {};
    }

    void mark(const QString &key, Choice choice, bool fallback = false) const
    {
        // In writing, this comparison gives each key its flag, so the former choice is unmarked in
        // the file. In reading, the flag is replaced by what the file says.
        bool isChosen = choice == m_present;
        m_keys.flag(key, isChosen, fallback);
        // Later marks overrule earlier ones, so the order of the calls matters: with 34410A and
        // 34465A both marked, the 34465A is taken.
        if (m_keys.areRead() && isChosen)
            m_chosen = choice;
    }

private:
    const Keys &m_keys;
    const Choice m_present;
    Choice &m_chosen;
};

void exchangeModel(const Keys &keys, MeterSettings &meter, bool isService)
{
    const ChoiceKeys models(keys, meter.model);
    models.mark("34401A Meter", MeterModel::HP34401A);
    // The fallback makes this the meter of a service file that has no key for a model; an
    // operator's file then names none.
    models.mark("34410A Meter", MeterModel::HP34410A, isService);
    models.mark("34465A Meter", MeterModel::KS34465A);
    models.mark("34470A Meter", MeterModel::KS34470A);
    models.mark("8846A Meter", MeterModel::FL8846A);
    // The operator's file has no such key, so reading it leaves NPLC alone.
    if (isService)
        keys.text("NPLC", meter.NPLC, "1");
    keys.strictFlag("High Z_in", meter.highZ);
    keys.text("IP", meter.IP, "192.168.127.215");
    keys.text("Serial Number", meter.serialNumber);
    keys.text("Calibration Due Date", meter.calibrationDue);
}

void exchangeShunts(const Keys &keys, std::array<Shunt, shuntCount> &shunts, bool isService)
{
    constexpr int always = 4;
    const char *drops[] = {"1.6", "1.75", "1.2", "0.5"};
    // Reading asks for all shunts, but writing goes past the fourth only if the fifth has a value.
    const int count = keys.areRead() || !shunts[always].Value.isEmpty() ? shuntCount : always;
    for (int index = 0; index < count; ++index) {
        Shunt &shunt = shunts[std::size_t(index)];
        const bool isFirstFour = index < always;
        const QString name = QString("Shunt %1").arg(index + 1);
        const QString zero = isService && isFirstFour ? "0" : "";
        // A service file doesn't overrule the operator's file here, though saving writes the key
        // to both.
        if (!keys.areRead() || !isService)
            keys.whole(name + " Reading", shunt.readsShunt, 1);
        keys.text(name + " Value", shunt.Value, zero);
        keys.text(name + " Offset", shunt.VOffset, isService || !isFirstFour ? "0" : "");
        // drops has four entries, so the test for the first four also guards the index.
        keys.text(name + " Voltage", shunt.ShuntPwr, !isService && isFirstFour ? drops[index] : zero);
        keys.text(name + " Calibration Equipment Serial Number", shunt.SerialNr);
        // This misspelt key must stay as it is, because older files contain it. It is tried only
        // if the proper one gave nothing.
        if (keys.areRead() && !isService && isFirstFour && shunt.SerialNr.isEmpty())
            keys.text(name + " Calibration Equipmen Serial Numbert", shunt.SerialNr); // as it once was
        keys.text(name + " Calibration Equipment Due Date", shunt.CalDue);
        keys.text(name + " TVKCal Loc", shunt.location);
    }
}

void exchangeExtShunts(const Keys &keys, EquipmentSettings &equipment)
{
    // Files without this key flag each external shunt separately. The key is therefore not read
    // when absent, which would reset the number to 0 and lose what the operator's file has set.
    const bool isNamed = keys.has("Ext_Shunt_Used");
    if (!keys.areRead() || isNamed)
        keys.whole("Ext_Shunt_Used", equipment.extShuntUsed);
    for (int number = 1; number <= extShuntCount; ++number) {
        Shunt &shunt = equipment.ExtShunts[std::size_t(number - 1)];
        const QString name = QString("Ext_Shunt %1 ").arg(number);
        keys.text(name + "Value", shunt.Value);
        keys.text(name + "Offset", shunt.VOffset, "0");
        keys.text(name + "Voltage", shunt.ShuntPwr);
        keys.text(name + "Serial Num", shunt.SerialNr);
        keys.text(name + "Cal Due Date", shunt.CalDue);
        // Stays false in writing and where the newer key exists, so the number isn't touched then.
        // If an older file flags shunts 1 and 3, the result is 3.
        bool isUsed = false; // in an older file
        if (keys.areRead() && !isNamed)
            keys.flag(QString("Use_Ext_Shunt_%1").arg(number), isUsed);
        if (isUsed)
            equipment.extShuntUsed = number;
    }
}

void exchange(const Keys &keys, EquipmentSettings &equipment, bool isService)
{
    exchangeShunts(keys, equipment.shunts, isService);
    exchangeExtShunts(keys, equipment);
    // Reading clears the equipment here, so the three kinds must be marked through this one
    // object; a second one would wipe the first one's result.
    const ChoiceKeys choices(keys, equipment.equipment);
    choices.mark("Use Modular AutoCalibrator", Equipment::ModularAutoCalibrator);
    keys.text("TVKCal_IP_Addr", equipment.TVK_IPAddr, "192.168.127.15");
    // The present value is its own fallback: a service file without the key keeps the address from
    // the operator's file.
    keys.text("AutoVSource_IP_Addr", equipment.VSource_IPAddr, equipment.VSource_IPAddr);
    choices.mark("Use AutoCalibrator", Equipment::AutoCalibrator, isService);
    choices.mark("Use AutoVSource", Equipment::AutoVSource);
    if (!keys.areRead())
        keys.flag("Enable_Ext_Shunts", equipment.usesExtShunt);
    // Reading takes this from the operator's file alone, although both files receive it.
    if (!keys.areRead() || !isService)
        keys.flag("AutoCalibrator Source Current in Discharge", equipment.noDischargeSupply);
    if (isService) {
        keys.flag("Optimized for Volt Source", equipment.optimizedForVSource);
        keys.strictFlag("Enable_Auto_Download", equipment.AutoDownloadEnabled);
    }
}

void exchangePoints(const Keys &keys, EquipmentSettings &equipment)
{
    // Needs a row for each entry of ShuntCalPoints, as the loop below indexes it by that array's
    // size.
    constexpr EquipmentSettings::Points fallbacks[] = {
        {0.0005, 0.000025}, {0.004, 0.0002}, {0.3125, 0.0156}, {2.5, 0.125}};
    for (std::size_t index = 0; index < equipment.ShuntCalPoints.size(); ++index) {
        const QString name = QString("Shunt %1 ").arg(index + 1);
        keys.real(name + "High", equipment.ShuntCalPoints[index].high, fallbacks[index].high);
        keys.real(name + "Low", equipment.ShuntCalPoints[index].low, fallbacks[index].low);
    }
}

void exchange(const Keys &keys, AuxiliaryOptions &options)
{
    keys.whole("Auxiliaries To Cal", options.toCalibrate);
    keys.whole("Auxiliaries Task", options.task, 1);
    // A missing key turns this on, as strictFlag() falls back to 1.
    keys.strictFlag("Verify_PreCal", options.verifyBefore);
}

void exchangeTestEquipment(const Keys &keys, ReportSettings &report)
{
    constexpr int most = 1000; // of a file that somebody has damaged
    keys.text("Service Engineer", report.serviceEngineer);
    int count = int(report.testEquipment.size());
    keys.whole("Test Equipment Count", count, 1);
    // A count of -2 gives no rows and 5000 gives 1000. The rows must exist before the loop, which
    // reads into them. Without a count there is one row.
    report.testEquipment.resize(std::size_t(std::clamp(count, 0, most)));
    for (int number = 1; ReportSettings::TestEquipment & row : report.testEquipment) {
        const QString name = QString("Test Equipment_%1 ").arg(number++);
        keys.text(name + "Description", row.description);
        keys.text(name + "Model", row.model);
        keys.text(name + "Serial Number", row.serialNumber);
        keys.text(name + "Cal Due Date", row.calDueDate);
        keys.text(name + "Certificate Number", row.certificateNumber);
    }
}

void exchange(const Keys &keys, ReportSettings &report)
{
    keys.text("Equipment Type", report.equipmentType);
    keys.text("Unit Serial Number", report.unitSerialNumber);
    keys.text("Unit Job Number", report.unitJobNumber);
    keys.text("Unit Location", report.unitLocation);
    keys.text("Calibration Date", report.calibrationDate);
    keys.text("Recalibration Date", report.recalibrationDate);
    keys.text("Certificate Number", report.certificateNumber);
    keys.text("Reference Number", report.referenceNumber);
    keys.text("Contact", report.contact);
    keys.text("Customer", report.customer);
    keys.text("Addr 1", report.address1);
    keys.text("Addr 2", report.address2);
    keys.text("ISO Accreditation Number", report.accreditationNumber);
    keys.text("ISO Calibration Entity", report.calibrationEntity);
    // This is the temperature on the report. The uncertainty that goes with it is
    // ambientTemperature, kept under "AmbTemp" in the service file.
    keys.text("Ambient Temperature", report.labTemperature);
    keys.whole("Ambient Temperature Unit", report.labTemperatureUnit);
}

void exchangeUncertainties(const Keys &file, Settings &settings)
{
    constexpr int always = 4;
    const Keys shunts = file.in(u"Shunt_Uncertainties_in_ppm");
    auto &all = settings.equipment.shunts;
    // The same rule as in exchangeShunts(), so that a shunt's uncertainty is written whenever its
    // other values are.
    const int count = file.areRead() || !all[always].Value.isEmpty() ? shuntCount : always;
    for (int index = 0; index < count; ++index)
        shunts.text(QString("UncAutoCalSh%1").arg(index + 1), all[std::size_t(index)].Unc);
    for (int number = 1; Shunt & shunt : settings.equipment.ExtShunts)
        shunts.text(QString("UncExtSh%1").arg(number++), shunt.Unc);

    const Keys meter = file.in(u"My_Meter_Unc_As_Calibrated");
    const char *ranges[] = {"100mV", "1V", "10V", "100V", "1000V"};
    // The place in the list of ranges is the index into both arrays: "UncVMtr10V" belongs to
    // uncertainties[2], and its unit to uncertaintyUnits[2].
    for (std::size_t index = 0; index < std::size(ranges); ++index)
        meter.text(QString("UncVMtr%1").arg(ranges[index]), settings.meter.uncertainties[index]);
    for (std::size_t index = 0; index < std::size(ranges); ++index)
        meter.whole(QString("UncVMtr%1_UnitIndex").arg(ranges[index]), settings.meter.uncertaintyUnits[index],
                    1);

    const Keys other = file.in(u"Other_ISO_Uncertainties");
    const auto exchangeWhole = [&](const char *key, QString &text, int fallback) {
        // The file holds whole numbers while the settings hold text. "20,7" is cut to 20, and text
        // that is no number, or a number too large for an int, gives the fallback. The text is
        // then rewritten to match.
        int value = platform::roundTo<int>(std::trunc(numberIn(text).value_or(fallback))).value_or(fallback);
        other.whole(key, value, fallback);
        text = QString::number(value);
    };
    exchangeWhole("TempCoef", settings.report.tempCoefficient, 20);
    exchangeWhole("ThermEMF", settings.report.thermalEMF, 10);
    exchangeWhole("AmbTemp", settings.report.ambientTemperature, 5);
}

void exchangeOperatorFile(const Keys &file, Settings &settings, bool isService)
{
    exchange(file.in(u"Channel Settings Options"), settings.channel);
    exchange(file.in(u"Calibrate Options"), settings.calibrate);
    exchange(file.in(u"Calibration Settings"), settings.calibration);
    exchange(file.in(u"Verification Settings"), settings.verification, isService);
    exchange(file.in(u"Operator Prompts"), settings.prompts);
    exchangeModel(file.in(u"Meter Settings"), settings.meter, false);
    file.in(u"Meter Settings").text("Comment 1", settings.meter.comment);

    const Keys person = file.in(u"Operator Information");
    // With a service installation the name is read from here first but saved in the other file,
    // which has the last word in loading.
    if (file.areRead() || !isService)
        person.text("Operator Name", settings.operatorName);
    person.text("Operator ID", settings.operatorID);
    // Reading the date is left to readOperatorDate(), which can repair it and tell the operator.
    if (!file.areRead()) {
        QString date = platform::dateText(settings.operatorDate);
        person.text("Date", date);
    }
    person.text("Comment", settings.operatorComment);

    // The equipment is exchanged by the operator's rules even in a service installation;
    // exchangeServiceFile() adds the service's own keys.
    exchange(file.in(u"Advanced Calibration Settings"), settings.equipment, false);
    exchangePoints(file.in(u"Shunt Calibration Points"), settings.equipment);
    exchange(file.in(u"Auxiliary Inputs"), settings.auxiliary);
    exchange(file.in(u"Report Settings"), settings.report);
    if (file.areRead() || !isService)
        exchangeTestEquipment(file.in(u"Report Settings"), settings.report);
}

void exchangeServiceFile(const Keys &file, Settings &settings)
{
    exchangeModel(file.in(u"Meter Settings"), settings.meter, true);
    file.in(u"Operator Information").text("Operator Name", settings.operatorName);
    exchange(file.in(u"Advanced Calibration Settings"), settings.equipment, true);
    exchangeTestEquipment(file.in(u"Report Settings"), settings.report);
    // The uncertainties have no place in the operator's file, so without a service file they keep
    // their defaults.
    exchangeUncertainties(file, settings);
}

QDate readOperatorDate(const IniFile &ini, QStringList &notes)
{
    const QDate today = QDate::currentDate();
    const QString text = ini.readString(u"Operator Information", u"Date");
    if (text.isEmpty())
        return today;
    const QDate date = QLocale::system().toDate(text, platform::shortDateFormat());
    if (date.isValid())
        return date;
    // A repaired date still leaves a note, since the outcome is asked for. If the repair fails,
    // today's date stands in.
    const RegDate repaired = FormatRegDate(text, true);
    notes << repaired.note;
    return repaired.date.isValid() ? repaired.date : today;
}

// Nothing when the file is missing or can't be read.
std::optional<IniFile> existing(const QString &path, QStringList &notes)
{
    // A missing file is normal and passes without a note; one that can't be read is reported.
    if (platform::isMissing(path))
        return std::nullopt;
    auto ini = IniFile::load(path);
    if (!ini) {
        notes << ini.error() + " Its settings have their default values.";
        return std::nullopt;
    }
    return *std::move(ini);
}

// exchangeWhole() would quietly replace such text by its fallback, so it has to be caught before
// anything is written.
Result<void> checkNumbers(const ReportSettings &report)
{
    for (const auto &[name, text] : {std::pair("temperature coefficient", &report.tempCoefficient),
                                     {"thermal EMF", &report.thermalEMF},
                                     {"ambient temperature", &report.ambientTemperature}}) {
        if (!numberIn(*text))
            return failure(QString("\"%1\" is no number. Correct the uncertainty of the %2; nothing has been "
                                   "saved.")
                               .arg(*text, name));
    }
    return {};
}

} // namespace

std::optional<double> numberIn(const QString &text)
{
    // "0,5" is read as 0.5. A comma isn't taken as a thousands separator: "1,000" is handed on as
    // "1.000".
    return platform::parseFloat(QString(text).replace(u',', u'.'));
}

Settings::Settings()
{
    IniFile none;
    // Nothing is found in an empty file, so each value that is read becomes its fallback.
    exchangeOperatorFile(Keys(none, Keys::Way::Read), *this, false);
    // New settings start from 50, but a file that lacks the key gives the 75 of the list.
    calibration.eccElcHigh = "50";
    // The reading above has put in the fallbacks meant for an existing file; this restores the
    // struct's own points.
    equipment.ShuntCalPoints = EquipmentSettings().ShuntCalPoints;
    operatorDate = QDate::currentDate();
}

bool isServiceInstallation(const QString &systemFolder)
{
    return platform::fileExists(systemFolder + u'\\' + serviceFile);
}

LoadedSettings loadSettings(const QString &systemFolder)
{
    LoadedSettings loaded;
    Settings &settings = loaded.settings;
    const bool isService = isServiceInstallation(systemFolder);
    // Kept to the end of the function, because the last loop treats the shunts differently when
    // there is no operator's file.
    const auto ofOperator = existing(systemFolder + u'\\' + operatorFile, loaded.notes);
    if (IniFile ini = ofOperator.value_or(IniFile()); ofOperator) {
        exchangeOperatorFile(Keys(ini, Keys::Way::Read), settings, isService);
        settings.operatorDate = readOperatorDate(ini, loaded.notes);
    }
    // Has to follow the operator's file, whose meter, shunts and name it replaces.
    if (auto ini = existing(systemFolder + u'\\' + serviceFile, loaded.notes))
        exchangeServiceFile(Keys(*ini, Keys::Way::Read), settings);
    // This model is accepted only with the marker file beside the settings. The test comes after
    // both files, as either can choose the meter.
    if (settings.meter.model == MeterModel::FL8846A && !platform::fileExists(systemFolder + "\\Fluke.txt"))
        settings.meter.model = MeterModel::None;
    // Nobody has said yet what the meter reads: the current itself, unless there is a shunt.
    for (Shunt &shunt : std::span(settings.equipment.shunts).first(ofOperator ? 0 : rangeCount))
        shunt.readsShunt = numberIn(shunt.Value).value_or(0) > 0;
    return loaded;
}

void beginSettings(int systemType, Settings &settings)
{
    const auto range4 = std::size_t(rangeCount - 1);
    // Raises a delay that is too short and leaves a longer one as the operator has set it.
    if (systemType == 3)
        settings.prompts.currentMeasureDelay =
            std::max(settings.prompts.currentMeasureDelay, shortestCurrentDelay);
    if (systemType != 7)
        return;
    settings.calibration.high[range4] = "12";
    settings.calibration.low[range4] = "6";
    // The whole entry is replaced, so its value type also goes back to the default, whatever the
    // file said.
    settings.verification.ranges[range4] = {.high = "15", .mid = "5", .low = "1"}; // % of full scale
}

Result<void> saveSettings(const QString &systemFolder, const Settings &settings)
{
    const bool isService = isServiceInstallation(systemFolder);
    const auto save = [&](const char *name, const auto &exchangeFile) {
        return platform::changeIni(systemFolder + u'\\' + name, [&](IniFile &ini) {
            ini.keepAllLetters();
            // The exchange functions take references that they may change even in writing, so they
            // work on a copy and the caller's settings stay as they are.
            Settings copy = settings;
            exchangeFile(Keys(ini, Keys::Way::Write), copy);
        });
    };
    // A failure ends the chain. The numbers are checked first, and only for a service
    // installation, whose file alone holds them. If the second file then fails, the operator's
    // file has already been written.
    return (isService ? checkNumbers(settings.report) : Result<void>())
        .and_then([&] {
            return save(operatorFile,
                        [&](const Keys &file, Settings &all) { exchangeOperatorFile(file, all, isService); });
        })
        .and_then([&] { return isService ? save(serviceFile, exchangeServiceFile) : Result<void>(); });
}

} // namespace calibration
