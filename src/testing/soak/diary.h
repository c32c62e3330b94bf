#pragma once

#include <QString>

namespace soak {

// Seconds since the first call: the one time in which everything is noted.
double now();
void pause(double seconds);

struct Period {
    double from = 0, to = 0;
    double length() const { return to - from; }
    bool touches(const Period &other) const { return from <= other.to && other.from <= to; }
};

// A line on the standard error, behind the time. Any thread may call.
void tell(const QString &text);

} // namespace soak
