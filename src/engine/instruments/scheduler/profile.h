#pragma once

#include "engine/instruments/scheduler/settings.h"

// The set-up file that an FRA step names.
namespace engine::instruments {

struct Profile {
    QString FRAProcName;  // the test's copy or the file itself; empty for a name that leads out of its folder
    QString ResultFile;   // as a ModuLab import file names it
    bool ExtFile = false; // it was reached through such a file
    QString setUpPath;    // of the file itself, which the operator knows
};

// As it was when the channel's test was started.
Profile profileNamed(int channel, const QString &name, FraType type);

// The unit type that it is meant for; None when it is for none, or damaged.
FraType GetFRAFileType(const QString &path);

} // namespace engine::instruments
