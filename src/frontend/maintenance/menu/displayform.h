#pragma once

class QWidget;

namespace frontend {

// Shows `DisplayForm` and, after OK, stores the units of the status displays.
void editDisplayUnits(QWidget *parent);

} // namespace frontend
