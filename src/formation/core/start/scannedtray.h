#pragma once

#include "formation/core/model.h"
#include "formation/core/settings.h"

namespace formation {

// What the barcode program and earlier runs left about a tray whose label was scanned.
struct ScannedTray {
    QByteArray loadFile;      // whole
    QStringList cellBarcodes; // of the tray location's channels in their order
    QString loadDateTime;
    QString RegimeName;
    int RegimeStep = -1;     // -1 without a regime
    QString procedure;       // of that step, whether this tester has it or not
    QStringList formedCells; // their barcodes, where the regime has begun: they ran in its last procedure
};

// With regimes, a tray goes on behind its last result, and is refused while it runs or has nothing left to
// run.
Result<ScannedTray> loadScannedTray(const TShellSettings &settings, const SystemState &state,
                                    const formats::TTrayPos &place, const QString &barcode);

// Barcodes of the cells that would miss a step of the tray's regime if they were started now.
QStringList newCells(const ScannedTray &tray, const SystemState &state, const formats::TTrayPos &place);

} // namespace formation
