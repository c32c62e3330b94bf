#pragma once

#include "editors/canprofile/core/signalrows.h"
#include "platform/result.h"

namespace canedit {

struct Profile {
    QString description;
    SignalRows rows;
    int missing = 0; // of the rows that the file promises; they have the defaults
};

// With the values that the tester takes for what a signal leaves out.
Result<Profile> readProfile(const QString &path);
// With the rows up to the profile's end.
QByteArray profileContent(const QString &fileName, const Profile &profile);
Result<void> writeProfile(const QString &path, const Profile &profile);

QString fileNameOf(const QString &path);

} // namespace canedit
