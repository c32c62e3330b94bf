#pragma once

#include "records/smartbattery/scans.h"

#include <algorithm>

// Where the fields of an SMB4 scan list lie in a scan.
namespace records {

inline constexpr int smb4FieldHead = 3; // device, register and length stand before a field's data

constexpr int fieldCount(const TSMB4PosSettings &list)
{
    return std::min<int>(list.num_fields, smbMaxFields);
}

inline void computeOffsets(TSMB4Setup &list)
{
    u16 offset = 0;
    for (int index = 0; index < fieldCount(list.Settings); ++index) {
        TSMB4ScanEntry &field = list.Settings.ScanList[index];
        field.data_offset = offset;
        offset = u16(offset + smb4FieldHead + field.storage_space);
    }
    list.SWSettings.storage_size = offset;
}

} // namespace records
