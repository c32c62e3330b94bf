#pragma once

#include "formats/canprofile.h"
#include "formats/datafile/derivingreader.h"
#include "formats/datafile/legacy/pulselevels.h"
#include "formats/datafile/legacy/recordwalk.h"
#include "formats/datafile/legacy/storedprocedure.h"
#include "records/dataheader.h"
#include "records/forward.h"
#include "records/numbers.h"
#include "records/status.h"
#include "records/testinfo.h"

namespace formats {

QString GetTT32ModeString(int RF1, int RF2, int Flags);

// Reads the format that the tester writes: a chain of headers, each followed by records of 264 bytes.
class TTvkTest32Data final : public DerivingReader
{
public:
    explicit TTvkTest32Data(DataInput &input);

    ReadCode LoadNextHeader() override;
    ReadCode LoadNextTimeData() override;
    ReadCode LoadNextImpData() override;
    QByteArray GetFilePositionData() const override;
    PositionCode SeekToStoredPos(QByteArrayView text) override;

    RangeMaxima GetRangeMaxima() const override { return {m_section.MaxChgRangeI, m_section.MaxDisRangeI}; }
    QString GetAuxUnits(int input) const override;
    std::optional<float> GetAuxValue(int input) override;
    QString GetSMBRegName(int field) const override;
    void GetSMBRegValue(int field, SmbValue &value) const override;
    bool hasCAN() const override { return true; }
    QString GetCANFieldName(int field) const override;
    float GetCANFieldValue(int field) override;
    int variableCount() const override { return 15; }

    void loadFirmwareRows() override;
    Result<void> SaveProcedureToFile(const QString &FName) const override;
    Result<void> SaveFWProcedureToFile(const QString &FName) override;

    records::TDebugData DebugData{};

private:
    // The values of NoBugs.
    enum Damage {
        TooManyProcedureRows = 1,
        BoardRecordMisplaced = 2,
        NameMisplaced = 3,
        TooManyAuxInputs = 4,
        ChannelRecordMisplaced = 5,
        ExternalRecordMisplaced = 7,
        BadStartDate = 9,
        CanProfileMisplaced = 19,
        RecordLost = 22,
        ZeroRangeRatio = 24,
    };
    struct SmartBattery {
        std::vector<SmbField> fields;
        std::array<qint32, 256> raw{};
    };
    struct Can {
        CanProfile profile;
        std::vector<CanData> payloads; // the latest of each entry of IDlist

        CanData *payloadOf(quint32 ID);
    };
    struct Stream {
        records::dtType DataPoint{};
        quint8 OldECode = 0;
        TModeType TdActualMode = TModeType::R;
        int lastFlow = 0; // the mode of the last charge or discharge
        std::optional<quint8> spectrumStep;
        // The first record of this spectrum has ended the one before it, and was delivered with that.
        std::optional<records::DateTime> dueSpectrumStart;
        std::optional<TTimeData> spectrumEnd;     // the last record of the spectrum that the point brought
        std::optional<TFRARecord> dueAcImpedance; // of the point itself, which comes behind that spectrum
        records::DateTime firstFrequency = 0, lastFrequency = 0; // when their records were stored
        bool endedInSpectrum = false; // its last record was delivered only because the file ended there
        PulseLevels pulse;
    };

    // headers.cpp
    void InitData() override;
    void LoadHeader(qint64 FPtr) override;
    void loadProcedure();
    void loadSmartBattery();
    void LoadCANProfile(qint64 headerPosition);
    QString readTestInfo();
    void describeHeader();
    void noteDamage();

    // points.cpp
    RecordFacts recordFacts() const override;
    bool readRecord();
    void applyExtension(int type, QByteArrayView data);
    void takeCanFrames(QByteArrayView frames);
    bool isSpectrumRecord() const;
    void beginSpectrum(records::DateTime time);
    void collectSpectrum();
    double timeUnitOfSpectrum(DateTime end) const;
    void decodeRecord();
    void decodeState(TTimeData &point);
    void decodeCounters(const StepTraits &step, TTimeData &point);
    void decodeAuxiliary(const StepTraits &step);
    bool isAcImpedance() const;

    // position.cpp
    bool readOnToNextHeader();
    void restoreInputs(JsonObjectReader &position);

    const records::HeaderType &header() const { return m_section.FileHeader; }
    size_t smbWordCount() const
    {
        return size_t(smbRawSize(smbGenerationOf(header().SMBVersion))) / sizeof(qint32);
    }

    LegacySection m_section;
    RecordWalk m_walk;
    StoredProcedures m_procedures;
    StoredProcedure m_stored; // its `procedure` is lent to TestProcedure between two headers
    std::vector<records::AiParam> AiData;
    std::vector<quint16> m_auxNumbers; // the place of each among all inputs of the tester, from 1
    SmartBattery m_smb;
    Can m_can;
    Stream m_stream;
};

} // namespace formats
