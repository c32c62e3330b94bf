#pragma once

#include "records/status.h"

#include <QtGlobal>

// The library TrevikShellMemShare: the block that the tester shares with the formation shell, the calibration
// program and the status screen. Channels count from 1. A call returns 0, or -1 when it did nothing; with a
// handle that is null or not open every call is harmless.
namespace memshare {

inline constexpr qint32 interfaceVersion = 10;
inline constexpr qint32 done = 0;
inline constexpr qint32 failed = -1;

// Callers own one, start it as zeros and never look inside.
struct TMemShareData {
    quint32 MessageID;
    quint32 Index; // of the open block in this process, from 1
    quint32 Spare[23];
};
static_assert(sizeof(TMemShareData) == 100);

extern "C" {

qint32 TrevikShellMemShareVersion();

// The block grows to `channels` and never shrinks. New channels start with the status that was last flushed.
qint32 InitMemShare(TMemShareData *handle, qint32 channels);
qint32 CloseMemShare(TMemShareData *handle);

// Makes the channels' status outlast the programs and a power cut.
qint32 FlushToFile(const TMemShareData *handle);

qint32 GetChInfo(const TMemShareData *handle, qint32 channel, records::chInfoType *status);
qint32 SetChInfo(const TMemShareData *handle, qint32 channel, const records::chInfoType *status);
}

} // namespace memshare
