#pragma once

#include "records/fields.h"

// What a user library is told about the system, the test and the channel. Texts are padded with zeros.
namespace records {

inline constexpr u16 userDllRevision = 263;

#pragma pack(push, 1)

struct UserDllSystemInfo {
    u16 Revision;
    i32 EngineVersion;
    Text8<256> SystemID, TrevikPath, SysPath;
};

struct UserDllHead {
    u16 Revision;
    i32 EngineVersion;
    i32 LibraryVersion; // the library's to fill, like its description
    Text8<80> Description;
};

// For libraries of the older interface.
struct UserDllTestInfo {
    UserDllHead Head;
    Text8<25> SystemID, TestName;
    Text8<255> TestComment;
    Text8<25> ProcName;
    Text8<80> ProcComment;
    DateTime Now;
    Text8<80> TrevikPath, SysPath, ProcPath, Listing;
    float CrateVal;
};

struct UserDllChannelInfo {
    UserDllHead Head;
    Text8<256> SystemID, TestName, TestComment, ProcName, ProcComment;
    DateTime Now;
    Text8<256> TrevikPath, SysPath, ProcPath, Listing;
    float CrateVal, Vrate, Prate, Rrate, Mass, Volume, Area;
};

#pragma pack(pop)

static_assert(sizeof(UserDllSystemInfo) == 774 && sizeof(UserDllHead) == 90);
static_assert(sizeof(UserDllTestInfo) == 832 && offsetof(UserDllTestInfo, TestComment) == 140);
static_assert(offsetof(UserDllTestInfo, Now) == 500 && offsetof(UserDllTestInfo, Listing) == 748);
static_assert(sizeof(UserDllChannelInfo) == 2430 && offsetof(UserDllChannelInfo, Now) == 1370);
static_assert(offsetof(UserDllChannelInfo, Listing) == 2146 && offsetof(UserDllChannelInfo, Mass) == 2418);

} // namespace records
