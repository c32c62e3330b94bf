#pragma once

namespace chamber {

class TTrevikEVcontrollerForm;

// For chambers whose driver defrosts them and watches their fans: starts a defrost, and a double click on a
// chamber ends its problem state or suspends the watch.
void addDefrostControls(TTrevikEVcontrollerForm &form);

} // namespace chamber
