#include "chamber/drivers/mainlink/type22/settings.h"

#include "formats/config/chambermaster.h"

namespace chamber::type22 {

using namespace std::chrono;

namespace {

const QString general = "General_Settings", oldGeneral = "EV_Chamber_22", oldChambers = "ChamberSettings";

milliseconds readMinutes(TypeSettings &settings, const QString &key, double fallback)
{
    constexpr double most = 365 * 24 * 60;
    const double value = std::clamp(settings.decimal(general, key, fallback), 0.0, most);
    return round<milliseconds>(duration<double, std::ratio<60>>(value));
}

seconds readSeconds(TypeSettings &settings, const QString &key, int fallback)
{
    constexpr int aDay = 86'400;
    return seconds(settings.number(general, key, fallback, 0, aDay));
}

std::vector<milliseconds> readDefrostSteps(TypeSettings &settings)
{
    constexpr int most = 1000;
    const int periods = settings.number(general, "HGBRepeats", 1, 0, most);
    const int cycles = settings.number(general, "RepeatDefrost", 3, 0, most);
    const auto on = readSeconds(settings, "HGBOnTime", 45), off = readSeconds(settings, "HGBOffTime", 10);
    const auto betweenCycles = readSeconds(settings, "DelayBetweenDefrosts", 10);
    std::vector<milliseconds> steps;
    for (int cycle = 0; cycle < cycles; ++cycle) {
        for (int period = 0; period < periods; ++period) {
            if (period > 0)
                steps.push_back(off);
            steps.push_back(on);
        }
        if (cycles > 1)
            steps.push_back(betweenCycles);
    }
    return steps;
}

FanLimits readFanLimits(TypeSettings &settings, const QString &direction)
{
    return {.degrees = settings.decimal(general, "FanMaxTempDiff" + direction, 5),
            .degreesPerMinute = settings.decimal(general, "FanMinTempRate" + direction, 0.35),
            .delay = readMinutes(settings, "FanFailDelay" + direction, 5)};
}

} // namespace

Settings readSettings(TypeSettings &settings)
{
    const auto decimal = [&](const QString &key, double fallback) {
        return settings.decimal(general, key, fallback);
    };
    return {.DefrostBelowTemp = decimal("DefrostBelowTemp", 0),
            .DefrostTime = readMinutes(settings, "DefrostTime", 180),
            .FanRestartDelay = readSeconds(settings, "FanRestartDelay", 30),
            .HeaterON = settings.flag(general, "HeaterON", true),
            .FanOFF = settings.flag(general, "FanOFF", false),
            .defrostSteps = readDefrostSteps(settings),
            .heating = readFanLimits(settings, "HEAT"),
            .cooling = readFanLimits(settings, "COOL"),
            .Filter = settings.number(general, "Filter", mostSamples, 1, mostSamples),
            .TempSettleTime = readMinutes(settings, "TempSettleTime", 3),
            .MaxComFail = settings.number(general, "MaxComFail", 3, 0),
            .PHeat = decimal("PHeat", 8),
            .PCool = decimal("PCool", 8),
            .Integral = decimal("Integral", 145),
            .Derivative = decimal("Derivative", 11),
            .MaxOutputCool = decimal("MaxOutputCool", 100),
            .MaxOutputHeat = decimal("MaxOutputHeat", 100),
            .DeadBand = decimal("DeadBand", 0.8)};
}

void convertOldLayout(platform::IniFile &ini)
{
    const auto move = [&](const QString &section, const QString &key, const QString &toSection,
                          const QString &toKey) {
        if (ini.hasKey(section, key))
            ini.writeString(toSection, toKey, ini.readString(section, key));
    };
    if (ini.hasSection(oldGeneral) && !ini.hasSection(general)) {
        for (const char *key :
             {"MaxChambers", "DefrostTime", "DefrostBelowTemp", "HeaterON", "FanOFF", "HGBRepeats",
              "RepeatDefrost", "HGBOnTime", "HGBOffTime", "DelayBetweenDefrosts", "FanRestartDelay",
              "FanMaxTempDiffHEAT", "FanMaxTempDiffCOOL", "FanFailDelayHEAT"})
            move(oldGeneral, key, general, key);
        for (const char *key : {"Filter", "TempSettleTime"})
            move(oldChambers, key, general, key);
        for (const QString key :
             {"PHeat", "PCool", "Integral", "Derivative", "MaxOutputCool", "MaxOutputHeat", "DeadBand"})
            move(oldChambers, key + "_1", general, key);
        for (int chamber = 1; chamber <= mostChambers; ++chamber) {
            move(oldGeneral, "TypeOfChamber_" + QString::number(chamber), formats::chamberSection(chamber),
                 "TypeOfChamber");
        }
    }
    ini.removeSection(oldGeneral);
    ini.removeSection(oldChambers);
}

} // namespace chamber::type22
