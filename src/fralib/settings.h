/*
 * Keeps the settings of a station and its units as plain values, some with defaults. A unit's
 * number is its place in FRA, from 0.
 */
#pragma once

#include <QString>

#include <vector>

namespace fralib {

inline constexpr int inHouseKind = 1;

struct UnitSettings {
    QString IPaddress;
    int Port = 5001;
    int FRAKind = inHouseKind;
    int MUXChans = 8;
};

struct TSystemSettings {
    QString SystemID;
    QString TrevikPath; // holds the masters of the controller's programs
    QString SystemPath, ProcPath, ActivePath, ArchivePath;
    QString KVELPath, KVELTemplatePath;
    int FileBlockSize = 128;
    int SystemType = 0;
    int CommPort = 1;
    bool RndAsDef = true;
    bool KeepLastProcName = false;
    bool NoDownload = false;
    bool MaintenanceMode = false;
    std::vector<UnitSettings> FRA;

    int NumOfFRA() const { return int(FRA.size()); }
    // ActivePath and ArchivePath follow through this setter; a plain write to SystemPath leaves
    // both where they were.
    void setSystemPath(const QString &path)
    {
        SystemPath = path;
        ActivePath = path + "\\Active";
        ArchivePath = path + "\\Archive";
    }
};

} // namespace fralib
