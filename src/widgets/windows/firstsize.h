#pragma once

#include <QSize>

class QWidget;

namespace widgets {

// Of a program's main window. Maximised, where the screen has no room for that size and a title bar.
void giveFirstSize(QWidget &window, QSize usual);

} // namespace widgets
