#pragma once

#include "formats/fra/binaryfiles.h"
#include "fralib/files/companions.h"
#include "fralib/files/work.h"
#include "records/devices/fraunit.h"
#include "records/numbers.h"

namespace fralib {

#pragma pack(push, 1)
struct StoredPoint {
    records::DateTime stored;
    records::TFRA01_Recv point;
};
#pragma pack(pop)
static_assert(sizeof(StoredPoint) == 108);

struct DataFile {
    QString testName, slotNumber; // from the file's name
    QString SystemID;
    int FRAKind = 0;
    int MuxChan = 0; // from 0
    QString procedureName, comment, procedureDescription;
    std::optional<formats::FraLoadBlock> procedure; // nothing for one of another kind
    std::vector<StoredPoint> points;
};

bool isDataFile(const QString &path); // by its first bytes
Result<DataFile> readDataFile(const QString &path);

// The data file of one slot and its text companions.
class MeasurementFiles
{
public:
    MeasurementFiles(const TSystemSettings &settings, int FRANum, int Slot, const TFRAWork &work);

    QString dataPath() const { return m_settings.ActivePath + '\\' + m_name; }

    // Replaces a data file of that name.
    Result<void> CreateDataFile(records::DateTime now) const;
    // Nothing for a point without frequency, or without the data file.
    Result<void> StoreDataPoint(const records::TFRA01_Recv &point, records::DateTime now) const;
    Result<void> storeWaveform(const Waveform &waveform) const;
    // Those of every test on this slot. A file that can't be moved stays.
    void ArchiveFiles() const;

private:
    QString companionPath(const QString &prefix = {}) const;
    QByteArray startOfDataFile(const QByteArray &procedure) const;

    const TSystemSettings &m_settings;
    int m_kind;
    TFRAWork m_work;
    QString m_extension, m_name;
};

} // namespace fralib
