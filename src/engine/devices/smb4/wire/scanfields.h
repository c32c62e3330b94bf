#pragma once

#include "engine/devices/smb4/wire/messages.h"

// The fields in the raw bytes of a scan.
namespace engine::devices::smb4 {

namespace DataType {
enum : quint8 { Byte = 1, Word, String, WordPlus, WordMinus, WordFlip, StringI2C };
}

inline constexpr int oldestValidScanMs = 10'000;

enum FieldStatus : quint8 { NotJudged = 0, ValidField = 1, InvalidField = 3 };
using TClientDataStat = neighbours::Batteries::FieldStatus;

// Judges each field of the list, and writes its error value over one that is invalid. Only the first
// `rawBytes` of the scan came from the module. Whether all are valid.
bool ValidateScanData(TSMB4ScanData &scan, qsizetype rawBytes, const TSMB4Setup &list,
                      TClientDataStat &statuses);

std::optional<int> findField(const TSMB4PosSettings &list, int device, int reg);

// Bytes outside the scan read as zeros.
quint16 fieldWord(const TSMB4Setup &list, int index, const TSMB4ScanData &scan);
double fieldValue(const TSMB4Setup &list, int index, const TSMB4ScanData &scan); // by its FormatType

} // namespace engine::devices::smb4
