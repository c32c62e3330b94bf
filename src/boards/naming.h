#pragma once

#include <QString>

namespace boards {

// "Board 3 (address 2)", for messages that send somebody there: the switches on the boards count from 0.
QString boardWithAddress(int board);

} // namespace boards
