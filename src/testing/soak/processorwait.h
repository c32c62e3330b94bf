#pragma once

#include "testing/soak/diary.h"

#include <QFile>

#include <optional>
#include <vector>

namespace soak {

// Tells when a thread could have run but found no processor free, on a machine that others use too.
class ProcessorWait
{
public:
    explicit ProcessorWait(const QString &thread); // its folder below /proc

    // Such a wait since the last call; it is taken to have ended just now.
    std::optional<Period> take();

private:
    std::optional<qint64> total(); // ns

    QFile m_file;
    qint64 m_last = 0;
};

// Sorted, and what overlaps made one.
std::vector<Period> merged(std::vector<Period> periods);
// How much of `period` lies in the merged ones.
double shareIn(const std::vector<Period> &periods, const Period &period);

} // namespace soak
