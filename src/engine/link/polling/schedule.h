#pragma once

#include "engine/base/unit.h"

#include <QtGlobal>

#include <optional>

// Which board is polled when.
namespace engine::link {

Unit &scheduleUnit();

// The next board after `board` whose poll is due; that counts as its turn.
std::optional<int> NewNextBoard(int board);
// The boards whose turn comes behind `board`, as things are now.
std::vector<int> boardsDueBehind(int board);
// When the next pass is due, by platform::counter().
qint64 nextDueMoment();

// Whether a poll would disturb what the board is doing.
bool mustBeLeftAlone(int board);

// While a channel board measures a pulse resistance only channel boards are polled.
void noteResistanceMeasurement(bool inProgress);

// Whether the analyzer on the EDA board is being loaded, which leaves no room for firmware downloads.
bool isAnalyzerBusy();
// While the analyzer's driver polls the EDA board, nobody else takes its replies away or waits for them.
void setEdaBoardDriven(bool driven);

} // namespace engine::link
