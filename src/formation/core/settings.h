#pragma once

#include "formats/config/activefolder.h"
#include "formats/rootconfig.h"
#include "passwords/passwords.h"
#include "platform/result.h"
#include "records/channelnumbers.h"
#include "records/system.h"

#include <array>
#include <optional>

namespace formation {

enum class SafetyAction { SuspendChannel, StopChannel, SuspendTray, SuspendSystem, None };

// Voltages in volts, colours as 0xBBGGRR.
struct TSafetySettings {
    float VSafeHi = 4.5F, VSafeLo = 0;
    SafetyAction VSafeAction = SafetyAction::StopChannel;
    float VEmpty = 0.01F;
    bool VEmptyLarger = false; // true: empty at or below VEmpty
    bool VEmptyAction = false;
    float VNegDef = -1;
    bool VNegAction = true;
    float VHi = 4, VL = 3.5F, VLo = 1; // bounds of the colour bands between the two safety voltages
    quint32 VSHiColor = 0, VHiColor = 0, VL1Color = 0, VL2Color = 0, VLoColor = 0, VSLoColor = 0;
    quint16 UPSDelay = 30; // seconds
    bool ShowDiscontV = false;
    bool CheckNumOfFiles = true;
    bool ComplWFaults = false;
    float ForceVChecksDelay = -1; // minutes of a step; at most 0.1 for never
    bool UseDefProc = true;
    bool UseDefStartInfo = false;
    int CellInfoLevel = 3; // 1 to 6
};

// What the operator typed at the last start.
struct StartInfo {
    QString cellType, operatorName, manufacturingCode, comment;
    QString weight, volume, density, length, thickness, width;
};

// Folders stand without a "\" at their end.
struct TShellSettings {
    QString SystemID; // in capitals
    QString TrevikPath, SystemPath;
    int MaxChannels = 256;  // the tester's
    int WatchdogTime = 120; // seconds; 0 for off

    QString SystemLayoutName = "Default.QFD";
    int StartDelay = 5; // seconds, 2 to 20
    TSafetySettings SafetySettings;
    int BarcodeType = 1; // 1 to 4
    QString BarcodePath, XMLPushPath, ProcMasterFolder;
    bool NoManStart = false;
    bool ForceOper = false;
    bool UseAutoName = true;

    // Of this user.
    QString Password; // a hash; empty while the installation's first password holds
    QString CurrentProc;
    StartInfo CurrentStartInfo;

    records::TSystemRecord tester{}; // as far as activeFolder() needs it

    // What readTesterKeys() has read, but for MaxChannels: the shell keeps that of its start.
    void takeTester(const TShellSettings &read);

    // Of a channel, from 1, as the tester's windows have it.
    qint64 shownNumber(int channel) const
    {
        return records::shownNumber(channel - 1, tester.ChannelNumberOffset);
    }

    formats::ActiveFolder activeFolder() const { return {SystemPath, tester}; }
    QString procedureFolder() const { return TrevikPath + "\\Procedur"; }
    QString gradeProfileFolder() const { return TrevikPath + "\\GradeProfiles"; }
    QString remoteFolder() const { return TrevikPath + "\\RemoteCtrl"; }
    QString settingsFile() const { return SystemPath + "\\ShellSettings.cfg"; }
};

Result<void> readTesterKeys(TShellSettings &settings); // of System.ini
// Of System.ini, ShellSettings.cfg and the user's store. What is missing or can't be read has its default.
Result<TShellSettings> GetIni(const formats::RootConfig &installation);
// Stores all but the tester's, and leaves in `settings` what a reader will find.
Result<void> SetIni(TShellSettings &settings);

// Of the folders that the barcode type works with.
enum class MissingFolder { Barcodes, XmlPush };
std::optional<MissingFolder> missingFolder(const TShellSettings &settings);

// Read anew and written back within its bounds each time that an operator waits for contacts.
int readStartDelay(const TShellSettings &settings);

Result<bool> isShellPassword(const TShellSettings &settings, const QString &typed);

} // namespace formation
