#pragma once

class QMenu;

namespace datamgmt {

class ChartWindow;

// "&File": what prints one chart.
void addPrintItems(ChartWindow &window, QMenu *menu);

} // namespace datamgmt
