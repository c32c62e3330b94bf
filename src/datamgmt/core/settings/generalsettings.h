#pragma once

#include "platform/result.h"

#include <QStringList>

namespace datamgmt {

// The client's settings, kept in the user's store. All folders end with a separator.
struct TGeneralSettings {
    QString DataPath;   // of data files
    QString ChartsPath; // of charts, templates, pictures and exports
    QString InitPath;   // where the program was started
    QString ProcFolder; // of the tester's procedures
    bool FRAmode = false;
    bool UseTimeStamp = false; // a record's time is that of its data point. Has no window.
    // Likewise, and only kept: charts are printed as lines and texts, sharp on any printer.
    int PrintResolution = 10;
    bool PrintsLandscape = false;

    struct Bulk {
        QString Mask, Template, CurrentFile; // of browsing
    } BulkSettings;
};

// What isn't stored follows from the tester's installation.
TGeneralSettings GetIni();
Result<void> SetIni(const TGeneralSettings &settings);

inline constexpr char defaultTemplateName[] = "Default.QCT";

QString asFolder(const QString &path); // with a separator at its end

// The file that a start argument names: the tester passes a bare name, with the block folder where there are
// some. It lies in the Active folder, or else in DataPath; a template's in ChartsPath.
QString locateArgument(const QString &argument, const TGeneralSettings &settings);

} // namespace datamgmt
