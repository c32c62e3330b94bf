#pragma once

#include "formats/datafile/derivingreader.h"
#include "formats/datafile/headerchain.h"
#include "formats/datafile/ng/ngchannel.h"

namespace formats {

// The reader of NG data files, which the newer generation of the tester software writes.
class TTvkTestData final : public DerivingReader
{
public:
    explicit TTvkTestData(DataInput &input);

    static QString GetNGModeString(int RF1, int RF2, quint16 Flags);

    ReadCode LoadNextHeader() override;
    ReadCode LoadNextTimeData() override;
    ReadCode LoadNextImpData() override;

    QByteArray GetFilePositionData() const override;
    PositionCode SeekToStoredPos(QByteArrayView text) override;

    RangeMaxima GetRangeMaxima() const override { return m_channel.rangeMaxima(); }
    QString GetAuxUnits(int input) const override;
    std::optional<float> GetAuxValue(int input) override;
    QString GetSMBRegName(int field) const override;
    void GetSMBRegValue(int field, SmbValue &value) const override;
    int variableCount() const override { return int(AllTimeData.VarData.size()); }

    void loadFirmwareRows() override;
    Result<void> SaveProcedureToFile(const QString &FName) const override;
    Result<void> SaveFWProcedureToFile(const QString &FName) override;

    TCtrlBoardSettings ThisCtrlBoard{};
    TNGDebugData NGDebugData{};

private:
    // The longest step table of a board; a header that claims more is damaged.
    static constexpr int mostFirmwareSteps = 256;

    bool startsHeader(qint64 position);
    bool lookAgain();
    void InitData() override;
    void LoadHeader(qint64 FPtr) override;
    RecordFacts recordFacts() const override;

    QString textAt(qint64 offset, qint64 length);
    void loadProcedure();
    void loadSmartBattery();
    void describeTest();
    void findLastRecNum(qint64 FPtr);
    void noteDamage();

    bool readPoint(QByteArrayView &items);
    bool readPointOfSection(QByteArrayView &items);
    qint64 extendedBlockSize(const ng::RecordHead &point, qint64 position);
    void convertPoint();
    void applyItem(ng::ItemType type, QByteArrayView payload);
    void takeAcImpedance(const ng::TACZData &ACZData);
    void takeImpedanceResults(QByteArrayView payload);

    HeaderChain m_chain;
    ng::TFileHeader FileHeader{};
    ng::TChanData ChanData{};
    ng::Channel m_channel;
    std::vector<ng::TAuxBoardSettings> AuxBoardSettings;
    std::vector<SmbField> m_smbFields;
    std::vector<bool> m_stepHasTrace; // by StepNum

    qint64 FilePointer = 0; // of the next data point; 0 before the first
    qint64 m_pointSize = 0;
    bool m_skippedUnnumbered = false;
    std::optional<quint16> m_cutSpectrumStep; // whose spectrum was delivered because the file ended
    ng::TDataPoint DataPoint{};
    quint8 OldECode = 0;
    std::array<qint32, 256> SMBrawData{}; // 1024 bytes, in the form that a stored position has them
};

} // namespace formats
