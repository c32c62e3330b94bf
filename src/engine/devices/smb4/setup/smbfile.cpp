/*
 * Exports a position's draft to an ini file and reads it back. The bus settings go into one
 * section and the rows of both lists into numbered sections, told apart by their prefix. Texts are
 * carried over unchecked; applyDraft judges them later.
 */
#include "engine/devices/smb4/setup/smbfile.h"

namespace engine::devices::smb4 {
namespace {

constexpr QStringView protocol = u"ProtocolSettings";
constexpr const char *positionSections = "ScanList_", *headerSections = "HeaderScanList_";
// In the order of FieldColumn, because a column's number is the index here.
constexpr QStringView columnKeys[] = {u"Dev_Addr", u"Address",    u"Bytes", u"Type",
                                      u"ErrorVal", u"Designator", u"Format"};
constexpr int accessDelayOfOldFiles = 50;

QString sectionOf(const char *sections, std::size_t row)
{
    return QString::asprintf("%s%03zu", sections, row);
}

void writeRows(platform::IniFile &file, const char *sections, const FieldRows &rows)
{
    for (std::size_t row = 0; row < std::min<std::size_t>(rows.size(), records::smbMaxFields); ++row) {
        for (int column = 0; column < FieldColumn::Count; ++column)
            file.writeString(sectionOf(sections, row), columnKeys[column], rows[row][column]);
    }
}

FieldRows readRows(const platform::IniFile &file, const char *sections)
{
    FieldRows rows;
    // No count is stored: reading ends at the first section that is missing. With ScanList_000,
    // ScanList_001 and ScanList_003 there are two rows.
    for (QString section; file.hasSection(section = sectionOf(sections, rows.size()));) {
        FieldRow &row = rows.emplace_back();
        for (int column = 0; column < FieldColumn::Count; ++column)
            row[column] = file.readString(section, columnKeys[column]);
    }
    return rows.empty() ? FieldRows(1) : rows;
}

} // namespace

Result<platform::IniFile> smbFileOf(const PositionDraft &draft)
{
    // Bus types count from 1, so a draft with 0 asks for index -1, gets an empty name and is
    // refused.
    const QString busType = busTypeNames().value(draft.busType - 1);
    if (busType.isEmpty())
        return failure("Choose a bus type before the setup is exported.");
    platform::IniFile file;
    file.writeString(protocol, u"BusType", busType);
    file.writeInt(protocol, u"ClockDivisor", draft.clockDivisor);
    file.writeInt(protocol, u"AccessDelay", draft.accessDelay);
    file.writeString(protocol, u"BusVoltage", draft.busVoltage);
    writeRows(file, positionSections, draft.fields);
    writeRows(file, headerSections, draft.headerFields);
    return file;
}

void readSmbFile(const platform::IniFile &file, PositionDraft &draft)
{
    // A missing name means the first bus type, but an unknown one gives 0, which smbFileOf won't
    // export.
    draft.busType =
        int(busTypeNames().indexOf(file.readString(protocol, u"BusType", busTypeNames().first()))) + 1;
    draft.clockDivisor = file.readInt(protocol, u"ClockDivisor", PositionDraft::defaultClockDivisor);
    // A file without this key gets 50 and not PositionDraft::defaultAccessDelay.
    draft.accessDelay = file.readInt(protocol, u"AccessDelay", accessDelayOfOldFiles);
    draft.busVoltage = file.readString(protocol, u"BusVoltage", "0.0");
    draft.fields = readRows(file, positionSections);
    draft.headerFields = readRows(file, headerSections);
}

} // namespace engine::devices::smb4
