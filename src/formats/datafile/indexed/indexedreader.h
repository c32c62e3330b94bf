#pragma once

#include "formats/datafile/headerchain.h"
#include "formats/datafile/indexed/indexedsmb.h"
#include "formats/datafile/reader.h"

#include <deque>

namespace formats {

// The reader of indexed data files, which store engineering values and their half-cycle summaries. The walks
// over data points, summaries and impedance experiments share their positions: one at a time, from a reset.
class TIndexedData final : public DataFileReader
{
public:
    explicit TIndexedData(DataInput &input);

    static QString GetIdxModeString(int RF1, int RF2, const QString &TestStepStr);

    ReadCode LoadNextHeader() override;
    ReadCode LoadNextTimeData() override;
    ReadCode LoadNextHalfCycleData() override;
    ReadCode LoadNextImpData() override;
    void LoadCycleNum(qint32 &HalfCycleNumCalc) override;

    QString GetAuxUnits(int input) const override;
    std::optional<float> GetAuxValue(int input) override { return AIData[size_t(input)]; }
    QString GetSMBRegName(int field) const override { return m_smartBattery.name(size_t(field)); }
    void GetSMBRegValue(int field, SmbValue &value) const override;
    bool hasCAN() const override { return true; }
    QString GetCANFieldName(int field) const override { return m_canNames.value(field); }
    float GetCANFieldValue(int field) override;
    int variableCount() const override { return indexed::variableCount; }
    // The pulse values are left alone unless the test is a pulse-firing one.
    void GetSpecial_GUI5Data(qint32 &Special_GUI, float &FPulseV, float &FPulseI, float &FPulseT) const;

    Result<void> SaveProcedureToFile(const QString &FName) const override;
    Result<void> SaveFWProcedureToFile(const QString &FName) override;

private:
    static constexpr int mostInputs = 256, mostCANFields = 999;
    static constexpr qint32 noHalfCycleYet = -1;

    // The way to the next summary or added-data block. The writer fills it in later, so it is read again
    // when the file has grown.
    struct Link {
        qint64 storedAt = 0;
        qint64 target = 0; // 0 unless it leads forward
    };
    // Where the parts of a data point start within it; an absent one starts where the next does.
    struct PointLayout {
        qint64 chamber = 0, inputs = 0, smartBattery = 0, can = 0, size = 0;
    };

    void InitData() override;
    void LoadHeader(qint64 FPtr) override;
    QString textAt(qint64 offset, qint64 length);
    void loadTexts();
    void loadProcedure();
    void describeTest();
    bool hasCANValues() const;

    Link linkAt(qint64 storedAt);
    bool lookAgain();
    bool isWholeInsert(qint64 position);
    bool leadsOn(const Link &link);
    bool reaches(const Link &link);
    bool findPoint();
    bool startsOtherThanPoint();
    bool passUnlinked();
    bool readPoint();
    void convertPoint(const indexed::TIndexDataPt &point);
    qint32 halfCycleOf(const indexed::TIndexDataPt &point, qint64 halfCycle) const;
    bool findSummary();
    void takeSummary();
    qint64 pointBehind(qint64 position);
    qint64 lastPoint(qint64 from, qint64 end);
    void takeInputs(qint64 point);
    void takeSpectrum(const indexed::TIndexAddData &block, qint64 position);
    indexed::TIndexAddData passAddedData();
    void LoadAddDataIndex();

    HeaderChain m_chain;
    indexed::TIndexHdr FileHeader{};
    QString TestInfo;
    QByteArray WBProcedure;
    QByteArray AIUnits;
    QStringList m_canNames;
    indexed::SmartBattery m_smartBattery;
    PointLayout m_layout;

    qint64 FilePointer = 0;
    Link HalfCyclePtr, AddDataPtr;
    bool FirstFRAdp = true; // the last data point was none of an impedance run
    float ACZ = 0;
    std::optional<std::deque<TImpedData>> m_spectra; // those not delivered yet, while somebody reads them
    std::optional<qint64> m_missedPoint; // where none followed yet when the last summary was delivered
    std::array<float, mostInputs> AIData{};
    std::array<float, mostCANFields> CANdata{};
};

} // namespace formats
