#pragma once

#include "calibration/core/session.h"

class QMenu;

namespace calibration {

// `settingsChanged` shows them anew in all tabs. The menu's window lives as long as the program.
void addEquipmentActions(QMenu &options, Session &session, std::function<void()> settingsChanged);

} // namespace calibration
