/*
 * Ties clients to users through the session field in the shared user list, which is searched by
 * client on every request. Logging in sets the field, CheckUserSession renews or clears it, and
 * UserLockAccess reads the channel rights of the user found.
 */
#include "engine/remote/users/sessions.h"

#include "engine/base/timing/clocks.h"
#include "engine/remote/users/credentials.h"
#include "platform/oneof.h"

namespace engine::remote {
namespace {

using namespace records::remote;
using base::RemoteUser;

RemoteUser *userAt(const Client &client)
{
    auto &users = base::remoteUsers().users;
    // A user without a session matches no client. The pointer returned is into the list, so it
    // holds only until the list changes.
    const auto found = std::ranges::find(users, client, &RemoteUser::session);
    return found == users.end() ? nullptr : &*found;
}

bool NeedsChannelLock(Request request)
{
    using enum Group;
    // StatusFlags stays open to everyone, whatever its group.
    return platform::isOneOf(groupOf(request), ChannelInfo, ChannelStatus, ChannelCommand, SmartBattery)
           && request != Request::StatusFlags;
}

} // namespace

bool LogInUser(const Client &client, const QString &user, const QString &password)
{
    const QString key = MakePasswordKey(user, password);
    auto &users = base::remoteUsers().users;
    const auto found = std::ranges::find_if(users, [&](const RemoteUser &each) {
        return each.UserID.toLower() == user.toLower() && each.PasswordKey == key;
    });
    if (found == users.end())
        return false;
    // Has to come before the assignment: a client logging in again as the same user would
    // otherwise lose its new session.
    LogOutUser(client);
    found->session = client;
    found->LastActivity = base::GetTickCount64ms();
    return true;
}

bool LogOutUser(const Client &client)
{
    RemoteUser *user = userAt(client);
    if (user)
        user->session.reset();
    return user;
}

bool CheckUserSession(const Client &client)
{
    RemoteUser *user = userAt(client);
    if (!user)
        return false;
    const quint64 now = base::GetTickCount64ms();
    // Takes the old time and stores the new one in one step. The limit is in days, so 900000 idle
    // ms become 900 s and then about 0.0104 days.
    const double idleDays = double(now - std::exchange(user->LastActivity, now)) / 1000 / secondsPerDay;
    if (idleDays > base::remoteUsers().TvkNetAuthenticationTimeOut)
        user->session.reset();
    return user->session.has_value();
}

ChannelAccess UserLockAccess(Request request, int channel, const Client &client)
{
    const base::RemoteUsers &settings = base::remoteUsers();
    if (!settings.UseAuthentication || !settings.LockChannelByUser || !NeedsChannelLock(request)
        || channel == allChannels)
        return ChannelAccess::Full;
    const RemoteUser *user = userAt(client);
    // A client without a session, or a channel outside the user's list, gets no access.
    return user && user->access.has(channel) ? user->access[channel] : ChannelAccess::None;
}

} // namespace engine::remote
