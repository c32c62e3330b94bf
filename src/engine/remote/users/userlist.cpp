/*
 * Checks and applies changes to the shared user list in memory. A new user is completed as a local
 * copy and joins the list only after all checks have passed.
 */
#include "engine/remote/users/userlist.h"

#include "engine/base/state/shared.h"
#include "engine/remote/users/credentials.h"

namespace engine::remote {

using base::RemoteUser;

Result<void> checkUserId(const QString &user)
{
    if (!IsValidCredential(user))
        return failure("The entered user ID contains invalid characters or is too short.");
    return {};
}

Result<void> addUser(const QString &user, const QString &password)
{
    RemoteUser added{.UserID = user};
    // One entry for each channel, so that access can be indexed by channel.
    added.access.resize(std::size_t(base::channelCount()));
    if (const Result<void> valid =
            checkUserId(user).and_then([&] { return changePassword(added, password); });
        !valid)
        return valid;
    auto &users = base::remoteUsers().users;
    // Case is ignored because LogInUser ignores it: "Anna" and "ANNA" would be one user there.
    if (std::ranges::any_of(users,
                            [&](const RemoteUser &each) { return each.UserID.toUpper() == user.toUpper(); }))
        return failure("User ID already exists.");
    users.push_back(added);
    return {};
}

Result<void> changePassword(RemoteUser &user, const QString &password)
{
    if (!IsValidCredential(password))
        return failure("The entered password contains invalid characters or is too short.");
    // The ID is part of the key, so UserID has to be set before this, as addUser() does.
    user.PasswordKey = MakePasswordKey(user.UserID, password);
    user.session.reset();
    return {};
}

} // namespace engine::remote
