#pragma once

#include "engine/devices/smb4/firmware/frames.h"
#include "platform/result.h"

#include <vector>

namespace engine::devices::smb4 {

inline constexpr quint32 flashStart = 0x1D000000;

// A server's firmware, known to be whole.
struct FirmwareImage {
    std::vector<QByteArray> records; // each line of the Intel-hex text as bytes
    TBinFileTag tag{};
    quint32 BinSize = 0; // of the flash that the CRC covers
    quint16 BinCRC = 0;
};

Result<FirmwareImage> ReadImage(const QByteArray &intelHex);

} // namespace engine::devices::smb4
