#pragma once

#include "engine/base/state/checked.h"
#include "engine/base/unit.h"
#include "platform/result.h"

#include <optional>

// Who may use the remote-control server: TvkNetSettings.ini.
namespace engine::base {

enum class ChannelAccess : quint8 { None = 0, ReadOnly = 1, Full = 2 };

struct RemoteClient {
    enum Transport { Udp = 1, Tcp, Json };

    Transport transport = Udp;
    QString Address;
    QString Port;

    bool operator==(const RemoteClient &) const = default;
};

struct RemoteUser {
    QString UserID;
    QString PasswordKey;
    Array<ChannelAccess> access; // one a channel

    // The lists as the file had them; they are stored unchanged while LockChannelByUser is off.
    QString fullAccessText;
    QString readOnlyText;

    std::optional<RemoteClient> session; // who is logged in as this user
    quint64 LastActivity = 0;            // of GetTickCount64ms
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
