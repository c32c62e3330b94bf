#pragma once

#include "platform/result.h"

#include <QStringList>

#include <array>
#include <span>

// A position's setup as the operator edits it: texts, which mean nothing until they are saved.
namespace engine::devices::smb {

namespace FieldColumn {
enum { DevAddr, RegAddr, Bytes, Type, ErrorVal, Designator, Format, Count };
}

using FieldRow = std::array<QString, FieldColumn::Count>;
using FieldRows = std::vector<FieldRow>; // at least one; the first without a device address ends the list

enum class ListKind { Position, Header, Battery };
enum BusType { NoBus = 0, SmbAndI2c = 1, Hdq8 = 2 };

inline constexpr int smartBatteryAddress = 0x16, defaultErrorValue = 0xFFFF;

struct PositionDraft {
    static constexpr int defaultClockDivisor = 260, defaultAccessDelay = 20;

    int busType = SmbAndI2c;
    std::optional<int> deviceAddress; // SMB4 has none; -1 while none is chosen
    int clockDivisor = defaultClockDivisor;
    int accessDelay = defaultAccessDelay;
    QString busVoltage;
    bool errorChecking = false;
    FieldRows fields{1}, headerFields{1};

    bool operator==(const PositionDraft &) const = default;

    quint16 busVoltageCode() const;
};

QStringList busTypeNames();
QStringList dataTypeNames(); // of all generations; SMB4 has one more
QStringList formatTypeNames();
QStringList deviceAddressNames();

QString hexText(int value, int digits);
QString designatorText(const QString &text); // trimmed, and up to its first control character

std::span<const FieldRow> usedRows(const FieldRows &rows);
Result<int> byteCountOf(const FieldRow &row);
std::optional<int> fixedByteCount(const FieldRow &row);
// Of the rows that name a register, each with `overhead` more.
int dataAmount(const FieldRows &rows, int overhead);
QString tooMuchDataText(ListKind kind);

// What an address or error value becomes when the operator enters `text`; nothing for one that is too large.
std::optional<QString> hexCell(int column, const QString &text);
// What the cell, and with a type also its byte count, become. A number that is too large stays as it was
// typed. False for a byte count that can't be.
bool enterCell(FieldRow &row, int column, const QString &text);

} // namespace engine::devices::smb
