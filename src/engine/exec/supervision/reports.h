#pragma once

#include "engine/exec/supervision/pass.h"

// The report rows that act outside the board, or watch a value that it doesn't have.
namespace engine::exec {

// Runs the "ATEND:" actions of the step that is being left, and the last turn of its running assignments.
void runLeavingActions(Pass &pass);

// Fills ActiveRep alone.
void readReportEntries(Pass &pass);

// Fills ActiveRep for the step that is being loaded, and runs what belongs to its start.
void loadReportEntries(Pass &pass);

// Keeps variables and the chamber up to date, and asks for a data point when a watched value has moved.
void serveReportEntries(Pass &pass);

} // namespace engine::exec
