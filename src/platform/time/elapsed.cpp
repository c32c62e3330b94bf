#include "platform/time/elapsed.h"

#include "platform/time/datetime.h"

namespace platform {

qint64 msSince(DateTime moment)
{
    constexpr int hour = 3600;
    const QDateTime then(dateOf(moment), timeOf(moment)), now = QDateTime::currentDateTime();
    // When the clock is put back, an hour comes twice: the later one that has been is meant.
    for (const int shift : {hour, 0, -hour}) {
        const QDateTime each = then.addSecs(shift);
        if (each.time() == then.time() && each <= now)
            return each.msecsTo(now);
    }
    return then.msecsTo(now);
}

} // namespace platform
