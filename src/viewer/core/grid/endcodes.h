#pragma once

#include <QString>

namespace viewer {

// "ES=133: Step terminated by Voltage"
QString endCodeHint(int EndCode, int FileType);

} // namespace viewer
