#pragma once

namespace chamber {

class TTrevikEVcontrollerForm;

// For coolers on a CAN bus (type 62): their frames and signals, the customer's control, and simulated faults.
void addCoolerControls(TTrevikEVcontrollerForm &form);

} // namespace chamber
