#pragma once

#include <QRect>
#include <QString>

class QWidget;

namespace engine::instruments {

// Tells what the ParSTAT's library has said, and what to try. It lies over `bounds` unless they are empty.
QWidget *instrumentErrorWindow(const QString &error, QRect bounds);

} // namespace engine::instruments
