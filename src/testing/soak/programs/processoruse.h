#pragma once

#include "testing/soak/diary.h"

#include <QFile>

#include <vector>

namespace soak {

// Tells when a thread ran and when it could have run but found no processor free, on a machine that others
// use too.
class ProcessorUse
{
public:
    explicit ProcessorUse(const QString &thread); // its folder below /proc

    // Since the last call; each is taken to have ended just now.
    struct Times {
        Period worked, waited;
    };
    Times take();

private:
    struct Totals {
        qint64 worked = 0, waited = 0; // ns
    };
    Totals read();

    QFile m_file;
    Totals m_last;
};

// Sorted, and what overlaps made one.
std::vector<Period> merged(std::vector<Period> periods);
// How much of `period` lies in the merged ones.
double shareIn(const std::vector<Period> &periods, const Period &period);

} // namespace soak
