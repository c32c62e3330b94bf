/*
 * Makes the contents of the files for tray handling in memory, pairs them with their paths and
 * writes those that are missing. The files refer to one another by name: the locations name the
 * tray layout, the shell settings the system layout, and the server settings the tray layout and
 * the regime. A name therefore has to change wherever it is used.
 */
#include "sample/trays.h"

#include "formats/formation/gradeprofile.h"
#include "formats/formation/systemlayout.h"
#include "formats/formation/traylayout.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "sample/laboratory.h"

namespace sample {
namespace {

constexpr quint16 trayColumns = 8, trayRows = 2, cellsOfTray = trayColumns * trayRows, locationsOfRow = 4;
constexpr char trayName[] = "Tray16", regimeName[] = "NewCells.QRF";
const QString server = rootPath + "\\TrayServer", results = server + "\\Results";

formats::TrayLayout tray()
{
    formats::TrayLayout layout{.columns = trayColumns, .rows = trayRows, .combined = 1};
    // Cells are numbered from 1, so the last one, 16, is included.
    for (quint16 cell = 1; cell <= cellsOfTray; ++cell)
        layout.cells.push_back(cell);
    return layout;
}

formats::TSystemLayout locations()
{
    formats::TSystemLayout layout{.TrayColumns = locationsOfRow, .TrayRows = locationsOfRow};
    // Goes through the locations row by row and gives each the next 16 channels. Index 5 lands in
    // column 2 of row 2 as position 6, with channels from 5 * 16 + 1 = 81. Index 15 starts at 241,
    // so the last channel is 256.
    for (quint16 index = 0; index < locationsOfRow * locationsOfRow; ++index) {
        layout.at(index % locationsOfRow + 1,
                  index / locationsOfRow + 1) = {.TrayPosNo = quint16(index + 1),
                                                 .StartChannel = quint16(index * cellsOfTray + 1),
                                                 .Channels = cellsOfTray,
                                                 .TrayLayoutName = trayName};
    }
    return layout;
}

QByteArray shellSettings()
{
    platform::IniFile ini;
    ini.writeString(u"SystemLayout", u"Name", "Default.QFD");
    ini.writeInt(u"Options", u"BarcodeType", 4); // with regimes
    ini.writeString(u"Options", u"BarcodePath", server);
    ini.writeString(u"Options", u"XMLPushPath", results);
    // From above 4.5 V to below 0 V
    ini.writeInt(u"Safety", u"VSHiColor", 0x0000FF);
    ini.writeInt(u"Safety", u"VHiColor", 0x00A5FF);
    ini.writeInt(u"Safety", u"VL1Color", 0x00FF00);
    ini.writeInt(u"Safety", u"VL2Color", 0x98FB98);
    ini.writeInt(u"Safety", u"VLoColor", 0x00FFFF);
    ini.writeInt(u"Safety", u"VSLoColor", 0xFF00FF);
    return ini.toBytes();
}

// The tray loader and the tray viewer share this store.
QByteArray serverSettings()
{
    constexpr int importedLayout = 2;
    platform::IniFile ini;
    ini.keepAllLetters();
    // The folders in this store end with a backslash, while the shell settings have them without
    // one.
    ini.writeString(u"Server", u"Path", server + u'\\');
    ini.writeInt(u"Server", u"TrayLayout", importedLayout);
    ini.writeString(u"Server", u"TrayLayoutFileName", formats::trayLayoutPath(sysPath, trayName));
    ini.writeString(u"Server", u"RegimeFileName", regimeName);
    ini.writeString(u"Barcode", u"GlobalFormFilePath", results + u'\\');
    ini.writeString(u"Barcode", u"GlobalBarcodePath", server + "\\Trays\\");
    return ini.toBytes();
}

std::vector<std::pair<QString, QByteArray>> files()
{
    const formats::GradeProfile grades{.description = "Cells of 50 mAh", .limits = {0.042, 0.040, 0.038}};
    // CELLS.QGF is the profile named by the graded steps of the formation procedures, and the
    // regime lists the two files that formationProcedures makes, one to a line.
    return {
        {formats::trayLayoutPath(sysPath, trayName), formats::encodeTrayLayout(tray())},
        {formats::systemLayoutPath(sysPath, "Default.QFD"), formats::encodeSystemLayout(locations())},
        {sysPath + "\\ShellSettings.cfg", shellSettings()},
        {rootPath + "\\GradeProfiles\\CELLS.QGF", formats::encodeGradeProfile(grades)},
        {rootPath + "\\Procedur\\RegimeFiles\\" + regimeName, "FirstCharge.000\r\nFormation.000\r\n"},
        {platform::userStorePath("KVEL_Server"), serverSettings()},
    };
}

} // namespace

Result<void> layOutTrays()
{
    // No file is put into the results folder, so it needs a call of its own; the other folders are
    // made along with their files.
    Result<void> outcome = platform::makeFolders(results);
    for (const auto &[path, content] : files()) {
        // After a failure the remaining files are passed over, so the first error is the one
        // returned. A further run adds only what is still missing.
        if (outcome && platform::isMissing(path))
            outcome = platform::makeFolders(platform::folderOf(path)).and_then([&] {
                return platform::replaceFileUnsynced(path, content);
            });
    }
    return outcome;
}

} // namespace sample
