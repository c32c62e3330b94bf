/*
 * Reads System.ini into SystemSettings and writes single entries of it back. Reading is one chain:
 * the file is loaded, each key is read with a default, and checked() then refuses counts of
 * channels and boards that are out of range. A failure on the way comes back as the error of the
 * Result, not as half-read settings. Each saving function changes one key, while withMaxChannels()
 * only prepares the new content for its caller to write.
 */
#include "calibration/core/tester/systemsettings.h"

#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "platform/texts/numbers.h"
#include "records/sharedtable.h"
#include "records/system.h"

namespace calibration {
namespace {

constexpr QStringView hardware = u"Hardware_Configuration", system = u"System_Settings";

QString systemIni(const QString &systemFolder)
{
    return systemFolder + "\\System.ini";
}

// Bounds the counts only; the other settings pass as they were read. It needs all of them filled
// in, since boardCount() adds up three.
Result<SystemSettings> checked(SystemSettings settings)
{
    constexpr int mostBoards = 64; // that a board's digit can tell apart
    const auto refuse = [](const QString &what) {
        return failure("System.ini names " + what + ". Correct the file, or set up the system again.");
    };
    if (settings.MaxChannels < 1 || settings.MaxChannels > records::channelMapSize)
        return refuse(QString("%1 channels").arg(settings.MaxChannels));
    // Negative auxiliary boards are refused by themselves, or they would lower the sum: 65
    // controller boards and -1 others would pass as 64.
    if (settings.ChanContBrd < 1 || settings.AddInputBrd < 0 || settings.boardCount() > mostBoards)
        return refuse(QString("%1 controller boards and %2 others")
                          .arg(settings.ChanContBrd)
                          .arg(settings.boardCount() - settings.ChanContBrd));
    return settings;
}

} // namespace

Result<SystemSettings> readSystemSettings(const QString &systemFolder)
{
    return platform::IniFile::load(systemIni(systemFolder)).and_then([&](const platform::IniFile &ini) {
        SystemSettings settings;
        const auto read = [&](QStringView section, QStringView key, int fallback) {
            return ini.readInt(section, key, fallback);
        };
        settings.SystemType = read(system, u"SystemType", 0);
        settings.MaxChannels = read(hardware, u"Max_Channels", 8);
        settings.ChannelNumberOffset = read(system, u"ChannelNumberOffset", 0);
        settings.ChanContBrd = read(hardware, u"Channel_Controller_Boards", 1);
        settings.AddInputBrd = read(hardware, u"Auxiliary_Input_Boards", 0);
        // Three kinds of boards go into one sum. A negative entry counts as 0 so that it can't
        // offset the others: 2, -1 and 1 make 3.
        for (const QStringView key : {u"Smart_Battery_Boards", u"SMB2_Boards", u"SMB3_Boards"})
            settings.otherBoards += std::max(read(hardware, key, 0), 0);
        settings.CommPort = read(system, u"COM_Port_No", 1);
        // Limited rather than refused: an entry of 20000 reads as 10000.
        settings.MinTxTime_us = std::clamp(read(system, u"MinTxTime_us", 600), 0, 10000);
        settings.Combyn = ini.readBool(system, u"Combined_Channels", false);
        settings.PFDelay = read(u"Power_Fail_Settings", u"Power_Fail_Shutdown_Delay", 0);
        settings.AllowIncludeSwitchTime = read(u"Misc_Options", u"AllowIncludeSwitchTime", 0) != 0;
        settings.AllowLowCurrentCtrlDelay = read(u"Misc_Options", u"AllowLowCurrentCtrlDelay", 0) > 0;
        constexpr std::pair<QStringView, int> options[] = {{u"RTG_DAC_hold_ticks", 20},
                                                           {u"RTG_cntrl_tick_rate", 10},
                                                           {u"RTG_single_read_duration", 8},
                                                           {u"RTG_current_Avg_shifts", 1},
                                                           {u"RTG_voltage_Avg_shifts", 1}};
        // The order of the list above is the order in R950Options, so moving an entry there
        // changes which option a place holds.
        for (std::size_t index = 0; index < std::size(options); ++index)
            settings.R950Options[index] =
                quint8(read(u"R950_Settings", options[index].first, options[index].second));
        settings.constantLimits = metrology::constantLimitsIn(ini);
        // An older installation has it in a file of its own.
        settings.Net_Adapter_Name = ini.readString(system, u"Net_Adapter_Name");
        // An unreadable LANAdapter.ini counts as an empty one, so the adapter's name alone never
        // makes the reading fail.
        if (platform::isMissing(systemIni(systemFolder)))
            settings.Net_Adapter_Name = platform::IniFile::load(systemFolder + "\\LANAdapter.ini")
                                            .value_or(platform::IniFile())
                                            .readString(system, u"Net_Adapter_Name");
        return checked(settings);
    });
}

Result<QByteArray> withMaxChannels(const QString &systemFolder, int channels)
{
    // Nothing on disk changes here. The number is entered as given, and checked() judges it when
    // the file is next read.
    return platform::IniFile::load(systemIni(systemFolder)).map([&](platform::IniFile ini) {
        ini.writeInt(hardware, u"Max_Channels", channels);
        return ini.toBytes();
    });
}

Result<void> saveCommPort(const QString &systemFolder, int port)
{
    return platform::changeIni(systemIni(systemFolder),
                               [&](platform::IniFile &ini) { ini.writeInt(system, u"COM_Port_No", port); });
}

Result<void> saveAdapterName(const QString &systemFolder, const QString &name)
{
    return platform::changeIni(systemIni(systemFolder), [&](platform::IniFile &ini) {
        ini.writeString(system, u"Net_Adapter_Name", name);
    });
}

} // namespace calibration
