#pragma once

#include "platform/result.h"

// The libraries that the engine works with.
namespace engine::link {

// Tells the operator of each one whose version doesn't fit, the front end included.
void checkLibraryVersions();

// Shows a text through the auto-test library, which is opened only when it is needed. At most 16 characters.
Result<void> showOnFixtureDisplay(int auxBoard, QStringView text);

} // namespace engine::link
