#pragma once

#include "frontend/startup/files/restartpoint.h"
#include "records/numbers.h"

namespace frontend::start {

struct ListedRecord : RecordValues {
    int number = 0;
    float current = 0, voltage = 0;
    QString modeLetters;
    records::DateTime time = 0;
};

// The last `count` data points of the file's last section, oldest first, and never that section's first.
// Reads from the end, whatever the file's size.
Result<std::vector<ListedRecord>> readLastRecords(const QString &path, int count);

} // namespace frontend::start
