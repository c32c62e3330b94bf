#pragma once

#include "engine/instruments/scheduler/profile.h"
#include "engine/instruments/scheduler/sweepvalues.h"

// The set-up file of a ParSTAT or a Solartron, as their drivers use it.
namespace engine::instruments {

struct SweepFile : formats::FraSetupText {
    QString path; // as the operator knows it
    SweepValues values;

    QString rangeName() const; // "200MA"
};

// Nothing when it can't be read. A file of another form has no FRAType.
std::optional<SweepFile> readSweepFile(const Profile &profile);

} // namespace engine::instruments
