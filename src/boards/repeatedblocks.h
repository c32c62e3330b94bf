#pragma once

#include "platform/bytes.h"
#include "records/devices/r950.h"

#include <algorithm>
#include <vector>

namespace boards {

// Whatever a boot loader sends acknowledges the present block, except a second reply to one that was
// repeated: that would hide the loss of the present one.
class RepeatedBlocks
{
public:
    void add(quint16 sequence, int repeats) { m_stillOwed.insert(m_stillOwed.end(), repeats, sequence); }

    bool takeLate(QByteArrayView reply, quint16 present)
    {
        const quint16 sequence = platform::valueAt<records::TCPDU>(reply).Control_seq;
        const auto owed = std::ranges::find(m_stillOwed, sequence);
        if (owed == m_stillOwed.end() || sequence == present)
            return false;
        m_stillOwed.erase(owed);
        return true;
    }

private:
    std::vector<quint16> m_stillOwed;
};

} // namespace boards
