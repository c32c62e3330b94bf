#pragma once

#include "frontend/maintenance/users/loginform.h"
#include "frontend/maintenance/users/usersfile.h"

// What an administrator can do to the users: each gives the list to store, or its refusal.
namespace frontend {

Result<UserData> withUserAdded(UserData data, const Login &login);
Result<UserData> withUserRemoved(UserData data, const QString &name);
// An empty password keeps the stored one.
Result<UserData> withUserSaved(UserData data, const UserRecord &edited);

// Asks for the first administrator, and says what is wrong with the answers. Whether there is a user now.
bool setUpFirstAdmin();

} // namespace frontend
