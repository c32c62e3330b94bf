/*
 * Words the notice about a shared temperature sensor and decides whether a channel may use an
 * input, asking the operator only where the assignment speaks against it.
 */
#include "metrology/temperaturesensor.h"

#include "platform/messages.h"
#include "platform/texts/namedbynumber.h"

#include <algorithm>

namespace metrology {

QString tellOfSharedSensor(int input, const std::vector<qint64> &channels)
{
    return channels.empty() ? QString()
                            : QString("With these limits auxiliary input %1 also watches %2, although it may "
                                      "lie on another cell.")
                                  .arg(input)
                                  .arg(platform::namedByNumber("channel", channels));
}

bool mayWatch(int input, qint64 channel, const std::vector<qint64> &assignedTo)
{
    // The order matters: the question appears only when the input has assignments and this channel
    // is not among them. Otherwise the answer is true without a dialog.
    return assignedTo.empty() || std::ranges::count(assignedTo, channel) != 0
           || platform::confirmCarefully(
               QString("Auxiliary input %1 is assigned to %2. Is it to watch channel %3?")
                   .arg(input)
                   .arg(platform::namedByNumber("channel", assignedTo))
                   .arg(channel));
}

} // namespace metrology
