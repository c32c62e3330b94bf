#pragma once

#include "calibration/core/session.h"

class QMenu;
class QPushButton;

namespace calibration {

// The checks of slopes and offsets, and other tools that judge what is stored.
void addCheckActions(QMenu &options, Session &session);
QPushButton *makeOutliersButton(Session &session);
QPushButton *makeComparisonButton(Session &session);
QPushButton *makeTestLogButton(Session &session); // the consolidated log
QPushButton *makeTestSkipButton(Session &session);

} // namespace calibration
