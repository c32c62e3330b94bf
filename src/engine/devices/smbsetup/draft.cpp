/*
 * Holds the rules for a position's setup while it is still text: the names offered for choice, the
 * normalising of what is typed into a cell, and the checks and sums made over the rows. enterCell
 * is the way in for a single cell and uses hexCell and fixedByteCount to bring the row into shape.
 * usedRows, byteCountOf and dataAmount then read the rows back.
 */
#include "engine/devices/smbsetup/draft.h"

#include "engine/base/values/numbertexts.h"
#include "platform/texts/hexdigits.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/smartbattery/units.h"

namespace engine::devices::smb {

using namespace FieldColumn;

quint16 PositionDraft::busVoltageCode() const
{
    // Both a decimal comma and a decimal point are accepted. Text that isn't a number counts as 0
    // volts.
    const double volts = platform::parseFloat(QString(busVoltage).replace(u',', u'.')).value_or(0);
    return platform::roundTo<quint16>(volts / records::smbVoltsPerCount).value_or(0);
}

QStringList busTypeNames()
{
    return {"SMB and I2C", "HDQ8"};
}

// fixedByteCount goes by these names: one that starts with "Word" is taken to be two bytes long.
QStringList dataTypeNames()
{
    return {"Byte", "Word", "String", "Word+", "Word-", "Word Flip"};
}

QStringList formatTypeNames()
{
    return {"Hex",         "Binary",       "Unsigned",    "Signed",       "StringASCII",
            "StringHEX",   "Float2SD10",   "Float2SD100", "Float2SD1000", "Float2UD10",
            "Float2UD100", "Float2UD1000", "Celsius",     "Date"};
}

// The index in the list is the address itself, so entry 22 is 0x16.
QStringList deviceAddressNames()
{
    QStringList names;
    for (int address = 0; address <= UINT8_MAX; ++address)
        names << hexText(address, 2);
    return names;
}

QString hexText(int value, int digits)
{
    return "0x" + platform::hexDigits(value, digits);
}

QString designatorText(const QString &text)
{
    const QString name = platform::trim(text);
    // Cuts at the first character below a space, so a text with a NUL after "ABC" gives "ABC".
    return name.first(std::ranges::find_if(name, [](QChar each) { return each < u' '; }) - name.begin());
}

// The span points into `rows` and must not outlive it or a change of its size. Rows after the
// first one without a device address are left out even if they are filled in.
std::span<const FieldRow> usedRows(const FieldRows &rows)
{
    return {rows.begin(),
            std::ranges::find_if(rows, [](const FieldRow &row) { return row[DevAddr].isEmpty(); })};
}

Result<int> byteCountOf(const FieldRow &row)
{
    if (const int count = platform::parseInt(row[Bytes]).value_or(-1); count >= 0)
        return count;
    return failure(
        QString("'%1' is not a valid number of bytes. The position setup is not saved.").arg(row[Bytes]));
}

// A "Word" type that isn't in dataTypeNames has no fixed length.
std::optional<int> fixedByteCount(const FieldRow &row)
{
    if (row[Type].startsWith(u"Word") && dataTypeNames().contains(row[Type]))
        return 2;
    return row[Type] == u"Byte" ? std::optional(1) : std::nullopt;
}

int dataAmount(const FieldRows &rows, int overhead)
{
    int bytes = 0;
    for (const FieldRow &row : rows) {
        // Goes by the register and not by the device address, unlike usedRows. A byte count that
        // isn't a number counts as 2, so with an overhead of 3 the counts "4" and "" make 7 + 5 =
        // 12.
        if (!row[RegAddr].isEmpty())
            bytes += quint16(platform::parseInt(row[Bytes]).value_or(2)) + overhead;
    }
    return bytes;
}

QString tooMuchDataText(ListKind kind)
{
    return kind == ListKind::Header ? "Too much header data requested. The position setup is not saved."
                                    : "Too much data requested. The position setup is not saved.";
}

std::optional<QString> hexCell(int column, const QString &text)
{
    const int digits = column == ErrorVal ? 4 : 2;
    const qint32 value = base::HexStrToIntDef(platform::trim(text), 0);
    // The shift applies to 4 * digits, so the limit is 256 for two digits and 65536 for four. An
    // entered 12C is thus too large for an address but fine as an error value.
    return value >= 0 && value < 1 << 4 * digits ? std::optional(hexText(value, digits)) : std::nullopt;
}

bool enterCell(FieldRow &row, int column, const QString &text)
{
    constexpr int mostFieldBytes = 256;
    if (column == DevAddr || column == RegAddr || column == ErrorVal) {
        row[column] = hexCell(column, text).value_or(text);
    } else if (column == Bytes) {
        const int count = platform::parseInt(text).value_or(0);
        // A refused count leaves the row untouched.
        if (count < 1 || count > mostFieldBytes)
            return false;
        row[Bytes] = QString::number(count);
    } else {
        row[column] = text;
    }
    // Runs after the new type is in the row, as fixedByteCount reads it from there. Types of
    // variable length keep the byte count they had.
    if (const std::optional<int> count = fixedByteCount(row); count && column == Type)
        row[Bytes] = QString::number(*count);
    return true;
}

} // namespace engine::devices::smb
