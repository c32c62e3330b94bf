#pragma once

#include <QString>

namespace engine::remote {

// What is kept in a password's place. Its form is fixed by the settings files that exist.
QString MakePasswordKey(const QString &user, const QString &password);

// Of a user ID or a password.
bool IsValidCredential(const QString &text);

} // namespace engine::remote
