#include "engine/link/logging.h"

namespace engine::link {

// Debug messages stay off unless the logging rules enable them.
Q_LOGGING_CATEGORY(lcBoardLink, "trevik.link", QtInfoMsg)

} // namespace engine::link
