#pragma once

class QMenu;

namespace datamgmt {

class ChartWindow;

// "&Options": what puts texts and lines on the chart. The right clicks that change them are connected too.
void addPlacingItems(ChartWindow &window, QMenu *menu);

} // namespace datamgmt
