#pragma once

namespace frontend {

// Before any other call to the engine.
void RegisterEngineCallbacks();

// Adds the channel's voltage to its trace, ten times in the time that a trace covers.
void InsertQuickViewData(int channel);

} // namespace frontend
