#pragma once

#include "formats/formation/formationfile.h"
#include "formats/xmldocument.h"

#include <optional>

namespace formats {

// Why a cell has no grade; empty for one that has.
QString problemOfGrade(int grade);

// The results of one tray for other programs: what the formation file holds, as XML.
class TXMLTrayFile
{
public:
    // `FName` is the formation file; the XML file lies beside it, with ".XML" added.
    explicit TXMLTrayFile(const QString &FName) : FileName(FName + ".XML") {}

    const QString FileName;

    void WriteHeader(const FormationFile &file, platform::DateTime processed);
    void WriteData(int TrayCol, int TrayRow, const FormCellData &cell); // in the order of the channels
    Result<void> WriteAndDeactive();

private:
    XmlDocument m_document{
        QLatin1StringView(R"(<?trevik-application progid="Trevik Formation Tray File"?>)")};
};

// Where a tray stands in its regime, by the results of its last run.
struct TrayRegime {
    QString RegimeName;
    int RegimeStep = -1;
    QString nextProcedure;           // empty when all have run
    std::optional<int> TrayCombined; // channels for each cell
    QStringList cellBarcodes;        // of the cells that ran
};
Result<TrayRegime> ReadXMLRegimeInfo(const QString &FileName);

// Several testers may give their trays the same name, and share the folder of their results.
bool areOfOneRun(const QString &FileName, const QString &otherFileName);
std::optional<QString> trayBarcodeIn(const QString &FileName); // nothing when it doesn't tell
QString trayEndIn(const QString &FileName);                    // the later one is the greater text

} // namespace formats
