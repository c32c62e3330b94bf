#pragma once

#include "engine/base/stores/remoteusers.h"

// Changes to the list of remote users. They act on the next request; StoreRemoteUsers keeps them.
// A failure is the sentence for the operator, and has changed nothing.
namespace engine::remote {

Result<void> checkUserId(const QString &user);
Result<void> addUser(const QString &user, const QString &password); // without access to any channel
// Whoever is logged in as that user has to log in again.
Result<void> changePassword(base::RemoteUser &user, const QString &password);

} // namespace engine::remote
