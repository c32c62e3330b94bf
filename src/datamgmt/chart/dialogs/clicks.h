#pragma once

namespace datamgmt {

class ChartWindow;

// The dialogs and answers that a click on an axis, the legend or a curve asks for.
void followClicks(ChartWindow &window);

void Yaxis1Click(ChartWindow &window); // "A&xes and titles"

} // namespace datamgmt
