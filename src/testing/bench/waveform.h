#pragma once

#include "testing/bench/bench.h"

namespace test {

// `count` equal level lines; `columns` has "|" where the file has a tab.
inline QByteArray levels(QByteArray columns, int count = 1)
{
    return (columns.replace('|', '\t') + "\r\n").repeated(count);
}

// Charges for 0.1 s each, level n (from 1) with n times 10 mA.
inline QByteArray staircase(int count)
{
    QByteArray body;
    for (int level = 1; level <= count; ++level)
        body += levels("C|I|" + QByteArray::number(level / 100.0) + "|||0.1||||T|1|4");
    return body;
}

inline QString putWaveform(const QString &name, QByteArrayView content)
{
    return putFile(Bench::rootPath + "\\Waveforms\\" + name + ".QWF", content);
}

} // namespace test
