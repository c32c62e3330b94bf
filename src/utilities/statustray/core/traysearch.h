#pragma once

#include "platform/result.h"

#include <QString>

namespace statustray {

// Where the results of trays lie. Each may be empty; the global ones end with a separator.
struct TrayFolders {
    QString LocalFormFilePath; // this PC's archive; not stored
    QString GlobalFormFilePath;
    QString GlobalBarcodePath; // of the files that tell a tray's result by its barcode
};

TrayFolders readFolders();
Result<void> storeFolders(const TrayFolders &folders);

// The result of the tray whose label was scanned: its last one on this PC, or the one that its barcode file
// names if that has ended later.
Result<QString> findScannedTray(const TrayFolders &folders, const QString &barcode);
// The result that a barcode file names. A bare name lies in the global tray folder.
Result<QString> resultNamedIn(const TrayFolders &folders, const QString &barcodeFile);

} // namespace statustray
