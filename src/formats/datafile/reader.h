#pragma once

#include "formats/datafile/cycles/dcir.h"
#include "formats/datafile/headerdata.h"
#include "formats/datafile/input.h"
#include "formats/datafile/readdata.h"
#include "formats/datafile/smbfields.h"
#include "formats/datafile/thermistors.h"
#include "records/devices/thermistor.h"

namespace formats {

// What TReadDataFile needs of the reader of one format. It owns the results; a format fills them and
// overrides what its files have. Numbers of inputs and fields count from 0 and have been checked against
// HeaderData.
class DataFileReader
{
public:
    explicit DataFileReader(DataInput &input) : m_input(input) {}
    virtual ~DataFileReader() = default;
    Q_DISABLE_COPY_MOVE(DataFileReader)

    // Forgets all that was read and loads the first header.
    void reset();

    virtual ReadCode LoadNextHeader() = 0;
    virtual ReadCode LoadNextTimeData() = 0;      // into AllTimeData
    virtual ReadCode LoadNextHalfCycleData() = 0; // into HalfCycleData
    virtual ReadCode LoadNextImpData() = 0;       // into ImpedData
    virtual void LoadCycleNum(qint32 &HalfCycleNumCalc) = 0;

    // The JSON text of the reading position; empty for a format that has none.
    virtual QByteArray GetFilePositionData() const { return {}; }
    virtual PositionCode SeekToStoredPos(QByteArrayView) { return PositionUnsupported; }

    // For a format that doesn't store them, the header's maximum currents in every range.
    virtual RangeMaxima GetRangeMaxima() const;
    virtual QString GetAuxUnits(int input) const = 0;
    // Nothing for a sensor of unknown kind, or whose constants aren't on this PC.
    virtual std::optional<float> GetAuxValue(int input) = 0;
    float GetR950AuxValue(int index, quint16 BitsX) { return r950AuxValue(index, BitsX).value_or(0); }
    virtual QString GetSMBRegName(int field) const = 0;
    virtual void GetSMBRegValue(int field, SmbValue &value) const = 0;
    virtual bool hasCAN() const { return false; }
    virtual QString GetCANFieldName(int) const { return {}; }
    virtual float GetCANFieldValue(int) { return 0; }
    virtual int variableCount() const = 0;
    virtual TLoop GetLoopCount(bool /*ShowFWLoopCount*/) const { return {}; }

    // For a format that rebuilds TestProcedure.FWProcArrayStr only when somebody asks for it.
    virtual void loadFirmwareRows() {}
    // With nothing stored these fail and leave the target alone.
    virtual Result<void> SaveProcedureToFile(const QString &FName) const = 0;
    virtual Result<void> SaveFWProcedureToFile(const QString &FName) = 0;

    THeaderData HeaderData;
    TAllTimeData AllTimeData;
    THalfCycleData HalfCycleData;
    TImpedData ImpedData;
    TTestProcedure TestProcedure;
    TWFData WFData;
    QString SMBHeaderString;
    bool AddInitPresent = false;
    bool FollowsLoss = false; // see TReadDataFile
    bool Outdated = false;    // what was read later has shown that something was delivered too early
    int Progress = 0;         // per cent of the file
    // Asked now and then by what may read on for long. After a no it ends as at the end of the data, and the
    // next call goes on from there.
    std::function<bool()> GoOn;
    int NoBugs = 0; // the code of the last damage found

protected:
    // The format's share of reset(); the data point, the DC resistance history and NoBugs are cleared
    // already.
    virtual void InitData() = 0;
    virtual void LoadHeader(qint64 FPtr) = 0;

    // Size, FileType, TestChan and TestName of HeaderData.
    void describeFile(FileType type);
    // A block of `length` bytes, none below 1. Type 2 gained its last three members later: they are blanked
    // in a block shorter than `completeLength`.
    void loadInitialData(qint64 offset, qint64 length, qint64 completeLength);
    void setProgress(qint64 position);
    bool askWhetherToStop() { return ++m_steps % stepsBetweenQuestions == 0 && GoOn && !GoOn(); }
    std::optional<float> r950AuxValue(int index, quint16 BitsX)
    {
        return m_r950.temperatureOf(index, BitsX, HeaderData.SystemID);
    }
    // The state of the cell at the last point of a spectrum, into ImpedData.
    void describeSpectrum(const TTimeData &last, qint32 halfCycle);

    DataInput &m_input;
    DcirFinder m_dcir;

private:
    static constexpr quint32 stepsBetweenQuestions = 4096;

    quint32 m_steps = 0;
    R950Thermistors m_r950;
};

// Writes a stored procedure out as it is; fails when it is empty.
Result<void> saveStoredProcedure(const QString &FName, QByteArrayView content);

// `TestInfo` overwritten from its start with a description of the firing pulse; it keeps its length.
QString withPulseText(const QString &TestInfo, double volts, double amps, double milliseconds);

// The mode texts that all formats share. Codes 21, 25 and 26 are each format's own business.
QString commonModeString(int RF1, int RF2);

} // namespace formats
