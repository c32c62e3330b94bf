/*
 * Translates a position's draft into an INI file and back. Writing is strict and fails while a
 * needed choice is open; reading is lenient and replaces absent keys by defaults. Each list row
 * has a numbered section of its own, and both directions share the key names, so a changed name
 * would make existing files unreadable.
 */
#include "engine/devices/smbsetup/smbfile.h"

namespace engine::devices::smb {
namespace {

constexpr QStringView protocol = u"ProtocolSettings";
constexpr const char *positionSections = "ScanList_", *headerSections = "HeaderScanList_";
// The order must be that of FieldColumn, whose numbers index this array.
constexpr QStringView columnKeys[] = {u"Dev_Addr", u"Address",    u"Bytes", u"Type",
                                      u"ErrorVal", u"Designator", u"Format"};
constexpr int accessDelayOfOldFiles = 50;

// Pads to three digits: row 7 of the position list is "ScanList_007".
QString sectionOf(const char *sections, std::size_t row)
{
    return QString::asprintf("%s%03zu", sections, row);
}

void writeRows(platform::IniFile &file, const char *sections, const FieldRows &rows, std::size_t mostRows)
{
    for (std::size_t row = 0; row < std::min(rows.size(), mostRows); ++row) {
        for (int column = 0; column < FieldColumn::Count; ++column)
            file.writeString(sectionOf(sections, row), columnKeys[column], rows[row][column]);
    }
}

// Reads until the first number without a section, so 000, 001 and 003 give two rows. A row without
// its own device address takes that of the file.
FieldRows readRows(const platform::IniFile &file, const char *sections, const QString &device)
{
    FieldRows rows;
    for (QString section; file.hasSection(section = sectionOf(sections, rows.size()));) {
        FieldRow &row = rows.emplace_back();
        for (int column = 0; column < FieldColumn::Count; ++column)
            row[column] = file.readString(section, columnKeys[column],
                                          column == FieldColumn::DevAddr ? device : QString());
    }
    // An empty list comes back as one blank row.
    return rows.empty() ? FieldRows(1) : rows;
}

} // namespace

Result<platform::IniFile> smbFileOf(const PositionDraft &draft, std::size_t mostRows)
{
    // value() gives an empty string for an index outside the list, so bus type 0, no choice, is
    // refused here.
    const QString busType = busTypeNames().value(draft.busType - 1);
    if (busType.isEmpty())
        return failure("Choose a bus type before the setup is exported.");
    // An absent address passes this check, since an empty optional never equals -1; no DeviceAddr
    // is then written.
    if (draft.deviceAddress == -1)
        return failure("Choose a device address before the setup is exported.");
    platform::IniFile file;
    file.writeString(protocol, u"BusType", busType);
    if (draft.deviceAddress)
        file.writeString(protocol, u"DeviceAddr", hexText(*draft.deviceAddress, 2));
    file.writeInt(protocol, u"ClockDivisor", draft.clockDivisor);
    file.writeInt(protocol, u"AccessDelay", draft.accessDelay);
    file.writeString(protocol, u"BusVoltage", draft.busVoltage);
    writeRows(file, positionSections, draft.fields, mostRows);
    writeRows(file, headerSections, draft.headerFields, mostRows);
    return file;
}

void readSmbFile(const platform::IniFile &file, PositionDraft &draft)
{
    // A missing key gives the first type, 1. An unknown name gives -1 + 1 = 0, which counts as no
    // choice.
    draft.busType =
        int(busTypeNames().indexOf(file.readString(protocol, u"BusType", busTypeNames().first()))) + 1;
    const bool namesDevice = draft.deviceAddress && file.hasKey(protocol, u"DeviceAddr");
    const QString device = namesDevice ? file.readString(protocol, u"DeviceAddr") : QString();
    // The digits are put in upper case behind a fresh "0x", so "0x0b" is looked up as "0x0B". An
    // unknown address becomes -1, which smbFileOf() refuses. A draft without an address stays
    // without one.
    if (draft.deviceAddress)
        draft.deviceAddress = namesDevice ? int(deviceAddressNames().indexOf("0x" + device.mid(2).toUpper()))
                                          : smartBatteryAddress;
    draft.clockDivisor = file.readInt(protocol, u"ClockDivisor", PositionDraft::defaultClockDivisor);
    draft.accessDelay = file.readInt(protocol, u"AccessDelay", accessDelayOfOldFiles);
    draft.busVoltage = file.readString(protocol, u"BusVoltage", "0.0");
    draft.fields = readRows(file, positionSections, device);
    draft.headerFields = readRows(file, headerSections, device);
}

} // namespace engine::devices::smb
