#pragma once

class QMenu;

namespace datamgmt {

class ChartWindow;

// "&Options": the settings of the chart and of its data files. The clicks on axes, legend and curves that
// lead to the same dialogs are connected too.
void addSettingsItems(ChartWindow &window, QMenu *menu);
void addMassItem(ChartWindow &window, QMenu *menu);
void addTableItem(ChartWindow &window, QMenu *menu);

} // namespace datamgmt
