/*
 * Builds the default serial settings from a table, with one ini section for each device, when
 * there is neither a file in place nor an older one to copy. `lineKeys` names the columns of that
 * table, and the loop that writes the sections pairs each number with its key by position alone.
 */
#include "formats/config/serialsettings.h"

#include "platform/files/files.h"
#include "platform/files/inifile.h"

namespace formats {
namespace {

constexpr char olderPlace[] = "C:\\Windows\\RUdode5.ini";

// Tied to the numbers in devices(): a key that is put in or moved here shifts the meaning of those
// behind it.
constexpr QStringView lineKeys[] = {u"CD_time_Out", u"CTS_time_Out", u"DSR_time_Out", u"DTR_Enable",
                                    u"Handshaking", u"R_Threshold",  u"RTS_Enable",   u"S_Threshold"};

struct Device {
    QStringView section;
    const char *Port_Settings;
    // May be empty but not longer than lineKeys, which is indexed up to this size.
    std::vector<int> lineValues; // in the order of lineKeys
};

std::vector<Device> devices()
{
    // The fifth number of RS232_Watlow, 1, is thus its Handshaking. The last two devices have no
    // numbers and get only Port_Settings.
    return {
        {u"BlackBox_RS232-IEEE488", "9600,n,8,2", {0, 5, 5, -1, 0, 5, -1, 2}},
        {u"RS232_Watlow", "9600,n,8,1", {0, 0, 0, -1, 1, 0, 0, 0}},
        {u"RS232_Thermo", "9600,n,8,1", {2, 2, 2, -1, 0, 2, -1, 2}},
        {u"RS232_422_ESPEC", "4800,n,8,1", {0, 0, 0, -1, 0, 0, -1, 0}},
        {u"RS232_485_ESI", "4800,E,7,1", {0, 0, 0, -1, 0, 1, -1, 0}},
        {u"WEIS", "9600,n,8,1", {0, 0, 0, -1, 1, 0, 0, 0}},
        {u"Honeywell_UDC3000_RS485", "9600,O,7,1", {0, 0, 0, -1, 0, 1, -1, 1}},
        {u"MIRAI", "9600,n,8,1", {2, 2, 2, -1, 0, 2, -1, 2}},
        {u"watlowf4", "19200,n,8,1", {0, 0, 0, -1, 0, 1, 1, 1}},
        {u"HAAKE_DC5", "4800,n,8,1", {0, 0, 0, -1, 0, 1, 1, 1}},
        {u"EuroThermModbus", "9600,n,8,1", {0, 0, 0, -1, 0, 1, 1, 1}},
        {u"HoneyWellIPC1000", "9600,n,8,1", {0, 0, 0, -1, 0, 0, 0, 0}},
        {u"WatlowSD", "9600,n,8,1", {0, 0, 0, -1, 0, 1, 1, 1}},
        {u"Voetsch_ASCII_CTC175", "9600,n,8,1", {0, 0, 0, -1, 0, 1, 1, 1}},
        {u"Watlow_942_ANSI", "9600,n,8,2", {}},
        {u"PrestoRS232", "9600,n,8,1", {}},
    };
}

} // namespace

Result<void> CreatePBcommFile(const QString &systemFolder)
{
    const QString path = systemFolder + "\\RUdode5.ini";
    if (!platform::isMissing(path))
        return {};
    // If the copy fails, that failure is the result, and the defaults don't step in.
    if (platform::fileExists(olderPlace))
        return platform::copyFile(olderPlace, path);
    platform::IniFile ini;
    for (const Device &device : devices()) {
        for (std::size_t key = 0; key < device.lineValues.size(); ++key)
            ini.writeInt(device.section, lineKeys[key], device.lineValues[key]);
        ini.writeString(device.section, u"Port_Settings", device.Port_Settings);
    }
    return ini.save(path);
}

} // namespace formats
