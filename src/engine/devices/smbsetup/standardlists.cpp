/*
 * Turns two fixed register tables into the text rows that the scan lists edit. standardRows()
 * picks the table, and rowsOf() adds what the registers have in common, so a new register needs
 * just one table entry.
 */
#include "engine/devices/smbsetup/standardlists.h"

namespace engine::devices::smb {
namespace {

struct Register {
    int address;
    const char *designator;
    const char *format;
    int stringBytes = 0; // 0: a word
};

// The rows keep this order, and repeated entries are intended to stay. AtRate, 0x04, stands
// directly before each of 0x05, 0x06 and 0x07, whose values a smart battery works out from the
// rate set there. Sorting the table or dropping duplicates would change what is read before them.
constexpr Register positionRegisters[] = {
    {0x01, "RemainingCapacityAlarm", "Unsigned"},
    {0x02, "RemainingTimeAlarm", "Unsigned"},
    {0x03, "BatteryMode", "Binary"},
    {0x04, "AtRate", "Unsigned"},
    {0x05, "AtRateTimeToFull", "Unsigned"},
    {0x04, "AtRate", "Unsigned"},
    {0x06, "AtRateTimeToEmpty", "Unsigned"},
    {0x04, "AtRate", "Unsigned"},
    {0x07, "AtRateOK", "Unsigned"},
    {0x08, "Temperature", "Celsius"},
    {0x09, "Voltage", "Float2UD1000"},
    {0x0A, "Current", "Float2SD1000"},
    {0x0B, "AverageCurrent", "Float2SD1000"},
    {0x0C, "MaxError", "Unsigned"},
    {0x0D, "RelativeStateOfCharge", "Unsigned"},
    {0x0E, "AbsoluteStateOfCharge", "Unsigned"},
    {0x0F, "RemainingCapacity", "Unsigned"},
    {0x10, "FullChargeCapacity", "Unsigned"},
    {0x11, "RunTimeToEmpty", "Unsigned"},
    {0x12, "AverageTimeToEmpty", "Unsigned"},
    {0x13, "AverageTimeToFull", "Unsigned"},
    {0x14, "ChargingCurrent", "Float2SD1000"},
    {0x15, "ChargingVoltage", "Float2UD1000"},
    {0x16, "Battery Status", "Binary"},
    {0x17, "CycleCount", "Unsigned"},
    {0x00, "ManufacturerAccess", "Binary"},
    {0x2F, "Pack status", "Binary"},
    {0x2F, "Pack configuration", "Binary"},
    {0x3C, "VCELL4", "Unsigned"},
    {0x3D, "VCELL3", "Unsigned"},
    {0x3E, "VCELL2", "Unsigned"},
    {0x3F, "VCELL1", "Unsigned"},
};

constexpr Register headerRegisters[] = {
    {0x00, "mfrAccess", "Binary"},       {0x01, "AlarmCap", "Float2UD1000"},
    {0x02, "AlarmTime", "Unsigned"},     {0x18, "DesignC", "Float2UD1000"},
    {0x19, "DesignV", "Float2UD1000"},   {0x1A, "SpecInfo", "Binary"},
    {0x1B, "MfrDate", "Date"},           {0x1C, "MfrSerial", "Unsigned"},
    {0x20, "MfrName", "StringASCII", 8}, {0x21, "DevName", "StringASCII", 4},
    {0x22, "DevChem", "StringASCII", 4}, {0x23, "MfrData", "StringHEX", 25},
};

// The values must follow the column order of FieldRow. Voltage at 0x09 has no string length and
// becomes "0x16", "0x09", "2", "Word", "0xFFFE", "Voltage", "Float2UD1000". MfrName at 0x20 has 8
// and becomes "8", "String" in the third and fourth columns.
FieldRows rowsOf(std::span<const Register> registers)
{
    FieldRows rows;
    for (const Register &each : registers) {
        rows.push_back({"0x16", QString::asprintf("0x%02X", each.address),
                        QString::number(each.stringBytes ? each.stringBytes : 2),
                        each.stringBytes ? "String" : "Word", "0xFFFE", each.designator, each.format});
    }
    return rows;
}

} // namespace

FieldRows standardRows(ListKind kind)
{
    return kind == ListKind::Header ? rowsOf(headerRegisters) : rowsOf(positionRegisters);
}

} // namespace engine::devices::smb
