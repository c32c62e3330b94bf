#pragma once

#include "engine/base/state/checked.h"
#include "engine/base/unit.h"
#include "platform/datetime.h"
#include "platform/result.h"

// Who may use the remote-control server: TvkNetSettings.ini.
namespace engine::base {

enum class ChannelAccess : quint8 { None = 0, ReadOnly = 1, Full = 2 };

struct RemoteUser {
    QString UserID;
    QString PasswordKey;
    Array<ChannelAccess> access; // one a channel

    // The lists as the file had them; they are stored unchanged while LockChannelByUser is off.
    QString fullAccessText;
    QString readOnlyText;

    std::array<QString, 2> sessionTexts;
    platform::DateTime sessionTime = 0;
    bool loggedIn = false;
};

struct RemoteUsers {
    bool UseAuthentication = false;
    double TvkNetAuthenticationTimeOut = 0; // in days
    bool LockChannelByUser = false;
    Array<RemoteUser> users;
    bool unreadable = false; // the load failed: nobody can log in, and no store touches the file
};

Unit &remoteUsersUnit();
RemoteUsers &remoteUsers();

Result<void> LoadRemoteUsers();
Result<void> StoreRemoteUsers();

} // namespace engine::base
