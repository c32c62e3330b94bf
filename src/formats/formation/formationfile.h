#pragma once

#include "platform/bytes.h"
#include "platform/result.h"
#include "platform/time/moment.h"
#include "records/fields.h"
#include "records/numbers.h"
#include "records/procedures/stepparam.h"

#include <vector>

// The record of one tray's formation: what was started, how its cells fare, and in the end their results.
namespace formats {

#pragma pack(push, 1)

// Where a part of the file stands: an offset from its start, both 0 for an absent one.
struct FormSection {
    records::i32 pointer = 0;
    records::u16 length = 0; // in bytes
};

struct TFormFileHdr {
    records::i16 Revision = 1;
    records::i16 SystemType = 1;
    records::i16 FileType = 0;
    FormSection CellType;
    float CellWeight = 0;    // g
    float CellVolume = 0;    // ccm
    float CellLength = 0;    // mm
    float CellThickness = 0; // mm
    float CellWidth = 0;     // mm
    platform::DateTime LoadDateTime = 0;
    platform::DateTime StartDateTime = 0;
    platform::DateTime EndDateTime = 0; // 0 until the results are in
    FormSection SystemID;
    records::u16 TrayNo = 0;
    FormSection MfgCode;
    FormSection Comment;
    FormSection ProcName;
    FormSection ProcDesc;
    FormSection Proc; // its length stops at 80 records; more may stand there
    FormSection GradeName;
    FormSection GradeDesc;
    records::u16 GradeStep = 0; // the step whose capacity is graded; 0 for none
    FormSection Grade;          // its length counts limits, not bytes
    FormSection TrayDefName;
    records::u16 TrayDefVersion = 0;
    records::u16 TrayColumns = 0;
    records::u16 TrayRows = 0;
    records::u16 TrayCombined = 0;
    records::i32 TrayLayoutPtr = 0; // up to CellStatusPtr
    records::u16 TrayFirstChan = 0;
    records::i32 CellStatusPtr = 0;
    records::i32 CellDataPtr = 0;
    records::u16 Cells = 0;
    records::u16 CellInfoLevel = 1; // 1 to 6
    FormSection RegimeName;
    FormSection Regime;
    records::i32 RegimeStep = -1; // -1 without a regime
    FormSection TrayBarcode;
    FormSection TrayBarcodeFile;
};

struct TFormCellStatus {
    records::u8 VSafeMaxCheckState = 0;
    records::u8 VSafeMinCheckState = 0;
    records::u8 CellState = 0;
};

struct TFormCellDataL1 {
    records::u16 CellNo = 0;
    records::u16 ChannelNo = 0;
    records::i32 Grade = 0; // below 0: why the cell has none
};

struct TFormCellDataL2 {
    records::u16 GradeStep = 0;
    records::i32 GradeCycle = 0;
    records::Text8<8> GradeStepMode{}, GradeStepType{};
    float GradeCapacity = 0, GradeEnergy = 0, GradeImp = 0, FadeRate = 0, CoulEff = 0;
};

struct TFormCellDataL3 {
    float StartVoltage = 0;
    float StartChgCap = 0, StartChgE = 0, StartChgImp = 0;
    float StartDisChgCap = 0, StartDisChgE = 0, StartDisChgImp = 0;
    float LastChgCap = 0, LastChgE = 0, LastChgImp = 0;
    float LastDisChgCap = 0, LastDisChgE = 0, LastDisChgImp = 0;
    records::i32 LastCycle = 0;
};

struct TFormCellDataL4 {
    float StartChgACimp = 0, StartDisACimp = 0, GradeACimp = 0, LastChgACimp = 0, LastDisACimp = 0;
};

struct TFormCellDataL5 {
    records::Text8<256> Barcode{};
};

struct TFormCellDataL6 {
    records::u8 EndStepNum = 0, EndStepCode = 0, EndCount = 0;
    std::array<records::u8, 253> rest{};
};

#pragma pack(pop)

static_assert(sizeof(TFormFileHdr) == 174 && offsetof(TFormFileHdr, Proc) == 88);
static_assert(offsetof(TFormFileHdr, TrayLayoutPtr) == 128 && offsetof(TFormFileHdr, RegimeStep) == 158);
static_assert(sizeof(TFormCellStatus) == 3 && sizeof(TFormCellDataL1) == 8 && sizeof(TFormCellDataL2) == 42);
static_assert(sizeof(TFormCellDataL3) == 56 && sizeof(TFormCellDataL4) == 20);
static_assert(sizeof(TFormCellDataL5) == 256 && sizeof(TFormCellDataL6) == 256);

// The results of one cell. A file holds the first `CellInfoLevel` of them.
struct FormCellData {
    TFormCellDataL1 L1;
    TFormCellDataL2 L2;
    TFormCellDataL3 L3;
    TFormCellDataL4 L4;
    TFormCellDataL5 L5;
    TFormCellDataL6 L6;
};

// In a file: the first `level` records, one behind the other. What is missing of them reads as zero.
QByteArray encodeCellData(const FormCellData &cell, int level);
FormCellData decodeCellData(QByteArrayView bytes);

// A formation file in memory. Of `header` only what is no pointer and no length counts: those follow from the
// rest.
struct FormationFile {
    TFormFileHdr header;
    QString CellType, SystemID, MfgCode, Comment, ProcName, ProcDesc;
    std::vector<records::StepParam> procedure; // its header record, then its steps
    QString GradeName, GradeDesc;
    std::vector<double> gradeLimits; // Ah, in descending order
    QString TrayBarcode;
    QByteArray trayLoadFile;
    QString RegimeName;
    QString regimeProcedures; // each followed by a tab
    QString TrayDefName;
    QString trayLayout;                      // see layoutText()
    std::vector<TFormCellStatus> cellStatus; // one for each channel of the tray
    std::vector<FormCellData> cellData;      // empty until the results are in

    int stepCount() const { return std::max(int(procedure.size()) - 2, 0); } // without the last one, "End"
};

QByteArray encodeFormationFile(const FormationFile &file);
Result<FormationFile> decodeFormationFile(QByteArrayView content);
Result<FormationFile> readFormationFile(const QString &path);
// Replaces the states of the cells and leaves the rest of the file as it is.
Result<void> writeCellStatus(const QString &path, std::span<const TFormCellStatus> cells);

// "CELLS1.Tray.007"
QString formationFileName(const QString &testName, int trayPosNo);
QString trayNumberExtension(int trayPosNo); // ".007"; above 999 in plain decimal

} // namespace formats
