#pragma once

#include "records/numbers.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstring>
#include <type_traits>

// The message of the remote-control protocol, as the engine's server and its clients exchange it.
// The payloads are in the headers beside this one; their offsets count from the first payload byte.
namespace records::remote {

inline constexpr u16 defaultUdpPort = 57550;
inline constexpr u16 defaultTcpPort = 57560;
inline constexpr u16 defaultJsonPort = 57570;

inline constexpr int headerSize = 8;
inline constexpr int payloadSize = 3840;
inline constexpr int echoSize = 512; // of a reply whose request sets no length
inline constexpr u16 allChannels = 0xFFFF;
inline constexpr int maxChannelsInRange = 128;

using UnixTime = i64; // seconds since 1970 on the tester's wall clock, without a time zone

inline constexpr DateTime unixEpoch = 25569;
inline constexpr double secondsPerDay = 86400;

// 0 stays 0: no date.
inline UnixTime toUnixTime(DateTime moment)
{
    return moment == 0 ? 0 : std::llround((moment - unixEpoch) * secondsPerDay);
}

constexpr DateTime fromUnixTime(UnixTime seconds)
{
    return unixEpoch + double(seconds) / secondsPerDay;
}

enum class Group : u16 {
    Link = 0,
    System = 1,
    ChannelInfo = 3,
    ChannelStatus = 4,
    SystemCommand = 5,
    ChannelCommand = 6,
    SmartBattery = 7,
    Session = 8,
};

constexpr u32 requestNumber(u16 dataType, u16 subType)
{
    return u32(dataType) << 16 | subType;
}

// `DataType` and `SubType` as one number.
enum class Request : u32 {
    Echo = requestNumber(0, 0),
    NotLoggedIn = requestNumber(0, 0xFFFF), // only a reply

    VersionInfo = requestNumber(1, 1),
    SystemInfo,
    ProcedureExists,
    TestNameExists,
    FileListing,
    FileSend,
    FileGet,

    ChannelSpecs = requestNumber(3, 1),
    CalibrationDates,

    StatusFlags = requestNumber(4, 1),
    Voltages,
    Currents,
    AuxValues,
    AuxUnits,
    FixedNames,
    ChannelStatus,
    Variables,
    TestTimes,
    EndStatus,
    Names,
    StepInfo,
    BulkStatus,
    RemainingLoops,
    DigitalInputs = requestNumber(4, 30),
    VariablesNextGen = requestNumber(4, 108), // of a server with API version 2

    SetGlobalFlags = requestNumber(5, 1),

    Select = requestNumber(6, 1),
    StartTest,
    Suspend,
    Resume,
    Reset,
    Archive,
    StartDirectMode,
    SetDirectOutput,
    SetVariable,
    SetSafetyLimits,
    CheckStart,
    NextEventText,
    Restart,
    SetStartData,
    SetWaveformLimits,

    SmbInfo = requestNumber(7, 1),
    SmbStopScanning,
    SmbStartScanning,
    SmbReadWord,
    SmbScanList,
    SmbRawData,
    SmbHeaderScanList,
    SmbHeaderRawData,
    SmbWriteBytes,
    SmbGenericWrite,
    SmbGenericRead,
    SmbGenericReadData,
    SmbReadHeader,
    SmbGetSetup,
    SmbSetSetup,
    SmbReadEntry = requestNumber(7, 20),
    SmbWriteEntry,
    SmbClearList,
    SmbSaveList,
    SmbRefreshList,

    LogIn = requestNumber(8, 1),
    LogOut,
};

constexpr Group groupOf(Request request)
{
    return Group(u32(request) >> 16);
}

constexpr u16 subTypeOf(Request request)
{
    return u16(request);
}

struct TUDPData {
    u16 DataType = 0;
    u16 SubType = 0;
    u16 Chan = 0; // from 0
    u16 Len = 0;  // bytes of payload or channels, by request; never to be trusted
    std::array<char, payloadSize> Data{};

    Request request() const { return Request(requestNumber(DataType, SubType)); }

    // The record or number at `offset` of the payload. What lies outside the payload reads as zero.
    template<typename T>
    T get(std::size_t offset = 0) const
    {
        static_assert(std::is_trivially_copyable_v<T>);
        std::array<char, sizeof(T)> bytes{};
        if (offset < Data.size())
            std::copy_n(Data.data() + offset, std::min(sizeof(T), Data.size() - offset), bytes.data());
        T value;
        std::memcpy(static_cast<void *>(&value), bytes.data(), sizeof(T));
        return value;
    }

    // What would lie outside the payload is dropped.
    template<typename T>
    void put(const T &value, std::size_t offset = 0)
    {
        static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
        if (offset < Data.size())
            std::memcpy(Data.data() + offset, &value, std::min(sizeof(T), Data.size() - offset));
    }
};

constexpr TUDPData message(Request request, u16 channel = 0, u16 length = 0)
{
    return {.DataType = u16(groupOf(request)), .SubType = subTypeOf(request), .Chan = channel, .Len = length};
}

static_assert(sizeof(TUDPData) == 3848 && offsetof(TUDPData, Data) == headerSize);
static_assert(subTypeOf(Request::FileGet) == 7 && subTypeOf(Request::RemainingLoops) == 14);
static_assert(subTypeOf(Request::SetWaveformLimits) == 15 && subTypeOf(Request::SmbSetSetup) == 15);
static_assert(subTypeOf(Request::SmbRefreshList) == 24);

} // namespace records::remote
