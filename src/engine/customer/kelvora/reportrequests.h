#pragma once

// Asks an outside program to print a report once all channels whose data files share a name have completed.
namespace engine::customer {

// Every ten seconds. A request stays, so that it isn't repeated, until its data files leave the active
// folder.
void CheckKelvoraReports();

} // namespace engine::customer
