#pragma once

#include <optional>

// The system's other programs. Nothing waits for them, and one that is missing is named in a message.
namespace frontend {

void startProcedureEditor();
void startWaveformEditor();
void startRegimeEditor();
void startCanProfileEditor();
void startLabelPrinter();

// With the channel's active data file, if it has one.
void startDataClient(std::optional<int> channel);
void startDataViewer(std::optional<int> channel);

} // namespace frontend
