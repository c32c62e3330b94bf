#pragma once

class QMenu;

namespace datamgmt {

class ChartWindow;

// "&File": what saves one chart as a picture, and its numbers.
void addSavingItems(ChartWindow &window, QMenu *menu);
// And what prints it.
void addPrintItems(ChartWindow &window, QMenu *menu);

} // namespace datamgmt
