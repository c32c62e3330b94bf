#pragma once

namespace datamgmt {

class ChartWindow;

// "Export this chart as Data".
void exportData(ChartWindow &window);

} // namespace datamgmt
