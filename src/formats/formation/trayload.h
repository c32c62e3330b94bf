#pragma once

#include "platform/result.h"

#include <map>
#include <vector>

namespace formats {

// Which cell sits where in a tray, as it was scanned when the tray was loaded.
struct TrayLoadFile {
    struct Cell {
        int cell = -1, column = -1, row = -1; // -1 where no number stands; column and row from 0
        QString barcode;
    };

    QString trayName;
    int trayType = 0;             // 0: 128 round cells, 1: 8 flat packs, 2: by the layout file
    QString trayLayoutFile;       // only for type 2
    QString loadDateTime;         // as it stands there; a tray that is loaded again has another one
    QString regimeName;           // the regime's file
    QStringList regimeProcedures; // one for each step of the regime
    std::vector<Cell> cells;
};

QString trayFolder(const QString &barcodeFolder);

TrayLoadFile decodeTrayLoadFile(QByteArrayView content);
Result<TrayLoadFile> readTrayLoadFile(const QString &path);
// Cells without a barcode are left out.
Result<void> saveTrayLoadFile(const QString &path, const TrayLoadFile &file);

// What a started tray leaves beside its load file: where its results will be.
inline constexpr QLatin1StringView startNoteEnding(".TRAY_BC");
struct TrayStartFile {
    QString fileName; // the tray's XML file
    QString systemId;
    QString loadDateTime; // of the load file; empty for trays without a regime
};

QByteArray encodeTrayStartFile(const TrayStartFile &start);
Result<TrayStartFile> readTrayStartFile(const QString &path);
// Of the tray T17.TRAY with a regime in that folder: T17.0.TRAY_BC and so on, with their paths, by the step
// at which each run started.
std::map<int, QString> startNotesOf(const QString &folder, const QString &trayBarcode);

} // namespace formats
