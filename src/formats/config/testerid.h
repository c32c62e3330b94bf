#pragma once

#include "platform/result.h"

namespace formats {

// Tester_ID.txt: who has the tester, and how it was delivered.
struct TesterIdentity {
    QString customer;
    QString series; // "System Type" in the file
    QString job;
    QString serial;
    QString software;    // the whole line
    QString description; // two lines: the titles of the table of channels, and its first row
};

// An older tester has the text in ReadMe.txt. Fails without either; what a text lacks is empty.
Result<TesterIdentity> readTesterIdentity(const QString &systemFolder);
// Refuses what couldn't be read back.
Result<void> writeTesterIdentity(const QString &systemFolder, const TesterIdentity &identity);
bool hasTesterIdentity(const QString &systemFolder);

// The first three characters of the customer's name, or three blanks where Tester_ID.txt names none.
QString customerInitials(const QString &systemFolder);

} // namespace formats
