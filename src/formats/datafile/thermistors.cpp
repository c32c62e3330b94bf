/*
 * Turns 16-bit readings of auxiliary thermistor inputs into degrees Celsius, by way of a
 * resistance and one of two curve equations. The table that assigns sensors to inputs comes from
 * the root's system folder or, for R950Thermistors only, from a backup folder when the first has
 * none. R950Thermistors searches on its first call and keeps the outcome, while
 * LoadAuxThermistorTable reads afresh each time. Input that the equations can't handle leaves them
 * as absolute zero or NaN, and r950Temperature turns both into nothing.
 */
#include "formats/datafile/thermistors.h"

#include "formats/rootconfig.h"
#include "platform/files/file.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"

namespace formats {

namespace {

constexpr char configName[] = "\\R950AuxTherm.cfg";
constexpr double referenceResistor = 680;
constexpr double referenceTemperature = 298.15;
constexpr double highestShown = 105;
constexpr double coldestSensor = -60; // what reads less has come off
constexpr int usedSensors = 2;
enum Model { BetaEquation, SteinhartHart };

QString backupConfigPath(const QString &SystemID)
{
    const auto store = platform::IniFile::load(platform::userStorePath("KVEL_Server"));
    const QString backups = store ? store->readString(u"Output", u"Backuppath") : QString();
    // The identifier comes from the data file and must not lead out of the backup folder.
    if (backups.isEmpty() || !platform::isPlainFileName(SystemID))
        return {};
    // No separator is put between the first two parts, so the configured path has to end in one.
    return backups + SystemID + "\\SystemBackup" + configName;
}

// What the file doesn't give has no thermistor.
bool readThermoConfig(const QString &path, records::TThermoConfig &config)
{
    // Filling comes before any return, so a caller that ignores the result still gets a table of
    // noThermistor bytes.
    std::ranges::fill(platform::writableBytesOf(config), char(records::noThermistor));
    if (path.isEmpty())
        return false;
    const auto file = platform::File::open(path, platform::File::Mode::Read);
    return file && file->readAt(0, platform::writableBytesOf(config));
}

void removeObsoleteFiles(const RootConfig &root)
{
    for (const char *obsolete : {"\\R950Therm.cfg", "\\R950Thermo.cfg"})
        std::ignore = platform::removeFile(root.systemFolder() + obsolete);
}

} // namespace

double BetaThermistorTemp(double R, double Beta, double T0, double R0)
{
    // The negated form also catches a NaN resistance, which a plain "R <= 0" would let through.
    if (!(T0 > 0 && Beta != 0 && R > 0 && R0 > 0))
        return -zeroCelsius;
    const double kelvin = 1 / (1 / T0 + std::log(R / R0) / Beta);
    return (std::isfinite(kelvin) ? kelvin : 0) - zeroCelsius;
}

double SHThermistorTemp(double R, double A, double B, double C, double D)
{
    if (R <= 0)
        return -zeroCelsius;
    const double L = std::log(R);
    // Without D, C belongs to the cubic term; with D, C moves to the square and D takes the cube.
    const double kelvin = 1 / (A + B * L + (D != 0 ? C * L * L + D * L * L * L : C * L * L * L));
    return std::isfinite(kelvin) ? kelvin - zeroCelsius : std::numeric_limits<double>::quiet_NaN();
}

std::optional<double> r950Temperature(const records::TThermoConfig &config, int index, quint16 BitsX)
{
    if (BitsX == 0 || index < 1 || index > std::ssize(config.AuxInputs))
        return {};
    const int number = config.AuxInputs[index - 1];
    if (number >= usedSensors)
        return {};
    const records::TThermoSensor sensor = config.Sensors[number];
    // A reading of 32768 gives about 680 ohms, the reference resistance, which the beta equation
    // maps to about 25 degrees. 65535 gives 0 ohms and so absolute zero; 0 was turned away above
    // because it would divide by zero.
    const double R = (65535.0 / BitsX - 1) * referenceResistor;
    double celsius = -zeroCelsius;
    if (sensor.Model == SteinhartHart)
        celsius = SHThermistorTemp(R, sensor.A, sensor.B, sensor.C, 0);
    else if (sensor.Model == BetaEquation)
        celsius = BetaThermistorTemp(R, sensor.Beta, referenceTemperature, referenceResistor);
    // NaN fails this comparison too, and a model that is neither of the two still has absolute
    // zero here.
    return celsius >= coldestSensor ? std::optional(celsius) : std::nullopt;
}

double shownR950Temperature(std::optional<double> measured)
{
    return std::clamp(measured.value_or(0), 0.0, highestShown);
}

std::optional<float> R950Thermistors::temperatureOf(int index, quint16 BitsX, const QString &SystemID)
{
    // The flag is set even when nothing is found, so the SystemID of the first call decides for
    // the object's lifetime.
    if (!std::exchange(m_isSearched, true))
        LoadThermoConfig(SystemID);
    if (!ThermoCfg)
        return {};
    return float(shownR950Temperature(r950Temperature(*ThermoCfg, index, BitsX)));
}

void R950Thermistors::LoadThermoConfig(const QString &SystemID)
{
    const Result<RootConfig> root = readRootConfig();
    QString path = root ? root->systemFolder() + configName : QString();
    if (!root || !platform::fileExists(path))
        path = backupConfigPath(SystemID);

    // The table has to exist before it can be filled, and a failed read takes it away again so
    // that temperatureOf answers nothing.
    if (!readThermoConfig(path, ThermoCfg.emplace()))
        ThermoCfg.reset();
    if (root)
        removeObsoleteFiles(*root);
}

records::TThermoConfig LoadAuxThermistorTable()
{
    const Result<RootConfig> root = readRootConfig();
    records::TThermoConfig config;
    readThermoConfig(root ? root->systemFolder() + configName : QString(), config);
    if (root)
        removeObsoleteFiles(*root);
    return config;
}

} // namespace formats
