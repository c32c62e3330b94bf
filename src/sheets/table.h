#pragma once

#include "platform/texts/numbers.h"

#include <functional>
#include <variant>
#include <vector>

namespace sheets {

// What a program writes for other programs, in whatever format. Cells are made when they are needed; any
// thread may ask.
struct Table {
    using Cell = std::variant<std::monostate, double, QString>; // empty, a number, a text
    struct Column {
        QString name;
        std::function<Cell(size_t row)> cell;
        QString format; // of its numbers, such as "0.000"; empty: all their digits
    };

    std::vector<Column> columns;
    size_t rowCount = 0;
    bool hasHeader = true; // the first line has the names of the columns

    size_t lineCount() const { return rowCount + (hasHeader ? 1 : 0); }
    Cell cell(size_t line, size_t column) const
    {
        if (hasHeader && line == 0)
            return columns[column].name;
        return columns[column].cell(line - (hasHeader ? 1 : 0));
    }
    QString numberText(size_t column, double value) const
    {
        const QString &format = columns[column].format;
        return format.isEmpty() ? platform::formatGeneral(value) : platform::formatMask(format, value);
    }
    double shownNumber(size_t column, double value) const
    {
        return columns[column].format.isEmpty() ? value : numberText(column, value).toDouble();
    }
};

// Hears the share that is done; when it says no, the saving ends and leaves a former file as it was.
using GoOn = std::function<bool(double done)>;

} // namespace sheets
