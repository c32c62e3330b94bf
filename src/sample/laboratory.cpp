/*
 * Lays out the folders of a complete installation from the few choices in a Laboratory. layOut()
 * runs one step after another, each of which makes the contents of some files in memory and hands
 * them to add(), which writes those that are missing. The steps are chained, so the first failure
 * skips all that follow. The settings and the binary records are derived from the same Laboratory,
 * which keeps their numbers of channels and boards in agreement.
 */
#include "sample/laboratory.h"

#include "formats/config/defaults.h"
#include "formats/rootconfig.h"
#include "platform/bytes.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "records/boardmessage.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/position.h"
#include "sample/analyzers.h"
#include "sample/devices.h"
#include "sample/procedures.h"
#include "sample/trays.h"
#include "simulator/analyzers/rig.h"
#include "simulator/common/loader.h"

namespace sample {
namespace {

using namespace records;
using platform::bytesOf;

constexpr float fullCurrent = 5;
constexpr float fullVoltage = 5;

// Joins the records for index 0 to count - 1 without anything between them, so a record's place in
// the file is its channel or board number. A count of zero gives empty bytes, and add() still
// creates the file.
QByteArray recordsOf(int count, const auto &recordOf)
{
    QByteArray bytes;
    for (int index = 0; index < count; ++index)
        bytes.append(bytesOf(recordOf(index)));
    return bytes;
}

// The numbers of boards come from the same methods that size the board files in systemFiles().
// Devices and trays only add their keys at the end.
QByteArray systemIni(const Laboratory &lab)
{
    platform::IniFile ini;
    ini.writeInt(u"Hardware_Configuration", u"Channel_Controller_Boards", lab.controllerBoards());
    ini.writeInt(u"Hardware_Configuration", u"Max_Channels", lab.channels);
    ini.writeInt(u"Hardware_Configuration", u"Auxiliary_Input_Boards", lab.auxBoards());
    ini.writeInt(u"Hardware_Configuration", u"SMB4_Boards", lab.smb4Boards);
    ini.writeInt(u"System_Settings", u"SystemType", lab.systemType);
    ini.writeString(u"System_Settings", u"Net_Adapter_Name", "tester0");
    if (lab.systemType == 1)
        ini.writeInt(u"System_Settings", u"Formation_WD_Timeout", 0); // its tests run without a shell too
    ini.writeBool(u"System_Settings", u"LogNormalEvents", true);
    ini.writeBool(u"Misc_Options", u"Enable_Password", lab.users);
    ini.writeBool(u"Misc_Options", u"FileRemCtrl", true);
    ini.writeInt(u"Misc_Options", u"Advanced_Start_Screen", 1);
    ini.writeInt(u"QuickView", u"BackColorMode", 1); // by the channel's state, as the legend has it
    if (lab.devices)
        addDevices(ini);
    if (lab.trays)
        ini.writeString(u"Passwords", u"FormationShell", "formation");
    return ini.toBytes();
}

// One switch for each board, controllers and auxiliary boards together, named Brd_00, Brd_01 and
// so on.
QByteArray boardAddresses(int boards)
{
    platform::IniFile ini;
    for (int board = 0; board < boards; ++board)
        ini.writeBool(u"Enabled", QString::asprintf("Brd_%02d", board), true);
    return ini.toBytes();
}

// Fills the inputs of one auxiliary board with a thermocouple for each channel. Inputs are counted
// through all boards, so input 3 of board 1 belongs to channel auxInputsPerBoard + 3.
AiBoardParam thermocouples(const Laboratory &lab, int board)
{
    constexpr u16 typeK = 2;
    constexpr float millivoltsPerCount = 0.001f;
    AiBoardParam parm{};
    for (int input = 0; input < auxInputsPerBoard; ++input) {
        const int channel = board * auxInputsPerBoard + input;
        // The last board may have more inputs than there are channels left. Its other inputs keep
        // the zeros from the initialization above.
        if (channel >= lab.channels)
            break;
        AiPanelParam &panel = parm.Panel[input / auxInputsPerPanel];
        panel.Kind = PanelKind::Thermocouple;
        AiParam sensor{.Priority = 1,
                       .RGE = {.high = 150, .low = 0, .Range = 150, .engUnit = {' ', 'C', ' '}},
                       .Chan = {.TCType = typeK, .Channel = u16(channel + 1)},
                       .Cal = {.slope = millivoltsPerCount}};
        platform::setField(sensor.Descriptor, QString("Cell %1").arg(channel + 1));
        panel.Input[input % auxInputsPerPanel] = sensor;
    }
    return parm;
}

using Files = std::vector<std::pair<QString, QByteArray>>;

Files systemFiles(const Laboratory &lab)
{
    // The address list and the firmware footers cover both kinds of board, while brd.cfg holds the
    // controllers and aiData.cfg the auxiliary boards alone.
    const int boards = lab.controllerBoards() + lab.auxBoards();
    const auto board = [&](int number) {
        BrdTypeStruct record = formats::defaultBoard(lab.systemType, number);
        record.brdType = lab.fourRanges ? 1 : 0;
        record.SpecialDevice.fill('0'); // none
        return record;
    };
    // Pairs a channel counted from zero with its sensor counted from one: channel 0 gives 0 and 1.
    // This is the same number that thermocouples() gives the sensor.
    const auto assignment = [](int channel) { return std::array{u16(channel), u16(channel + 1)}; };
    return {
        {"System.ini", systemIni(lab)},
        {"IPBrd.cfg", boardAddresses(boards)},
        {"chData.cfg", recordsOf(lab.channels, [&](int channel) { return calibratedChannel(lab, channel); })},
        {"Ext.cfg",
         recordsOf(lab.channels,
                   [&](int channel) { return formats::defaultExtension(lab.systemType, channel); })},
        {"brd.cfg", recordsOf(lab.controllerBoards(), board)},
        {"aiData.cfg", recordsOf(lab.auxBoards(), [&](int number) { return thermocouples(lab, number); })},
        {"AuxAssignment.dat", recordsOf(lab.temperatures ? lab.channels : 0, assignment)},
        {"BinFooters.dat", recordsOf(boards, [](int) { return TBinFooter{.TimeDate = firmwareDate}; })},
    };
}

// Assigns the smart batteries to channels 8 to 11: channel 8 gets position 0 and channel 11
// position 3. The other channels get an empty record, since the file needs one for each channel to
// keep the places right. The setup describes just as many positions.
Files smartBatteryFiles(const Laboratory &lab)
{
    const auto position = [](int channel) {
        const int place = channel - firstSmartBatteryChannel;
        return place >= 0 && place < smartBatteryChannels ? PositionData{.SMBbrd = 1, .SMBpos = u8(place)}
                                                          : PositionData{};
    };
    return {{"Position.dat", recordsOf(lab.channels, position)},
            {"SMB4Setup.cfg", smartBatterySetup(smartBatteryChannels)}};
}

// What "KVEL Graph" opens. A test that has just begun has no cycle yet, but a voltage and a current.
QByteArray chartTemplate()
{
    constexpr char charts[] = R"(*********Trevik Template File*********
Version	1.0
Created:	

Time Chart	1
	Chart settings
		Left	0
		Top	0
		Width	500
		Height	1000
	Curve	1
		DataFileName	TEMPLATE

Cycle Chart	2
	Chart settings
		Left	500
		Top	0
		Width	500
		Height	1000
	Curve	1
		DataFileName	TEMPLATE

)";
    // The text above has bare line feeds, and the file gets a carriage return before each.
    return QByteArray(charts).replace("\n", "\r\n");
}

// Only a simulated board runs these.
Files firmware()
{
    // The images carry the same date as the footers in BinFooters.dat and the tester data of the
    // finished tests, so a change of firmwareDate reaches all three.
    Files images;
    for (const char *name :
         {"v5_cntl1.bin", "v5_cntl8.bin", "v5_cntl8_nice32.bin", "v5_cn256.bin", "v5_ctl32.bin", "v5_ai.bin"})
        images.emplace_back(name, simulator::firmwareImage(firmwareDate, "Simulated"));
    return images;
}

// Makes the folder even when there are no files for it. A file that exists is left as it is, so a
// second run keeps what the user has changed and fills in only what was deleted.
Result<void> add(const QString &folder, const Files &files)
{
    Result<void> outcome = platform::makeFolders(folder);
    for (const auto &[name, content] : files) {
        // After a failure the loop goes on but does nothing more, and the first error is returned.
        if (const QString path = folder + u'\\' + name; outcome && platform::isMissing(path))
            outcome = platform::replaceFileUnsynced(path, content);
    }
    return outcome;
}

// For the board loader.
Files processorImages()
{
    Files images;
    for (const char *board : {"CONTROLLER", "BRICK", "MINIBRICK", "Aux", "MINIAUX"})
        images.insert(images.end(),
                      {QString("R950_%1.bin").arg(board), simulator::firmwareImage(0, board, 40'000)});
    return images;
}

// Belongs in the system folder, unlike the other files for devices, which go below the root
// folder.
Files deviceSystemFiles()
{
    return {{"CellBalance.ini", cellBalanceIni()},
            {chamberFile, chamberIni()},
            {"Calibrate.ini", calibrationIni()},
            {"Debug.ini", "[General]\r\nEnableCommStats=1\r\n[ISO_Testing]\r\nLabAsR950=1\r\n"},
            {"Tester_ID.txt", "Tester identity\r\nCustomer: Sample Laboratory\r\n"
                              "System Type: Sample\tJob#: <J-1>\tS/N: <1>\r\n"}};
}

// Adds what the devices need beyond the system settings. The regime file names its procedures by
// file name, so renaming one of them means changing its text too.
Result<void> addDeviceFiles()
{
    return deviceProcedureFiles()
        .and_then([](const Files &procedures) { return add(rootPath + "\\Procedur", procedures); })
        .and_then([] {
            return add(rootPath + "\\Procedur\\RegimeFiles",
                       {{"TwoChecks.QRF", "QuickCheck.000\r\nFourRanges.000\r\n"}});
        })
        .and_then([] {
            return add(rootPath + "\\CAN", {{"Pack.CAN", packProfile()}});
        })
        .and_then([] {
            return add(rootPath + "\\Waveforms", {{"CityDrive.QWF", cityDrive()}});
        })
        .and_then([] { return add(rootPath + "\\FRA", analyzerSweeps()); })
        .and_then([] { return simulator::AnalyzerRig::installLibraries(rootPath); })
        .and_then([] { return add(rootPath, processorImages()); })
        .and_then([] { return add(sysPath, deviceSystemFiles()); });
}

} // namespace

int Laboratory::controllerBoards() const
{
    // Rounds up. If a board had 8 positions, 32 channels would need 31 / 8 + 1 = 4 boards and 33
    // channels 32 / 8 + 1 = 5. auxBoards() counts in the same way.
    return (channels - 1) / formats::positionsPerBoard(systemType) + 1;
}

int Laboratory::auxBoards() const
{
    return temperatures ? (channels - 1) / auxInputsPerBoard + 1 : 0;
}

// Starts from the default channel and sets both directions to the same limits, 5 A and 5 * 5 = 25
// W. The finished tests use it as well, so their files describe the channels of this laboratory.
ChParm calibratedChannel(const Laboratory &lab, int channel)
{
    ChParm parm = formats::defaultChannel(channel);
    // The charging side serves as the pattern for both directions; the default discharging side is
    // replaced. Without four ranges, all of them are made equal.
    CdParm side = lab.fourRanges ? parm.chg : formats::withEqualRanges(parm.chg);
    side.Imax = side.Ilim = fullCurrent;
    side.Plim = fullCurrent * fullVoltage;
    side.Islope1 = side.Islope2 = side.Islope3 = 1;
    parm.chg = parm.dis = side;
    // Set after the copy, so it applies to charging alone and the discharging side keeps the value
    // from the pattern.
    parm.chg.Vsafe = fullVoltage;
    return parm;
}

// The lambdas hold the laboratory by reference, which is enough because each step runs before this
// returns. After a failure, calling it again goes on with the files that are still missing.
Result<void> layOut(const Laboratory &laboratory)
{
    // Comes first and also creates the root folder, if it isn't there.
    return add(rootPath, firmware())
        .and_then([&] { return laboratory.systemType == 1 ? formationProcedureFiles() : procedureFiles(); })
        .and_then([](const Files &procedures) { return add(rootPath + "\\Procedur", procedures); })
        .and_then([&] { return add(sysPath, systemFiles(laboratory)); })
        .and_then([] {
            return add(sysPath + "\\KVEL", {{"Default.QCT", chartTemplate()}});
        })
        .and_then(
            [&] { return add(sysPath, laboratory.smartBatteries ? smartBatteryFiles(laboratory) : Files()); })
        .and_then([&] { return laboratory.devices ? addDeviceFiles() : Result<void>(); })
        .and_then([&] { return laboratory.trays ? layOutTrays() : Result<void>(); })
        .and_then([] {
            // Reached only when all other steps have succeeded, so no root configuration is
            // written for a layout that stopped halfway.
            return formats::writeRootConfig({rootPath, platform::fileNameOf(sysPath)});
        });
}

} // namespace sample
