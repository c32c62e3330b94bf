#pragma once

#include <QString>

#include <optional>

namespace formats {

// The tester software of a computer: this system's, or the newer one that can stand beside it or in its
// place.
enum class Tester { TG, NG };

struct Installation {
    QString systemID;
    QString programFolder;
    QString systemFolder; // the settings; empty when a TG installation names no system
    QString activeFolder, archiveFolder;
    QString userFolder; // holds procedures, set-ups and waveforms
    QString procedureFolder;
    QString problem; // why its own file couldn't be read; an NG installation then has its default folders
};

// Nothing when it isn't installed. Makes no folder: any of them may be missing.
std::optional<Installation> findInstallation(Tester tester);

// Both can run at a time.
bool isRunning(Tester tester);

} // namespace formats
