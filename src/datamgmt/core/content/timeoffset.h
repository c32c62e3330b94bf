#pragma once

#include <QString>

#include <optional>

// The shift of a file's test times, as the user reads and types it.
namespace datamgmt {

QString timeOffsetText(float seconds); // "90.0 s"

// A number alone is seconds; the unit may be us, ms, s, m or min, h or d. Nothing for any other text.
std::optional<float> readTimeOffset(const QString &text);

} // namespace datamgmt
