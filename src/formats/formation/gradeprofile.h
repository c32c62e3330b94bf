#pragma once

#include "platform/result.h"

#include <vector>

namespace formats {

// By the capacity that a cell reached in one step it gets its grade, 1 for the best.
struct GradeProfile {
    QString description;
    std::vector<double> limits; // ampere-hours, in descending order; that of grade 1 comes first
};

// "Incorrect file type or version" for a file that is none.
Result<GradeProfile> readGradeProfile(const QString &path);
// The description alone; empty for a file that is no grade profile.
Result<QString> ReadGradeComment(const QString &FileName);

QByteArray encodeGradeProfile(const GradeProfile &profile);
// What the file held before stays in its ".BAK".
Result<void> saveGradeProfile(const QString &path, const GradeProfile &profile);

} // namespace formats
