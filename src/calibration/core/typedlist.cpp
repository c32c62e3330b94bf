#include "calibration/core/typedlist.h"

#include "formats/rangelist.h"

#include <QRegularExpression>

namespace calibration {

Result<std::vector<int>> listedIn(const QString &list, int first, int count)
{
    static const QRegularExpression unclear("[0-9][^0-9,-]+[0-9]");
    if (list.contains(unclear))
        return failure(
            QString("\"%1\" is not clear. Put a comma between two numbers, or \"-\" between the first "
                    "and the last of a range, such as 1-4,9.")
                .arg(list));
    std::vector<int> indices;
    for (int index = 0; index < count; ++index) {
        if (formats::rangeHolds(list.toLatin1(), first + index))
            indices.push_back(index);
    }
    return indices;
}

} // namespace calibration
