/*
 * Fills settings() from System.ini at the start and brings the file into its normal form.
 * LoadSystemSettings runs one reader per group of keys, and SettingKeys writes back into the ini
 * object in memory while it reads. The order matters, since later readers go by SystemType and
 * Special_GUI. Values that don't fit are collected, and the start then fails before the file is
 * saved. loadSystemIni and changeSystemIni give other code access to the same file.
 */
#include "frontend/startup/config/systemini.h"

#include "frontend/startup/config/settingkeys.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "platform/time/sequence.h"
#include "records/devices/auxiliary.h"
#include "records/vocabulary.h"

namespace frontend {
namespace {

Q_LOGGING_CATEGORY(lcSettings, "trevik.frontend.settings")

using platform::IniFile;
using records::i16, records::u16, records::wordBool;
using enum SettingKeys::Keep;

constexpr int longestIniString = 99;
constexpr int shortText = 24;
constexpr int channelsPerGroup = 128;
constexpr int lastInitializationScreen = 11;
constexpr int shortDelayMark = 10000; // added to an AUXPingDelay that is meant to be below the usual minimum
constexpr int shortestAuxPingDelay = 100;

QString systemIniPath()
{
    return systemFile(u"System.ini");
}

// The tester runs with a file that it can't write.
void logIfFailed(const Result<void> &written)
{
    if (!written)
        qCWarning(lcSettings).noquote() << written.error();
}

// SMB4_Boards has to be read before the older board types, whose counts depend on it.
void readHardware(SettingKeys keys, Settings &to)
{
    to.Channel_Controller_Boards = keys.word(u"Channel_Controller_Boards", 1);
    to.Max_Channels = keys.word(u"Max_Channels", 8);
    to.Auxiliary_Input_Boards = keys.word(u"Auxiliary_Input_Boards", 0);
    // These two follow from the number of boards, so whatever the file had is overwritten.
    keys.writeWord(u"Max_Auxiliary_Input_Panels", to.Auxiliary_Input_Boards * records::auxPanelsPerBoard);
    keys.writeWord(u"Max_Auxiliary_Inputs", to.Auxiliary_Input_Boards * records::auxInputsPerBoard);
    to.SMB4_Boards = keys.word(u"SMB4_Boards", 0);
    const auto olderBoards = [&](QStringView key) {
        // With any SMB4 board the older counts become 0, in the file as well as in memory, because
        // `word` writes back what the rule returns.
        return keys.word(key, 0, [&](int count) { return to.SMB4_Boards > 0 ? 0 : count; });
    };
    to.Smart_Battery_Boards = olderBoards(u"Smart_Battery_Boards");
    to.SMB2_Boards = olderBoards(u"SMB2_Boards");
    to.SMB3_Boards = olderBoards(u"SMB3_Boards");
    to.Smart_Battery_Timeout = keys.word(u"Smart_Battery_Timeout", 350);
    to.Smart_Battery_RW_Delay = keys.word(u"Smart_Battery_RW_Delay", 1000);
    to.AI_Brd_Reply_Delay = keys.word(u"AI_Brd_Reply_Delay", 2000);
    // ReadOnly keeps the key out of a file that lacks it.
    to.DisableMRbrkWD = keys.flag(u"DisableMRbrkWD", ReadOnly);
    to.SW_DIG_OUT_Boards = keys.byte(u"SW_DIG_OUT_Boards", 0);
    to.SW_DIG_IN_Boards = keys.byte(u"SW_DIG_IN_Boards", 0);
}

void readChamber(SettingKeys keys, Settings &to)
{
    to.COM_Port_No = keys.word(u"COM_Port_No", 1);
    to.Environmental_Chamber = keys.word(u"Environmental_Chamber", 0);
    if (to.Environmental_Chamber == 3 || to.Environmental_Chamber == 4)
        keys.byte(u"Thermotron2800Type", 0);
    // The type is not kept in Settings. The call just gives the file this key, and only for these
    // two chamber modes.
    to.Environmental_Chamber_Ping_Rate_ms = keys.word(u"Environmental_Chamber_Ping_Rate_ms", 20000);
    to.Environmental_Chamber_Use_IP = keys.flag(u"Environmental_Chamber_Use_IP");
    // IP wins over the COM port. The 0 has to be written before the next line reads the key, or
    // both could be on.
    if (to.Environmental_Chamber_Use_IP)
        keys.writeWord(u"Environmental_Chamber_Use_COM_port", 0);
    to.Environmental_Chamber_Use_COM_port = keys.flag(u"Environmental_Chamber_Use_COM_port");
    to.chamberAddress = keys.text(u"Environmental_Chamber_IP", "192.168.127.251", longestIniString);
    to.Environmental_Chamber_Port = u16(keys.word(u"Environmental_Chamber_Port", 6767));
    to.Type18MaxChamber = keys.word(u"Type18MaxChamber", 8);
    to.Type18BrdNum = keys.word(u"Type18BrdNum", 55);
}

void readTiming(SettingKeys keys, Settings &to)
{
    to.MaxPingRate = keys.word(u"MaxPingRate", 20);
    to.MinTxTime_us = keys.word(u"MinTxTime_us", 600, [](int time) { return std::min(time, 10000); });
    // The rule lifts a plain 50 to 100. A shorter delay therefore has to be written with the mark
    // added.
    const int auxDelay =
        keys.word(u"AUXPingDelay", 200, [](int delay) { return std::max(delay, shortestAuxPingDelay); });
    // 10050 means 50, while 10100 is taken literally, since 100 needs no mark. The file keeps the
    // marked number, so the next start reads it in the same way.
    const bool isMarked = auxDelay >= shortDelayMark && auxDelay < shortDelayMark + shortestAuxPingDelay;
    to.AUXPingDelay = i16(isMarked ? auxDelay - shortDelayMark : auxDelay);
    to.SMBPingDelay = keys.word(u"SMBPingDelay", 2000, [](int delay) { return std::max(delay, 50); });
    to.DownloadDelay = keys.word(u"DownloadDelay", 0, [](int delay) { return std::min(delay, 10); });
    to.T5MinStepTime = keys.word(u"T5MinStepTime", 60);
    to.T5MinRepTime = keys.word(u"T5MinRepTime", 60);
    to.Formation_WD_Timeout = keys.word(u"Formation_WD_Timeout", 120);
}

// A name's index in the list is its code, so the order has to match records::SpecialGui. A new
// name belongs at the index of its code, and the first name in an entry is the one written.
records::SpecialGui readSpecialGui(SettingKeys keys)
{
    // By code: the name that is written, and an older one that is understood too.
    static const QStringList names[] = {
        {"Trevik"},
        {"VESK"},
        {"SET-EXT-PS", "DELVANE"},
        {"Kelvora"},
        {"Digital_IO_1_3"},
        {"SET-TWO-EXT-PS"},
        {"Pelmar"},
        {"DV-Stacklight-1-1", "DRAVMOT-1-1"},
        {"DV-Stacklight-2-2", "DRAVMOT-2-2"},
        {"Stacklight-option-3", "ZVR"},
        {"TC_VERIFY"},
    };
    const QString name = keys.text(u"Special_GUI", "Trevik", shortText, ReadOnly);
    // Case doesn't matter. A name that is not in the list falls back to StandardGui.
    const auto *found = std::ranges::find_if(
        names, [&](const QStringList &each) { return each.contains(name, Qt::CaseInsensitive); });
    const auto code = found == std::end(names) ? records::StandardGui : records::SpecialGui(found - names);
    // An older name is replaced by the current one: whichever name of the entry at index 2 was
    // found, SET-EXT-PS is written.
    keys.writeText(u"Special_GUI", names[code].first());
    return code;
}

void readSystem(SettingKeys keys, Settings &to)
{
    constexpr qint64 bytesPerMegabyte = 1'000'000;
    // Read ahead of the rest, because the power-fail, start, running and equipment options all
    // depend on it.
    to.SystemType = keys.word(u"SystemType", 0);
    to.CellBalanceBoards = keys.byte(u"CellBalanceBoards", 0);
    // The value is dropped; the call just makes sure that the file has the key.
    keys.word(u"Combined_Channels", 0);
    to.Interlock_Smoke_detect = keys.flag(u"Interlock_Smoke_detect");
    readChamber(keys, to);
    to.Net_Adapter_Name = keys.text(u"Net_Adapter_Name", {}, longestIniString, ReadOnly);
    // Cleared in memory alone, as the key was read without writing back.
    if (to.Net_Adapter_Name == u"Trevik_ISA_NE2000_Adapter")
        to.Net_Adapter_Name.clear();
    keys.byte(u"External_Calibration", 0);
    to.LogNormalEvents = keys.flag(u"LogNormalEvents");
    to.CreateTextEventLog = keys.flag(u"CreateTextEventLog");
    to.AllowACImpOnLargeChans = keys.flag(u"AllowACImpOnLargeChans");
    to.UseFraCal = keys.flag(u"UseFraCal", ReadOnly);
    to.ChannelNumberOffset = keys.number(u"ChannelNumberOffset", 0);
    readTiming(keys, to);
    // Multiplied in 64 bits and then checked against 32. 2147 MB still fits, whereas 3000 MB would
    // be 3,000,000,000 bytes and is listed as a misfit.
    to.MaxFileSize =
        keys.fitted<qint32>(u"MaxFileSize_MB", keys.number(u"MaxFileSize_MB", 1000) * bytesPerMegabyte);
    to.MaxNumOfArchivedFiles = keys.number(u"MaxNumOfArchivedFiles", 10000);
    to.Special_GUI = readSpecialGui(keys);
}

void readPowerFail(SettingKeys keys, Settings &to)
{
    to.Power_Fail_Shutdown_Delay = keys.word(u"Power_Fail_Shutdown_Delay", 0);
    to.Power_Fail_Restart_Time = keys.word(u"Power_Fail_Restart_Time", 60);
    if (to.SystemType == 1)
        keys.writeWord(u"Power_Fail_Restart_Time", 0);
}

void readStartOptions(SettingKeys keys, Settings &to)
{
    const int screen = keys.number(u"Initialization_Screen", 0, WrittenBack);
    // Anything outside 0 to 11 shows screen 0, but the file keeps the number that it had.
    to.Initialization_Screen = i16(screen >= 0 && screen <= lastInitializationScreen ? screen : 0);
    keys.word(u"Init_Screen_01_Digits", 3);
    to.RANDOM_As_Default_Name = keys.word(u"RANDOM_As_Default_Name", 1);
    to.Default_Filename = keys.text(u"Default_Filename", "Random", shortText);
    // Any spelling such as "RANDOM" becomes "Random", in the file too, so later comparisons can be
    // exact.
    if (to.Default_Filename.compare(u"Random", Qt::CaseInsensitive) == 0)
        keys.writeText(u"Default_Filename", to.Default_Filename = "Random");
    // Both zeros have to be written before the keys are read below. That way the settings and the
    // file agree that the options are off.
    if (to.SystemType == 1) {
        keys.writeWord(u"Advanced_Start_Screen", 0);
        keys.writeWord(u"UseRegime", 0);
    }
    to.Advanced_Start_Screen = keys.byte(u"Advanced_Start_Screen", 0);
    to.UseRegime = keys.flag(u"UseRegime");
    to.AutoSMBheader = keys.byte(u"AutoSMBheader", 0);
    to.UseParallelR = keys.flag(u"UseParallelR");
    // The default of 2 can apply to system type 0 alone. For the others the key is already 0 when
    // it is read.
    if (to.SystemType != 0)
        keys.writeWord(u"LostSMBOption", 0);
    to.LostSMBOption = keys.word(u"LostSMBOption", 2);
    // What the file asks for is kept apart from what is used: with another system type than 0,
    // offerVGain can be true while UseVGain is false. The next pair works in the same way.
    to.offerVGain = keys.flag(u"UseVGain", ReadOnly);
    to.UseVGain = wordBool(to.offerVGain && to.SystemType == 0);
    to.offerAbsTRepAlign = keys.flag(u"UseAbsTRepAlign", ReadOnly);
    to.UseAbsTRepAlign = wordBool(to.offerAbsTRepAlign && to.SystemType == 0);
    to.AutoComplete = keys.word(u"AutoComplete", 0);
    to.ManProcEntry = keys.word(u"ManProcEntry", 0);
}

void readWindowOptions(SettingKeys keys, Settings &to)
{
    to.Enable_Password = keys.flag(u"Enable_Password");
    to.IntermediateTimeout = keys.number(u"IntermediateTimeout", 60, WrittenBack);
    // 0 is let through, and other values below 30 become 60. So 20 turns into 60, in memory and in
    // the file.
    if (to.IntermediateTimeout < 30 && to.IntermediateTimeout != 0)
        keys.writeWord(u"IntermediateTimeout", to.IntermediateTimeout = 60);
    to.ScientificAnnotation = keys.word(u"ScientificAnnotation", 0);
    to.VoltFlag = keys.word(u"VoltFlag", 1);
    to.AmpFlag = keys.word(u"AmpFlag", 1);
    to.WattFlag = keys.word(u"WattFlag", 1);
    to.OnlySelectOneChannel = keys.flag(u"OnlySelectOneChannel");
}

void readRunningOptions(SettingKeys keys, Settings &to)
{
    // Holds for one start: the key is removed right after it is read, so the next start finds 0
    // unless it has been set again.
    to.Formation_Resume_After_Download = wordBool(keys.byte(u"Formation_Resume_After_Download", 0));
    keys.remove(u"Formation_Resume_After_Download");
    to.AutoResumeAfterBoardReset = keys.word(u"AutoResumeAfterBoardReset", 0);
    to.ProblemSuspendsAll = keys.flag(u"ProblemSuspendsAll");
    // For system type 1 this is on whatever the file says, and the key isn't even read.
    to.FileRemCtrl = to.SystemType == 1 || keys.flag(u"FileRemCtrl", ReadOnly);
    to.VMaxCheck = keys.flag(u"VMaxCheck");
    to.AutoRestartAfterBrdReset = keys.flag(u"AutoRestartAfterBrdReset", ReadOnly);
    to.ProfilingTime = keys.word(u"ProfilingTime", 120, [](int time) { return std::max(time, 10); });
    // The value goes only to the file. System type 6 forces it to 1.
    keys.word(u"AllowLowCurrentCtrlDelay", 0, [&](int allowed) { return to.SystemType == 6 ? 1 : allowed; });
    keys.flag(u"AllowIncludeSwitchTime");
    // Needs Special_GUI, which readSystem has set. The 1 is written first, so the flag below reads
    // as true.
    if (to.Special_GUI == records::TwoFiringSupplies)
        keys.writeWord(u"UseMaxRate", 1);
    to.UseMaxRate = keys.flag(u"UseMaxRate", ReadOnly);
    to.BrickPowerSafetyActive = keys.flag(u"BrickPowerSafetyActive");
    to.AllowAutoRangeOnDualTripleRange = keys.flag(u"AllowAutoRangeOnDualTripleRange", ReadOnly);
    // The file gets this key in its normal form for system types 0 and 3. For the others it is
    // read and left alone.
    to.UseOfVEndAsVlim =
        keys.flag(u"UseOfVEndAsVlim", to.SystemType == 0 || to.SystemType == 3 ? WrittenBack : ReadOnly);
    to.PosponeSMBerror = keys.word(u"PosponeSMBerror", 0);
    to.EventsRateFilter = keys.number(u"EventsRateFilter", 3600);
    to.EventsRateThreshold = keys.number(u"EventsRateThreshold", 1000);
    const int filter = keys.number(u"AiThermoFilter", 20);
    // Out of range means the default, not the nearest limit: both 0 and 41 give 20.
    to.AiThermoFilter = filter >= 1 && filter <= 40 ? filter : 20;
    to.SW_DO_Resume = keys.flag(u"SW_DO_Resume");
}

// `file` has no section of its own; `in` returns a copy that is set to one.
void readEquipment(SettingKeys file, Settings &to)
{
    to.CAN_Channels = file.in(u"CAN").word(u"Channels", 0);
    to.CAN_Port = file.in(u"CAN").number(u"Port", 6768, WrittenBack);
    to.R340_Enabled = file.in(u"R340_Settings").flag(u"Enabled");
    to.Debug01 = file.in(u"R340_Settings").number(u"Debug01", -1);

    SettingKeys r950 = file.in(u"R950_Settings");
    // Other system types use the defaults below too, but their files are not filled with keys that
    // they don't need.
    const auto keep = to.SystemType == 5 ? WrittenBack : ReadOnly;
    to.RTG_DAC_hold_ticks = r950.byte(u"RTG_DAC_hold_ticks", 20, keep);
    to.RTG_cntrl_tick_rate = r950.byte(u"RTG_cntrl_tick_rate", 10, keep);
    to.RTG_single_read_duration = r950.byte(u"RTG_single_read_duration", 8, keep);
    to.RTG_current_Avg_shifts = r950.byte(u"RTG_current_Avg_shifts", 1, keep);
    to.RTG_voltage_Avg_shifts = r950.byte(u"RTG_voltage_Avg_shifts", 1, keep);

    // None of these values is kept in Settings. The calls put the section with its defaults into
    // the file, ready to be edited.
    if (to.Special_GUI == records::TwoFiringSupplies) {
        SettingKeys supplies = file.in(u"SET-TWO-EXT-PS");
        supplies.text(u"AgilentIP", "192.168.127.251", shortText);
        supplies.text(u"TDK_IP", "192.168.127.252", shortText);
        supplies.word(u"TDK_Addr", 6);
        supplies.word(u"Port", 6767);
    }
    to.USE_TvkNotify = file.in(u"TvkNotify").flag(u"USE_TvkNotify");
}

// Leaves in `file` what is to be written back.
void ReadSystemIni(SettingKeys file, Settings &to)
{
    to.ChannelsPerGroup = channelsPerGroup;
    readHardware(file.in(u"Hardware_Configuration"), to);
    // Has to come before the readers below, which use SystemType and Special_GUI.
    readSystem(file.in(u"System_Settings"), to);
    readPowerFail(file.in(u"Power_Fail_Settings"), to);
    readStartOptions(file.in(u"Misc_Options"), to);
    readWindowOptions(file.in(u"Misc_Options"), to);
    readRunningOptions(file.in(u"Misc_Options"), to);
    readEquipment(file, to);
}

void readCompanionFiles(Settings &to)
{
    // A missing or unreadable file counts as an empty one, which leaves the setting at 0.
    const IniFile customer = IniFile::load(systemFile(u"Orventa01.ini")).value_or(IniFile());
    to.Orventa01 = i16(customer.readInt(u"Misc_Options", u"Orventa01", 0));

    // Stands if there is no Debug.ini. Otherwise the file decides, and there too a missing key
    // means on.
    to.AutoPulseRules = records::wordTrue;
    const QString debugPath = systemFile(u"Debug.ini");
    if (!platform::fileExists(debugPath))
        return;
    logIfFailed(platform::changeIni(debugPath, [&](IniFile &ini) {
        // This list is dropped, so a number that doesn't fit in Debug.ini doesn't stop the start
        // as one in System.ini does.
        QStringList misfits;
        SettingKeys keys = SettingKeys(ini, misfits).in(u"General");
        state().debugSwitches.ShowDebugButtons = keys.flag(u"ShowDebugButtons", ReadOnly);
        state().debugSwitches.LogDataFileWrite = keys.flag(u"LogDataFileWrite", ReadOnly);
        state().debugSwitches.LogRawData = keys.flag(u"LogRawData", ReadOnly);
        state().debugSwitches.EnableCommStats = keys.flag(u"EnableCommStats");
        to.AutoPulseRules = wordBool(keys.number(u"AutoPulseRules", 1) == 1);
    }));
}

tl::unexpected<QString> faultInSystemIni(const QString &detail)
{
    return failure("An error has occured in System.cfg This file will be updated automaticly. Please restart "
                   "this program.\n"
                   + detail);
}

bool askForNotifier()
{
    using platform::Button;
    constexpr std::chrono::seconds patience(15); // boards that run on by themselves wait to be polled
    platform::Stopwatch watch;
    watch.restart();
    // Only an explicit No turns the notifier off.
    return askUntil({.text = "TvkNotify is set to run automatically in the System.ini file. "
                             "Do you also want to use it in this session?",
                     .severity = platform::Severity::Question,
                     .buttons = {Button::Yes, Button::No},
                     .escape = Button::Yes}, // or nobody would get an alarm
                    [&] { return watch.hasRun(patience); })
           != Button::No;
}

} // namespace

Result<void> LoadSystemSettings()
{
    auto ini = loadSystemIni();
    if (!ini)
        return faultInSystemIni(ini.error());
    // Kept for comparison, so that a file already in its normal form is not written again.
    const QByteArray before = ini->toBytes();

    // Starts from the defaults and fills the global settings directly. After a failure they hold
    // what was read so far, so the caller must not go on with them.
    Settings &to = settings() = Settings{};
    QStringList misfits;
    ReadSystemIni(SettingKeys(*ini, misfits), to);
    if (to.SystemType == 2)
        return failure(
            "Fatal error. SystemType 2 is not allowed. Please correct your System.ini file and restart.");
    // These numbers fit their types but make no sense as counts, so they join the same message.
    if (to.Max_Channels < 1 || to.Auxiliary_Input_Boards < 0 || to.Type18MaxChamber < 0)
        misfits << "the number of channels, auxiliary boards or chambers";
    // Returns before the save, so the operator finds the wrong value still in the file.
    if (!misfits.isEmpty())
        return faultInSystemIni("Correct what is out of range in System.ini: " + misfits.join(", ") + u'.');

    readCompanionFiles(to);
    if (ini->toBytes() != before)
        logIfFailed(ini->save(systemIniPath()));
    // Asked after the save, so the answer holds for this session and the file still says that the
    // notifier runs.
    if (to.USE_TvkNotify)
        to.USE_TvkNotify = wordBool(askForNotifier());
    return {};
}

Result<IniFile> loadSystemIni()
{
    return IniFile::load(systemIniPath());
}

Result<void> changeSystemIni(const std::function<void(IniFile &)> &change)
{
    return platform::changeIni(systemIniPath(), change);
}

QString GetIniString(const IniFile &ini, QStringView section, QStringView key, const QString &fallback)
{
    // Cut to 99 characters first and trimmed afterwards, so leading blanks count towards the
    // length. The fallback is treated in the same way.
    return platform::trim(ini.readString(section, key, fallback).left(longestIniString));
}

} // namespace frontend
