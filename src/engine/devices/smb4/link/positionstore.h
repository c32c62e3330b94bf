#pragma once

#include "engine/base/timing/clocks.h"
#include "engine/devices/smb4/smb4link.h"
#include "records/smartbattery/scans.h"

#include <mutex>

namespace engine::devices::smb4 {

// What the link knows about one position. Any thread may call: the receiver stores, the sender notes what it
// has sent, and the UI thread reads.
class TSMB4PosStatus
{
public:
    enum class PluginWork { None, Load, Unload };
    enum class Supervision { Nothing, SendScanList, StartScanning };
    struct Times {
        qint64 LastData_us = 0, LastReadAllData_us = 0, LastHdrData_us = 0, LastRx_us = 0;
    };

    // The lists by which scans are judged from now on.
    void setSetup(const PositionSetup &setup);

    PositionState GetState() const;
    void SetState(PositionState state);
    // One step of the position's way to scanning; the caller queues what it asks for.
    Supervision supervise(bool commandsWait, qint64 nowUs = base::PerfCounterUs());

    // A plug-in that is to come back after a restart waits for the position's first scan.
    void loadPluginAtFirstScan();
    // `bytesForPlugin` is set to how long a whole scan for the plug-in is.
    enum class Route { Drop, Direct, ThroughPlugin };
    Route routeScan(qsizetype &bytesForPlugin);
    void notePluginFailed();
    PluginWork takePluginWork();

    void StoreScanData(TSMB4ScanData scan, qsizetype rawBytes);
    void markUnreachable();
    // No field is valid while the module doesn't scan, or once the scan is too old.
    PosStatus GetScanData(qint64 nowUs = base::PerfCounterUs()) const;
    TSMB4ScanData GetHdrScanData() const;
    TClientDataStat GetHdrClientDataStat();
    // A scan that no record has yet. Once the battery is no longer read, one with the error values.
    std::optional<TSMB4ScanData> TakeNewData(bool IsDP);
    Times times() const;

    void ResetReadStatus(quint8 status, quint8 size);
    void StoreReadReply(QByteArrayView reply);
    // The status moves on after the copy was taken. Whether the data are to be asked for again.
    bool GetReadData(TSMB4ReadData &copy);
    bool hasNewReadData() const;

    void ResetWriteStatus(quint8 status, quint8 size);
    void StoreWriteReply(quint8 code);
    TSMB4WriteStat GetWriteStat();

private:
    bool awaitsPlugin() const { return m_pluginConfigured && !m_pluginLoaded; }
    bool countUntilListMissed(bool commandsWait);
    bool lacksPartOfItsHeader(qint64 nowUs) const;
    Supervision superviseIdle();
    PosStatus statusAt(qint64 nowUs) const;

    mutable std::mutex m_mutex;
    TSMB4Setup m_list{}, m_headerList{};
    qsizetype m_batteryListBytes = 0;
    bool m_pluginConfigured = false, m_pluginLoaded = false, m_pluginAwaitsScan = false;
    PluginWork m_pluginWork = PluginWork::None;

    PositionState m_state = PositionState::Idle;
    qint64 m_stateSetUs = 0;
    int m_passesInVain = 0;
    Times m_times;
    PosStatus m_status;
    TSMB4ScanData m_header{};
    bool m_newData = false, m_lossIsTaken = false;
    TSMB4ReadData m_read{};
    bool m_newReadData = false;
    TSMB4WriteStat m_write{};
};

} // namespace engine::devices::smb4
