#pragma once

#include "formation/core/settings.h"
#include "platform/time/moment.h"

namespace formation {

// What stands in the start dialog.
struct StartRequest {
    QString procedure, fileName;
    StartInfo info;
    int TrayPosNo = 0;
};

enum class StartField { Procedure, FileName, Cancel };

struct StartRefusal {
    QString text;
    StartField field; // where the operator goes on
};
std::optional<StartRefusal> checkStart(const TShellSettings &settings, const StartRequest &request);

// Before files are read that a server has of a tray: from one that hangs nobody would come back.
Result<void> askTrayServers(const TShellSettings &settings);

QString automaticName(platform::DateTime now); // "4638-39-7412"

// Whether the archive has room for another tray's files; `warning` is for the operator either way.
struct ArchiveCheck {
    bool mayStart = true;
    QString warning;
};
ArchiveCheck checkArchive(int files);

// What follows from the other sizes, where there is room for it. The texts are what the operator typed.
void completeVolume(StartInfo &info);
void completeDensity(StartInfo &info);

} // namespace formation
