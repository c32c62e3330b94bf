#pragma once

#include <QString>

namespace problemreport {

// A configuration file as it may leave the laboratory: without the values of passwords and keys. All else
// stays byte for byte, since the file may be damaged, and that is what the report is about.
bool mayHoldSecrets(const QString &path);
QByteArray withoutSecrets(const QByteArray &content);

// The tester's users with their passwords, or the plain copy that an older version may have left.
bool isUsersFile(const QString &name);

} // namespace problemreport
