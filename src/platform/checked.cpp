/*
 * Builds the exception for an index that is out of range.
 */
#include "platform/checked.h"

#include <stdexcept>
#include <string>

namespace platform {

void throwBadIndex(qsizetype index, qsizetype size)
{
    // An empty container has no valid range to quote; the text below would say "0 to -1".
    if (size == 0)
        throw std::out_of_range("An array or variable was used that InitializeVars has not set up.");
    throw std::out_of_range("Index " + std::to_string(index) + " lies outside 0 to "
                            + std::to_string(size - 1) + ".");
}

} // namespace platform
