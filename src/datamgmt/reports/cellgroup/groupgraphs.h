#pragma once

namespace datamgmt {

struct GroupReport;
class GroupSheet;

// The discharge of the median cell down to each cut-off voltage, and all cells over time, capacity, energy
// and specific capacity.
void drawGroupGraphs(const GroupReport &report, GroupSheet &sheet);

} // namespace datamgmt
