#pragma once

#include "engine/customer/vesk/station.h"
#include "platform/result.h"

// A kanban is begun, its tests run one after the other, and it is ended. Failures are for the operator to
// read.
namespace engine::customer::vesk {

inline constexpr char noKanbanName[] = "No-Kanban";

Result<void> StartLOT(Station &station, Kanban kanban);
Result<void> EndLOT(Station &station);

// While cells may be scanned and marked.
bool isLoading(const Station &station);

enum class Mark { Normal, Empty, Disabled };
Result<void> markChannels(Station &station, const std::vector<int> &channels, Mark mark);

// Starts every channel that holds a cell.
Result<void> StartTests(Station &station);

// Writes the summary, puts the data files into the kanban's folder and frees the channels. When the summary
// can't be written the channels only stop, and keep their results for the next attempt.
Result<void> FinishTest(Station &station);

QString LotDataFolder(const Station &station);

} // namespace engine::customer::vesk
