#pragma once

class QWidget;

namespace editor {

// On OK the running editor has the new settings, and so has their file.
bool editSettings(QWidget *parent);

} // namespace editor
