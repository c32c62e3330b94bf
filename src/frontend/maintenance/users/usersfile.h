#pragma once

#include "platform/result.h"
#include "records/rights.h"

#include <vector>

// The users of the tester program, and their file Perm.dat.
namespace frontend {

struct UserRecord {
    QString UserName;
    QString Password;         // hashed, or plain as in an older file
    QString Channels = "all"; // a range text, counted from 1
    records::RightFlags Rights = 0;

    bool has(records::Right right) const { return Rights & records::flagOf(right); }
    bool isAdministrator() const { return has(records::Right::UserAdministration); }
    bool operator==(const UserRecord &) const = default;
};

struct UserData {
    bool PasswordProtection = false;
    qint16 AutoLogoffSeconds = 0;
    std::vector<UserRecord> Users;

    const UserRecord *find(const QString &name) const;
    UserRecord *find(const QString &name);
    int administratorCount() const;
    bool operator==(const UserData &) const = default;
};

const UserData &userData();

// Why a Perm.dat that exists could not be read. Such a file admits nobody and is never written over.
const std::optional<QString> &usersFileFault();

// Hashes the plain passwords, and turns the protection off, with a message, when no administrator is left.
// Only what has been written becomes userData().
Result<void> StoreUserData(UserData data);

// Does nothing when there are users.
Result<void> AddFirstAdmin(const QString &name, const QString &password);

} // namespace frontend
