#pragma once

#include "platform/result.h"

#include <optional>
#include <vector>

namespace formats {

// One kind of tray: where its cells sit, and the numbers printed on it. Columns and rows count from 1.
struct TrayLayout {
    static constexpr int maxSide = 256;

    quint16 columns = 0, rows = 0;
    std::optional<int> combined; // channels of a cell; a file without this line is incomplete
    bool hasVersion = true;
    bool isCutOff = false; // the last cell of a row has no comma behind it and is left out
    // Row by row: the cell's number, which is its channel's place in the tray; 0 where no cell sits.
    std::vector<quint16> cells;
    std::vector<quint16> scramble; // the number printed at the same place; empty without a scramble table

    quint16 cellAt(int column, int row) const;
    quint16 scrambleAt(int column, int row) const; // the cell's number without a scramble table
    int cellCount() const;
};

inline constexpr std::array combinedCounts{1, 2, 4, 8, 16, 32};

QString trayLayoutFolder(const QString &systemFolder);
// A layout goes by its bare name, without folder and extension.
QString trayLayoutPath(const QString &systemFolder, const QString &name);

Result<TrayLayout> decodeTrayLayout(QByteArrayView content);
Result<TrayLayout> readTrayLayout(const QString &path);
QByteArray encodeTrayLayout(const TrayLayout &layout);

// Whether the numbers but for 0 are 1 to their count, each once. A layout that is saved must have such cells
// and such a scramble table; one that is read may be older than this rule.
bool isNumberedThrough(std::vector<quint16> numbers);

// 0 for a layout that can't be read.
quint16 GetLayoutChannels(const QString &systemFolder, const QString &name);
// The channels of a cell less one: 0 for a tray whose cells have one channel each.
quint16 GetCombined(const QString &systemFolder, const QString &name);

// The lists as a formation file keeps them: all rows one behind the other, "SCRAMBLE" between the two.
QString layoutText(const TrayLayout &layout);
Result<TrayLayout> layoutOfText(QStringView text, quint16 columns, quint16 rows);

} // namespace formats
