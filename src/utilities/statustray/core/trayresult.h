#pragma once

#include "formats/formation/formationfile.h"

namespace statustray {

struct TrayCell {
    struct {
        quint16 Col = 0, Row = 0;
    } TrayPos;               // from 1; 0 for a cell without a place
    quint16 TrayDefXref = 0; // its number in the tray's scramble table
    formats::TFormCellStatus FormCellStatus;
    formats::FormCellData FormCellData;
    QString Problem; // only in XML files

    bool isFailed() const { return FormCellData.L6.EndCount >= 2; }
};

// What the formation of one tray has brought.
struct TrayResult {
    formats::TFormFileHdr FormFileHdr; // an XML file fills what is shown of it
    QString FName;                     // of the file, without its folder
    QString SystemID, MfgCode, Comment, ProcName, ProcDesc, GradeName, GradeDesc, CellType, TrayDefName;
    QString LocationString;      // where the file lies and which form it has
    std::vector<TrayCell> cells; // by their numbers; the first one is no cell

    // Row by row the number of the cell that sits there; 0 for an empty place.
    std::vector<int> places() const;
};

// Either form: XML, or the binary one that older archives hold.
Result<TrayResult> LoadTrayFile(const QString &path);
Result<TrayResult> LoadBinaryTrayFile(QByteArrayView content);
Result<TrayResult> LoadXMLTrayFile(const QByteArray &content);

// "T17.Tray.007.XML" is tray "T17".
QString trayNameOf(const QString &FName);
// The grade of a cell, or why it has none.
QString gradeText(const TrayCell &cell);

} // namespace statustray
