/*
 * Declares the log category that sources of the link can share.
 */
#pragma once

#include <QLoggingCategory>

namespace engine::link {

Q_DECLARE_LOGGING_CATEGORY(lcBoardLink)

} // namespace engine::link
