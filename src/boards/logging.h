#pragma once

#include <QLoggingCategory>

namespace boards {

Q_DECLARE_LOGGING_CATEGORY(lcBoardLink)

} // namespace boards
