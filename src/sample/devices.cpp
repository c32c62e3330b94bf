/*
 * Provides the settings of the devices around the tester: chambers, cell balancers, CAN gateways,
 * smart batteries and the calibration equipment. addDevices() and addChambers() write into system
 * settings that the caller has begun, while the other functions each return the whole content of
 * one file. The two kinds have to agree, which is why the numbers of boards and chambers and the
 * port are shared constants.
 */
#include "sample/devices.h"

#include "formats/config/chambermaster.h"
#include "formats/datafile/smbfields.h"
#include "sample/analyzers.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace sample {
namespace {

constexpr int balancers = 3, firstBalancer = 11, chambers = 4, chamberPort = 5020;

} // namespace

// Can also be called without addDevices(), for an installation that has chambers but no other
// devices.
void addChambers(platform::IniFile &systemIni)
{
    // The same number is in the name of chamberFile, so the two change together.
    constexpr int type = 51;
    systemIni.writeInt(u"System_Settings", u"Environmental_Chamber", type);
    systemIni.writeBool(u"System_Settings", u"Environmental_Chamber_Use_IP", true);
    systemIni.writeString(u"System_Settings", u"Environmental_Chamber_IP", "192.168.127.101");
    systemIni.writeInt(u"System_Settings", u"Environmental_Chamber_Port", chamberPort);
}

void addDevices(platform::IniFile &systemIni)
{
    systemIni.writeInt(u"Hardware_Configuration", u"EDA_Boards", 1);
    systemIni.writeInt(u"Hardware_Configuration", u"R950_Aux_Boards", 2); // only the board loader asks
    systemIni.writeInt(u"Hardware_Configuration", u"SW_DIG_OUT_Boards", 1);
    systemIni.writeInt(u"Hardware_Configuration", u"SW_DIG_IN_Boards", 1);
    addAnalyzers(systemIni);
    addChambers(systemIni);
    // cellBalanceIni() writes as many sections as this announces.
    systemIni.writeInt(u"System_Settings", u"CellBalanceBoards", balancers);
    systemIni.writeBool(u"System_Settings", u"Combined_Channels", true);
    systemIni.writeBool(u"Misc_Options", u"UseRegime", true);
    systemIni.writeString(u"Passwords", u"CustomerService", "service");
    systemIni.writeString(u"Passwords", u"Master", "master");
    systemIni.writeString(u"Passwords", u"VerificationSuffix", "check");
    // Only the second of the two channels gets a type and an address here; the first is left to
    // the program's defaults.
    systemIni.writeInt(u"CAN", u"Channels", 2);
    systemIni.writeInt(u"CAN_002", u"Type", 1);
    systemIni.writeString(u"CAN_002", u"IP", "192.168.127.241");
}

QByteArray cellBalanceIni()
{
    platform::IniFile ini;
    for (int board = 0; board < balancers; ++board) {
        const QString section = QString::asprintf("Balancer_%03d", board);
        // The boards answer at 11, 12 and 13. They share channel 0, which is channel 1 to the
        // user.
        ini.writeInt(section, u"Address", firstBalancer + board);
        ini.writeInt(section, u"Chan", 0);
    }
    return ini.toBytes();
}

QByteArray chamberIni()
{
    constexpr int humidityRegister = 2824, humiditySetPoint = 2790;
    platform::IniFile ini;
    ini.writeInt(u"General_Settings", u"MaxChambers", chambers);
    // Chambers are numbered from one, unlike the balancers. They all get the same port and the
    // same two registers.
    for (int chamber = 1; chamber <= chambers; ++chamber) {
        const QString section = formats::chamberSection(chamber);
        ini.writeInt(section, u"Port", chamberPort);
        ini.writeInt(section, u"ReadHumAddr", humidityRegister);
        ini.writeInt(section, u"SetHumAddr", humiditySetPoint);
    }
    return ini.toBytes();
}

