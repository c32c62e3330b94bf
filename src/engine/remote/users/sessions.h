#pragma once

#include "engine/base/stores/remoteusers.h"
#include "records/remote/message.h"

// Who is logged in, and what they may do. A user has one session, and so has a client.
namespace engine::remote {

using base::ChannelAccess;
using Client = base::RemoteClient;

bool LogInUser(const Client &client, const QString &user, const QString &password);
// False without a session.
bool LogOutUser(const Client &client);
// Ends a session that has timed out, and prolongs any other.
bool CheckUserSession(const Client &client);

// Full wherever no lock applies.
ChannelAccess UserLockAccess(records::remote::Request request, int channel, const Client &client);

} // namespace engine::remote
