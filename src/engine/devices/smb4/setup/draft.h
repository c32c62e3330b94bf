#pragma once

#include "engine/devices/smb4/setup/positionsetup.h"
#include "platform/result.h"

#include <QStringList>

// A position's setup as the operator edits it: texts, which mean nothing until they are saved.
namespace engine::devices::smb4 {

namespace FieldColumn {
enum { DevAddr, RegAddr, Bytes, Type, ErrorVal, Designator, Format, Count };
}

using FieldRow = std::array<QString, FieldColumn::Count>;
using FieldRows = std::vector<FieldRow>; // at least one; the first without a device address ends the list

enum class ListKind { Position, Header, Battery };
enum BusType { NoBus = 0, SmbAndI2c = 1, Hdq8 = 2 };

struct PositionDraft {
    static constexpr int defaultClockDivisor = 260, defaultAccessDelay = 20;

    int busType = SmbAndI2c;
    int clockDivisor = defaultClockDivisor;
    int accessDelay = defaultAccessDelay;
    QString busVoltage;
    bool errorChecking = false;
    FieldRows fields{1}, headerFields{1};
};

QStringList busTypeNames();
QStringList dataTypeNames();
QStringList formatTypeNames();

FieldRows rowsOf(const TSMB4Setup &list, ListKind kind);
PositionDraft draftOf(const PositionSetup &setup);
// A failure changes nothing.
Result<void> applyDraft(const PositionDraft &draft, PositionSetup &setup);

// What the cell, and with a type also its byte count, become when the operator enters `text`. False for a
// byte count that can't be.
bool enterCell(FieldRow &row, int column, const QString &text);
std::optional<int> fixedByteCount(const FieldRow &row);
int dataAmount(const FieldRows &rows); // in bytes of a scan

} // namespace engine::devices::smb4
