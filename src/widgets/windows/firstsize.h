#pragma once

#include <QSize>

class QWidget;

namespace widgets {

// Of a program's main window. Maximised, where the screen has no room for that size and a title bar.
void giveFirstSize(QWidget &window, QSize usual);
// With which a window's title bar shows its title whole, between the icon and the buttons.
int widthForTitle(const QWidget &window);

} // namespace widgets
