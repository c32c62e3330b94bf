#pragma once

#include "formats/datafile/readdata.h"
#include "platform/result.h"
#include "records/forward.h"

#include <memory>

namespace formats {

class DataFileReader;
class DataInput;

namespace ng {
struct TCtrlBoardSettings;
struct TNGDebugData;
} // namespace ng
using ng::TCtrlBoardSettings, ng::TNGDebugData;

// Reads a test data file of any format, also while the tester is still writing it: after the end of the data,
// a later call delivers what has been added since. One object serves one thread.
// Results are written only when the code is Delivered. Numbers count from 0 unless it says otherwise.
class TReadDataFile
{
public:
    enum StatusCode : int { Open = 1, Missing = -1, Unreadable = -2 };

    explicit TReadDataFile(const QString &FName);
    ~TReadDataFile();
    Q_DISABLE_COPY_MOVE(TReadDataFile)

    StatusCode Status() const { return m_status; }
    // Why the file is Unreadable, or why the disk ended the data early.
    QString StatusNote() const;
    formats::FileType FileType() const { return m_fileType; }
    int GetNoBugs() const;   // the code of the last damage found, 0 for none
    int GetProgress() const; // per cent

    // Moving through the file. A caller follows one of the four streams from a reset to its end.
    ReadCode ResetFile();
    ReadCode LoadNextHeader();
    ReadCode LoadNextTimeData(TTimeData &TimeData);
    ReadCode LoadNextTimeData(TTimeData &TimeData, TAllTimeData &AllTimeData); // clears both at the end
    // GetAuxData then tells of the data point behind the half-cycle.
    ReadCode LoadNextHalfCycleData(THalfCycleData &HalfCycleData);
    ReadCode LoadNextImpData(TImpedData &ImpedData); // as the cell was at the spectrum's last point
    void LoadCycleNum(qint32 &HalfCycleNumCalc);     // once after each data point
    // These read on to the first data point at or beyond the target.
    ReadCode SeekToTestTime(double TestTime);
    ReadCode SeekToRecNum(quint64 RecNum);
    // A zero-terminated text. `Size` is the room on entry and the length, zero included, on return.
    PositionCode GetFilePositionData(char *PStoredFilePosition, int &Size) const;
    PositionCode SeekToStoredPos(const char *PStoredFilePosition);

    // For whoever keeps the reader while the file grows. Outdated: a new reader would deliver other data
    // points than this one did. It is so when the file was cut, replaced or changed behind the last
    // markEnd(), or has grown where its end had decided: in the middle of a spectrum, or in the count of
    // half-cycles.
    void markEnd();
    bool isOutdated() const;

    // LoadNextHalfCycleData and LoadNextImpData may read all of a file at once. They ask this now and then;
    // after a no they end as at the end of the data, and a later call goes on from there.
    void askWhileReading(std::function<bool()> goOn);

    // The current header.
    int headerIndex() const; // without the cost of GetHeaderData
    RangeMaxima GetRangeMaxima() const;
    ReadCode GetHeaderData(THeaderData &HeaderData) const;
    ReadCode GetAddInitData(void *PAddInitData, int size) const;
    ReadCode GetDebugData(records::TDebugData &DebugData) const;
    ReadCode GetNGDebugData(TNGDebugData &NGDebugData) const;
    ReadCode GetBoardSettings(TCtrlBoardSettings &settings) const;
    // The pulse values are written only for a pulse-firing test, whose Special_GUI is 5.
    ReadCode GetSpecial_GUI5Data(qint32 &Special_GUI, float &FPulseV, float &FPulseI, float &FPulseT) const;
    ReadCode GetAuxUnits(int AUXnum, QString &units) const;
    ReadCode GetSMBUnits(int SMBnum, QString &name) const;
    QString GetSMBHeaderStr() const;
    ReadCode GetCANFieldName(int CANnum, QString &name) const;
    ReadCode GetTestStepStr(int StepNum, StepParamStr &step) const; // from 1
    ReadCode GetFWTestStepStr(int StepNum, StepParamStr &step);
    Result<void> SaveProcedureToFile(const QString &FName) const;
    Result<void> SaveFWProcedureToFile(const QString &FName);

    // The current data point.
    bool followsLoss() const; // records before it can't be read
    ReadCode GetAuxData(int AUXnum, float &AUXval);
    float GetR950AuxValue(qint16 index, quint16 BitsX); // from 1
    ReadCode GetSMBData(int SMBnum, quint16 &SMBval, float &SMBvalFloat, QString &SMBvalStr) const;
    ReadCode GetCANdata(int CANnum, float &value);
    ReadCode GetEVdata(int &chamber, float &Temp, float &Hum) const;
    ReadCode GetVARdata(int VARnum, float &value) const; // from 1
    ReadCode GetFRAData(int FRAnum, TFRARecord &record) const;
    ReadCode GetScopeTrace(TScopeTrace &ScopeTrace) const;
    TWFData GetWFData() const;
    TLoop GetLoopCount(bool ShowFWLoopCount) const;
    // `Flags` is the point's ModeFlags, in an indexed file its StepNum.
    QString GetModeString(int fileType, quint8 Mode, quint8 EndCode, quint16 Flags) const;
    static int ValOfGlobFlag(quint64 GlobFlags, int bit);

private:
    Result<void> open(const QString &FName);
    template<typename Reached>
    ReadCode seekUntil(Reached reached);
    ReadCode checkIndex(int index, quint16 THeaderData::*count) const;

    StatusCode m_status = Missing;
    QString m_statusNote;
    formats::FileType m_fileType = UnknownFile;
    std::unique_ptr<DataInput> m_input;
    std::unique_ptr<DataFileReader> m_reader; // only while the status is Open
};

} // namespace formats
