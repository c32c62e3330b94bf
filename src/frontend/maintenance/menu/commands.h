#pragma once

#include "platform/result.h"

class QWidget;

// The commands of the maintenance window that need no window of their own.
namespace frontend {

// Asks for the service password and for the boards.
void resetBoards();

// Asks for the printer.
void printCalibrationDates(QWidget *parent);

void showEventsLog();

// chData.cfg, Ext.cfg, combCh.cfg and the positions, as they are in memory.
Result<void> storeChannelTables();

} // namespace frontend
