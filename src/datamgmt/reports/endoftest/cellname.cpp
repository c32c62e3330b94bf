/*
 * Splits a data file's name into a cell's place or channel, depending on whether three positive
 * numbers follow its first point.
 */
#include "datamgmt/reports/endoftest/cellname.h"

#include "platform/files/paths.h"

namespace datamgmt {

CellName::CellName(const QString &path)
{
    const QString file = platform::fileNameOf(path);
    // toInt gives 0 for text and for a missing field alike.
    const auto number = [&](int field) { return file.section('.', field, field).toInt(); };
    if (number(1) > 0 && number(2) > 0 && number(3) > 0) {
        name = file.section('.', 0, 0);
        rack = number(1);
        block = number(2);
        place = number(3);
    } else { // only the last point begins the extension
        name = platform::baseNameOf(path);
        channel = platform::extensionOf(path).mid(1).toInt();
    }
}

} // namespace datamgmt
