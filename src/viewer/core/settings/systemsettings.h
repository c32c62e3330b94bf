#pragma once

#include <QString>

namespace viewer {

// The folders of the installation, and its switches for developers. What a kind of installation lacks is
// empty.
struct TSystemSettings {
    QString SystemID;
    QString SysFolder, ActiveFolder, ArchiveFolder, ProcFolder;
    QString VDFolder;         // the viewer's own
    QString ServerFolder;     // of the data-management client, when only that is installed
    QString StandAloneFolder; // without any installation
    bool ShowLostRec = false, ShowDevelopment = false;

    QString settingsFolder() const;
    QString OpenDialogFolder() const; // empty: none
    bool isActiveFolder(const QString &folder) const;
};

// Also makes the viewer's folder.
TSystemSettings findInstallation();

} // namespace viewer
