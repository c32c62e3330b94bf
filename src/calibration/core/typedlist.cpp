/*
 * Tries each number from `first` on against the checked list: "1-4,9" with first 1 and count 8
 * gives 0 to 3, as 9 lies beyond.
 */
#include "calibration/core/typedlist.h"

#include "formats/rangelist.h"
#include "formats/typedlist.h"

namespace calibration {

Result<std::vector<int>> listedIn(const QString &list, int first, int count)
{
    return formats::checkTypedList(list).map([&] {
        std::vector<int> indices;
        for (int index = 0; index < count; ++index) {
            if (formats::rangeHolds(list.toLatin1(), first + index))
                indices.push_back(index);
        }
        return indices;
    });
}

} // namespace calibration
