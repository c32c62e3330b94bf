#include "boards/logging.h"

namespace boards {

Q_LOGGING_CATEGORY(lcBoardLink, "trevik.link", QtInfoMsg)

} // namespace boards
