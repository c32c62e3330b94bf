#pragma once

#include "calibration/core/tester/tester.h"
#include "formats/config/testerid.h"

// A tester from an empty disk: its hardware, its identity and its first files.
namespace calibration {

// The types that the tester program can start with, and what their boards are called.
struct SystemTypeName {
    int type;
    const char *name;
};
std::span<const SystemTypeName> systemTypes();

struct SystemSetup {
    int SystemType = 0;
    int ChanContBrd = 1; // controller boards
    int MaxChannels = 8;
    int AddInputBrd = 0; // boards for auxiliary inputs
    QString Net_Adapter_Name;
    formats::TesterIdentity identity;
};

inline constexpr int longestSystemName = 64;
Result<void> checkSystemName(const QString &name);
// With its drive.
Result<void> checkRootFolder(const QString &folder);

bool needsSetup(const Paths &paths);
// A system with settings keeps its hardware: only who has it and how it is reached can still be told.
bool hasSettings(const Paths &paths);

// What the system's files say already.
Result<SystemSetup> readSetup(const Paths &paths);
Result<void> checkHardware(const SystemSetup &setup);
// Writes System.ini, Tester_ID.txt, the record files that are missing, and DuvEzav.cfg last of all, so that a
// set-up that fails can be done again. Records that are there stay.
Result<void> setUpSystem(const Paths &paths, SystemSetup setup);

} // namespace calibration
