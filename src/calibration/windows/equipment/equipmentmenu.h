#pragma once

#include "calibration/core/session.h"

class QMenu;
class QWidget;

namespace calibration {

// Asks for what the labels of meter and shunts say.
void scanEquipment(QWidget *parent, Session &session, const std::function<void()> &changed);

// `changed` refreshes the tabs. The menu's window lives as long as the program.
void addEquipmentActions(QMenu &options, Session &session, std::function<void()> changed);

} // namespace calibration
