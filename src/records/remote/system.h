#pragma once

#include "records/fields.h"
#include "records/remote/message.h"

// The payloads of group 1: the tester and its files.
namespace records::remote {

inline constexpr int fileBlockSize = 500;
inline constexpr u16 pastLastFile = 0xFFFF;

enum class FileKind : u8 {
    ActiveData = 1,
    ArchivedData,
    Procedure,
    UserFunction,
    CanProfile,
    FraSetup,
    Waveform,
    SystemEventLog,
};

enum class ListCommand : u8 { Start = 0, Next = 1 };
enum class TransferOp : u8 { ReadRequest = 1, WriteRequest, Data, Acknowledgment, Error };
enum class TransferError : u16 { FileExists = 1, NoData, IllegalClient, NoSuchFile };

#pragma pack(push, 1)

// Versions are major << 24 | minor << 16 | build.
struct TVersionInfo {
    u16 APIVersion;
    u32 TvkTest32EXEversion, TvkTest32DLLVersion;
    UnixTime TvkTest32ExeDT, TvkTest32DLLDT;
};

// What a server with API version 2 answers in its place.
struct TVersionInfo2 {
    u16 APIVersion;
    u16 Major, Minor, Relase, Build;
    UnixTime BuildDateTime;
};

struct TSystemInfo {
    Text8<50> SystemID;
    u8 SystemType;
    u16 ControllerBoards, TestChannels, AuxBoards, AuxChannels, SMB1Pos, SMB3Pos;
    i32 ChannelOffset;
    u16 SMB4Pos;
};

// The file's name follows it.
struct TFileListData {
    FileKind FileType;
    ListCommand Command;
    u16 NumberOfFiles;
    u16 Index;
    UnixTime FileDate;
    i64 Size;
    u16 FileNameLength;
};

// The file's name, the block or the error's text with a zero byte follows it.
struct TFileTransferData {
    FileKind FileType;
    TransferOp OpCode;
    union {
        u16 FileNameLength;
        u16 BlockNo;
        TransferError ErrorCode;
    };
};

#pragma pack(pop)

static_assert(sizeof(TVersionInfo) == 26 && offsetof(TVersionInfo, TvkTest32ExeDT) == 10);
static_assert(offsetof(TVersionInfo2, BuildDateTime) == 10);
static_assert(sizeof(TSystemInfo) == 69 && offsetof(TSystemInfo, ChannelOffset) == 63);
static_assert(sizeof(TFileListData) == 24 && offsetof(TFileListData, Size) == 14);
static_assert(sizeof(TFileTransferData) == 4);

} // namespace records::remote
