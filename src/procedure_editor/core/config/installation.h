#pragma once

#include "platform/result.h"

// Finding the installation and reading its options into systemSettings().
namespace editor {

enum class Installation { None, TG, NG };

// Fills the paths; asks the user when both installations are there. Fails while the formation shell runs.
Result<Installation> ChooseConfiguration();

// What can't be read keeps its default.
Result<void> LoadTGSystemConfig();
Result<void> LoadNGSystemConfig();

// All of the above and the editor's own settings, as the program starts; the user is told of files that can't
// be read. After a failure the program shows the sentence and ends.
Result<void> loadConfiguration();

} // namespace editor
