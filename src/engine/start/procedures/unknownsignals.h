#pragma once

#include <QString>

namespace engine::start {

// Tells the operator which steps, also of called procedures, are to end on a CAN signal that the profile of
// the position lacks: they never end by it. `CANpos` counts from 0; -1 for none.
void tellUnknownSignals(const QString &name, const QByteArray &procedure, int CANpos);

} // namespace engine::start