// Describes the meter and the shunts. The names of the shunts' keys are put together from a number
// and an ending, such as "Shunt 1 Value", so the endings must keep their exact spelling.
QByteArray calibrationIni()
{
    struct Shunt {
        const char *ohms, *mostVolts;
        int location;
    };
    // The resistance and the voltage fix the current that a shunt is used up to: 1.6 V at 10000
    // ohms are 0.16 mA, and 0.5 V at 0.05 ohms are 10 A. The values are text so that they reach
    // the file just as written here.
    constexpr Shunt shunts[] = {
        {"10000", "1.6", 1}, {"100", "1.75", 3}, {"1.0", "1.2", 5}, {"0.05", "0.5", 7}};
    platform::IniFile ini;
    ini.writeBool(u"Meter Settings", u"34410A Meter", true);
    ini.writeString(u"Meter Settings", u"Serial Number", "SIM-34410A");
    const QStringView equipment = u"Advanced Calibration Settings";
    ini.writeBool(equipment, u"Use Modular AutoCalibrator", true);
    for (int number = 1; const Shunt &shunt : shunts) {
        const QString name = QString("Shunt %1 ").arg(number++);
        ini.writeString(equipment, name + "Value", shunt.ohms);
        ini.writeString(equipment, name + "Voltage", shunt.mostVolts);
        // The serial number is made from the location, so the last shunt, at location 7, is
        // SIM-S7.
        ini.writeString(equipment, name + "Calibration Equipment Serial Number",
                        QString("SIM-S%1").arg(shunt.location));
        ini.writeInt(equipment, name + "TVKCal Loc", shunt.location);
    }
    return ini.toBytes();
}

// Gives each position the same list of registers to read. With no positions the board is still
// there, but its list is empty.
QByteArray smartBatterySetup(int positions)
{
    constexpr int battery = 0x16, word = 2;
    using enum formats::SmbFormat;
    // The current is the only signed one, since it flows in both directions.
    const std::tuple<int, const char *, formats::SmbFormat> registers[] = {{0x09, "Voltage", Unsigned},
                                                                           {0x0A, "Current", Signed},
                                                                           {0x08, "Temperature", Unsigned},
                                                                           {0x0D, "Charge", Unsigned}};
    QJsonArray fields, settings;
    for (const auto &[address, name, format] : registers) {
        // The size is read before the new field is appended, so the indexes run from 0 to 3
        // without a counter.
        fields << QJsonObject{{"Index", fields.size()}, {"dev_addrs", battery},     {"reg_addrs", address},
                              {"storage_space", word},  {"data_type", word},        {"ErrorVal", 0xFFFE},
                              {"Designator", name},     {"FormatType", int(format)}};
    }
    for (int position = 0; position < positions; ++position)
        settings << QJsonObject{{"Position", position}, {"num_fields", fields.size()}, {"ScanList", fields}};
    const QJsonObject board{{"Board", 0}, {"PosSettings", settings}};
    return QJsonDocument(QJsonObject{{"BoardSettings", QJsonArray{board}}}).toJson();
}

QByteArray packProfile()
{
    // Both values come from one message. The charge fills its first 8 bits, so the voltage starts
    // at byte 1. A raw charge of 200 means 200 * 0.5 = 100 %, and a raw voltage of 4000 means 4000
    // * 0.01 = 40 V. DataReqs must match the number of Data sections.
    return "[Common]\r\nProfileName=Pack.CAN\r\nComment=The simulated pack\r\nDataReqs=2\r\n"
           "[Data00]\r\nID=256\r\nName=SOC\r\nBits=8\r\nSign=UNSIGNED\r\nScale=0.5\r\nUnit=%\r\n"
           "[Data01]\r\nID=256\r\nName=PackVoltage\r\nByteNum=1\r\nBits=16\r\nSign=UNSIGNED\r\nScale=0.01\r\n"
           "Unit=V\r\n";
}

} // namespace sample
