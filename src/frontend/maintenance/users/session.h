#pragma once

#include "records/rights.h"

#include <QString>

namespace frontend {

struct Session {
    QString CurrentUserName;
    qint64 LastActivityTime = 0; // platform::tick64 of the last check that succeeded
    bool isAsking = false;       // for name and password
};

Session &session();

// Empty once the session has run out. Where none lasts, whoever logged in last.
QString loggedInUser();

// Of the user whom the last check admitted; all of them while the protection is off.
records::RightFlags admittedRights();

} // namespace frontend
