#pragma once

#include "platform/result.h"

#include <QWidget>

namespace controls {

// `identifier` is "TvkTest32." and the name of the control's class, `name` becomes its object name.
Result<QWidget *> createControl(const QString &identifier, const QString &name, QWidget *parent = nullptr);

} // namespace controls
