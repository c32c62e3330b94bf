#include "labels/trayloader/core/trayplaces.h"

#include "formats/formation/traylayout.h"

#include <algorithm>

namespace trayloader {
namespace {

TrayPlaces emptyPlaces(int columns, int rows)
{
    return {.columns = columns, .rows = rows, .cells = std::vector<CellData>(size_t(columns * rows))};
}

// Numbered upwards in each column. The one in the middle lacks its two corners.
TrayPlaces roundCells()
{
    constexpr int middle = 6;
    TrayPlaces places = emptyPlaces(13, 10);
    for (int column = 0; column < places.columns; ++column) {
        for (int row = 0; row < places.rows; ++row) {
            int &number = places.at(column, row).CellNum;
            if (column < middle)
                number = 10 * column + 10 - row;
            else if (column > middle)
                number = 10 * column + 8 - row;
            else if (row > 0 && row < places.rows - 1)
                number = 69 - row;
        }
    }
    return places;
}

TrayPlaces flatPacks()
{
    TrayPlaces places = emptyPlaces(8, 1);
    for (int column = 0; column < places.columns; ++column)
        places.at(column, 0).CellNum = column + 1;
    return places;
}

} // namespace

bool TrayPlaces::isCell(int number) const
{
    return (number - 1) % combined == 0;
}

int TrayPlaces::placeOf(int CellNum) const
{
    const auto found = std::ranges::find(cells, CellNum, &CellData::CellNum);
    return found == cells.end() ? -1 : int(found - cells.begin());
}

int TrayPlaces::nextCell() const
{
    int next = 1;
    for (const CellData &cell : cells) {
        if (!cell.CellName.isEmpty())
            next = std::max(next, cell.CellNum + combined);
    }
    return next;
}

int TrayPlaces::firstFree(int above) const
{
    int first = -1;
    for (int place = 0; const CellData &cell : cells) {
        if (cell.CellNum > above && cell.CellName.isEmpty()
            && (first < 0 || cell.CellNum < cells[size_t(first)].CellNum))
            first = place;
        ++place;
    }
    return first;
}

Result<TrayPlaces> trayPlaces(const SystemSettings &settings)
{
    if (settings.TrayLayout == RoundCells128)
        return roundCells();
    if (settings.TrayLayout == FlatPacks8)
        return flatPacks();
    const Result<formats::TrayLayout> layout = formats::readTrayLayout(settings.TrayLayoutFN);
    if (!layout)
        return failure(layout.error());
    if (layout->isCutOff) // the barcode of the cell that it lacks would replace another one
        return failure(QString("The tray layout file %1 is damaged: a row ends without a comma.")
                           .arg(settings.TrayLayoutFN));
    TrayPlaces places = emptyPlaces(layout->columns, layout->rows);
    places.combined = std::max(layout->combined.value_or(1), 1);
    for (size_t place = 0; place < std::min(places.cells.size(), layout->cells.size()); ++place) {
        if (!places.isCell(layout->cells[place]))
            continue;
        places.cells[place].CellNum = layout->cells[place];
        if (place < layout->scramble.size())
            places.cells[place].printedNumber = layout->scramble[place];
    }
    return places;
}

} // namespace trayloader
