#pragma once

#include "records/forward.h"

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
    quint32 KnownFlags;
    quint32 Spare[22];
};
static_assert(sizeof(TMemShareData) == 100);

// The bits of the flags word: a partner sets one, the tester clears it when it acts on it.
enum Flag : quint32 {
    RemoteRequests = 0x001,
    CombinedChannels = 0x002,
    DigitalOutputs = 0x004,
    Acknowledge = 0x010,
    HideTester = 0x020,
    ShowTester = 0x040,
    ShutDownTester = 0x080,
    MinimiseTester = 0x100,
};

enum class RemoteRequest : qint32 { None = 0, Stop = 1, Resume = 2, Reset = 3, Clear = 4 };
enum class RemoteCommand : qint32 { None = 0, Select = 2, Start = 3, Maintenance = 10, SendCalibration = 11 };

// What a partner asks of one channel. The texts end at their first zero.
struct ShellRemoteRequest {
    qint32 Channel;
    RemoteRequest Request;
    RemoteCommand Command;
    char Text1[256];
    char Text2[256];
    char reserved[28];
    qint32 Refused;
};
static_assert(sizeof(ShellRemoteRequest) == 556 && offsetof(ShellRemoteRequest, Text2) == 268);

// The name of the platform::broadcast that carries the two integers of SendAlarm.
inline constexpr char alarmMessage[] = "TrevikShellMemShareAlarm";

extern "C" {

qint32 TrevikShellMemShareVersion();

// The block grows to `channels` and never shrinks. New channels start with the status that was last flushed.
qint32 InitMemShare(TMemShareData *handle, qint32 channels);
qint32 CloseMemShare(TMemShareData *handle);

// Makes the channels' status outlast the programs and a power cut.
qint32 FlushToFile(const TMemShareData *handle);

qint32 GetChInfo(const TMemShareData *handle, qint32 channel, records::chInfoType *status);
qint32 SetChInfo(const TMemShareData *handle, qint32 channel, const records::chInfoType *status);
qint32 VBSetChInfo(const TMemShareData *handle, qint32 channel, const records::VBchInfoType *status);

qint32 GetStateInfo(const TMemShareData *handle, qint32 channel, quint8 *state);
qint32 SetStateInfo(const TMemShareData *handle, qint32 channel, const quint8 *state);

qint32 GetRemoteInfo(const TMemShareData *handle, qint32 channel, ShellRemoteRequest *request);
qint32 SetRemoteInfo(const TMemShareData *handle, qint32 channel, const ShellRemoteRequest *request);
// The tester's answer: writes the fields in which `served` differs from `read`, and of those only the ones
// that no partner has changed since, so that a request which arrived meanwhile is kept.
qint32 AnswerRemoteInfo(const TMemShareData *handle, qint32 channel, const ShellRemoteRequest *read,
                        const ShellRemoteRequest *served);

// SetFlagsInfo changes only the bits that differ from what this handle last got or set, each atomically, so
// that reading, changing a bit and writing back never undoes another program's change.
qint32 GetFlagsInfo(TMemShareData *handle, quint32 *flags);
qint32 SetFlagsInfo(TMemShareData *handle, const quint32 *flags);

// Boards count from 1. Bit 0 of `flag` says that the value is new.
qint32 GetOutByte(const TMemShareData *handle, const quint8 *board, quint8 *flag, quint8 *out, quint8 *blink);
qint32 SetOutByte(const TMemShareData *handle, const quint8 *board, const quint8 *flag, const quint8 *out,
                  const quint8 *blink);
// The tester's answer when the board has what was got: leaves of the flag only the bits of `keep`, unless a
// partner has changed the slot since.
qint32 AnswerOutByte(const TMemShareData *handle, quint8 board, quint8 keep, quint8 flag, quint8 out,
                     quint8 blink);
// How many seconds the contacts take that the outputs move.
qint32 SetOutDelay(const TMemShareData *handle, quint32 seconds);
qint32 GetOutDelay(const TMemShareData *handle, quint32 *seconds);
// The board whose output moves the contacts of the channel's cell, or 0 for the channel's own.
qint32 SetContactBoard(const TMemShareData *handle, qint32 channel, quint8 board);
qint32 GetContactBoard(const TMemShareData *handle, qint32 channel, quint8 *board);
// Makes the output new again if it was ever set, for a board that may have lost it.
qint32 RenewOutByte(const TMemShareData *handle, quint8 board);

// Each side resets its own counter and raises the other's.
qint32 ResetWDTester(const TMemShareData *handle);
qint32 IncrWDTester(const TMemShareData *handle);
qint32 GetWDTester(const TMemShareData *handle, qint32 *count);
qint32 ResetWDShell(const TMemShareData *handle);
qint32 IncrWDShell(const TMemShareData *handle);
qint32 GetWDShell(const TMemShareData *handle, qint32 *count);

qint32 SendAlarm(const TMemShareData *handle, qint32 source, qint32 code);
}

} // namespace memshare
