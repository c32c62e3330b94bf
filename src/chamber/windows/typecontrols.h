#pragma once

namespace chamber {

class TTrevikEVcontrollerForm;

// Adds the controls that only one type has. They speak to the type's driver by Controller::command().
void addTypeControls(int type, TTrevikEVcontrollerForm &form);

} // namespace chamber
