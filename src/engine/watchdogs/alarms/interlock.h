#pragma once

#include "engine/base/unit.h"

#include <QString>

// The alarm of the door interlock and the smoke detector. The board link has suspended the tests by then.
namespace engine::watchdogs {

Unit &interlockUnit();

void raiseAlarm(const QString &text); // a window that is still open gets a further line
bool isAlarmUnacknowledged();
void showDoorCountdown(const QString &text);

// The operator's two answers.
void acknowledgeAlarm();
void shutDownAfterAlarm();

} // namespace engine::watchdogs
