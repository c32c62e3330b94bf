#pragma once

#include "frontend/maintenance/users/loginform.h"
#include "frontend/maintenance/users/usersfile.h"

// What an administrator can do to the users: each gives the list to store, or its refusal.
namespace frontend {

Result<UserData> withUserAdded(UserData data, const Login &login);
Result<UserData> withUserRemoved(UserData data, const QString &name);
// An empty password keeps the stored one.
Result<UserData> withUserSaved(UserData data, const UserRecord &edited);

// The range of a user's channels by the numbers that the main window shows, and back to the one that is
// stored.
QString shownChannels(const QString &stored);
QString storedChannels(const QString &shown);
// Of a list that somebody has typed: whether it is clear, and names a channel.
Result<void> checkTypedChannels(const QString &shown);

// Asks for the first administrator, and says what is wrong with the answers. Whether there is a user now.
bool setUpFirstAdmin();

} // namespace frontend
