/*
 * Reads and writes the settings file of the two stepped types. readSettings() takes the general
 * section first and then the chambers' sections, through TypeSettings, which replaces unusable
 * values and reports them to the journal. writeSettings() stores the same keys again. In both, the
 * type decides whether the network keys or those of the serial port are used.
 */
#include "chamber/core/stepped/settings.h"

#include "chamber/core/typesettings.h"

namespace chamber::stepped {
namespace {

constexpr int longestTime = 60'000; // ms
const QString general = "General_Settings";

// Three digits with leading zeros: 7 gives Chamber_007.
QString sectionOf(int index)
{
    return QString("Chamber_%1").arg(index, 3, 10, QLatin1Char('0'));
}

ChamberSettings readChamber(Type type, TypeSettings &stored, const QString &section)
{
    constexpr int shortestInterval = 50;
    ChamberSettings chamber;
    chamber.isActive = stored.flag(section, "Active", false);
    chamber.pollInterval = stored.number(section, "Interval", 1000, shortestInterval, longestTime);
    chamber.setOnStart = stored.flag(section, "SetOnStart", false);
    chamber.tempOnStart = stored.decimal(section, "TempOnStart", -1);
    // A network chamber leaves here, so its serial values stay at the defaults of ChamberSettings.
    if (type == Tcp) {
        chamber.address = stored.text(section, "Address", {}).trimmed();
        return chamber;
    }
    chamber.comPort = stored.number(section, "Port", -1);
    chamber.usePgmMode = stored.flag(section, "UseProgram", false);
    chamber.minTemp = stored.number(section, "Minimum", -100);
    chamber.maxTemp = stored.number(section, "Maximum", 300);
    return chamber;
}

} // namespace

Settings readSettings(Type type, const platform::IniFile &ini, Journal &journal)
{
    // The caller's file thus stays as it was, and only writeSettings() changes it.
    platform::IniFile copy = ini; // TypeSettings writes the defaults back
    TypeSettings stored(copy, QString("EVType%1.ini").arg(int(type)), journal);
    Settings settings;
    // A number outside the bounds isn't moved to the nearest one but replaced by the default:
    // 70000 gives 1000, not 60000.
    settings.timeout = stored.number(general, "Timeout", 1000, 0, longestTime);
    settings.retries = stored.number(general, "ReTries", 5, 0);
    if (type == Tcp) {
        // The bounds are those of quint16, so 70000 is refused here instead of being cut to 16
        // bits.
        settings.port = stored.number<quint16>(general, "Port", 5000);
    } else {
        settings.baudRate = stored.number(general, "Baud", 115200);
        settings.dataBits = stored.number(general, "DataBits", 8, 7, 8);
        settings.stopBit = stored.number(general, "StopBit", 1, 1, 2);
        settings.rxWait = stored.number(general, "RxWait", 5, 0, longestTime);
        settings.endsWithCr = stored.flag(general, "CR", false);
        settings.isDebugOn = stored.flag(general, "Debug", true);
    }

    const int count = stored.number(general, "MaxChambers", 0, 0, mostChambers);
    // Gaps in the numbering are passed over. With a count of 2 and sections 003 and 007, these
    // become chambers 0 and 1, and writeSettings() stores them as 000 and 001.
    for (int index = 0; index < mostChambers && int(settings.chambers.size()) < count; ++index) {
        if (ini.hasSection(sectionOf(index)))
            settings.chambers.push_back(readChamber(type, stored, sectionOf(index)));
    }
    // Fills up for sections that aren't there: a count of 5 with two sections gives three inactive
    // chambers. The loop stops at `count`, so nothing is cut off.
    settings.chambers.resize(count, {.isActive = false});
    return settings;
}

void writeSettings(Type type, const Settings &settings, platform::IniFile &ini)
{
    // readSettings() takes no more chambers than this, so sections left from a longer list are not
    // read, though they aren't removed here.
    ini.writeInt(general, u"MaxChambers", qint64(settings.chambers.size()));
    ini.writeInt(general, u"Timeout", settings.timeout);
    ini.writeInt(general, u"ReTries", settings.retries);
    if (type == Tcp) {
        ini.writeInt(general, u"Port", settings.port);
    } else {
        ini.writeInt(general, u"Baud", settings.baudRate);
        ini.writeInt(general, u"DataBits", settings.dataBits);
        ini.writeInt(general, u"StopBit", settings.stopBit);
        ini.writeBool(general, u"Debug", settings.isDebugOn);
        ini.writeInt(general, u"RxWait", settings.rxWait);
        ini.writeBool(general, u"CR", settings.endsWithCr);
    }
    // Sections are numbered from 0 without gaps, so that reading finds the chambers in the same
    // order.
    for (int index = 0; index < int(settings.chambers.size()); ++index) {
        const ChamberSettings &chamber = settings.chambers[index];
        const QString section = sectionOf(index);
        ini.writeBool(section, u"Active", chamber.isActive);
        if (type == Tcp) {
            ini.writeString(section, u"Address", chamber.address);
        } else {
            ini.writeInt(section, u"Port", chamber.comPort);
            ini.writeBool(section, u"UseProgram", chamber.usePgmMode);
            ini.writeInt(section, u"Minimum", chamber.minTemp);
            ini.writeInt(section, u"Maximum", chamber.maxTemp);
        }
        ini.writeInt(section, u"Interval", chamber.pollInterval);
        ini.writeBool(section, u"SetOnStart", chamber.setOnStart);
        ini.writeFloat(section, u"TempOnStart", chamber.tempOnStart);
    }
}

} // namespace chamber::stepped
