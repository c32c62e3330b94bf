#pragma once

#include "printing/canvas/style.h"
#include "procedure_editor/core/config/gridsettings.h"

#include <QFont>

namespace editor {

QFont screenFont(const FontSetting &font);
QColor colorOf(const FontSetting &font);
printing::TFont printerFont(const FontSetting &font);

// `loopLevel` is 0 outside every loop.
const FontSetting &cellFont(int loopLevel, bool hasError);

} // namespace editor
