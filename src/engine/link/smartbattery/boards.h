#pragma once

#include "records/numbers.h"
#include "records/smartbattery/scans.h"

#include <optional>
#include <span>

// The smart-battery boards of the first three generations. `smbBoard` counts only those, from 0; each has
// twelve positions. A board or position that isn't there throws.
namespace engine::link {

int boardNumberOfSmb(int smbBoard);
int smbIndexOf(int board);
// The generation is 1 to 3, or 0 for a board that isn't there.
int smbGeneration(int smbBoard);

records::TSMBPosSettings &smbSetupOf(int smbBoard, int position);
records::TSMBPosStatus &smbStatusOf(int smbBoard, int position);
records::TSMBhdr &smbRawDataOf(int smbBoard, int position);

std::span<const records::TSMBField> fieldsOf(const records::TSMBPosSettings &setup);

// The first channel that is wired to the position.
std::optional<int> channelOnSmbPosition(int smbBoard, int position);
bool SmbPositionInUse(int smbBoard, int position);

// The values of TSMBPosStatus::HeaderState, ReadState and FieldStat.
enum SmbHeaderState : records::u8 { NoHeaderScan = 0, HeaderListSent = 1, HeaderCaptured = 2 };
enum SmbReadState : records::u8 { NoRead = 0, ReadPending = 1, ReadCaptured = 2, ReadFailed = 3 };
enum SmbFieldStat : records::u8 {
    NotYetRead = 0,
    GoodField = 1,
    WrongRegister = 2,
    DeviceError = 3,
    WrongByteCount = 4
};

inline constexpr records::u8 smbWordType = 2; // of a field's DataType
inline constexpr records::u8 smbBlockType = 3;
inline constexpr records::u8 smbExchangedWordType = 6;

} // namespace engine::link
