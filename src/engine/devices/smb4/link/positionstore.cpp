#include "engine/devices/smb4/link/positionstore.h"

#include "platform/bytes.h"
#include "platform/oneof.h"
#include "records/smartbattery/smb4fields.h"

namespace engine::devices::smb4 {
namespace {

using base::PerfCounterUs;
using enum PositionState;

quint8 statusWithAge(quint8 status, qint64 sentUs)
{
    constexpr qint64 overdueUs = 600'000, unansweredUs = 1'200'000;
    const qint64 age = PerfCounterUs() - sentUs;
    if (status == RequestStatus::Sent && age > overdueUs)
        status = RequestStatus::Overdue;
    if (status == RequestStatus::Overdue && age > unansweredUs)
        status = RequestStatus::Unanswered;
    return status;
}

bool haveSameFields(const TSMB4PosSettings &one, const TSMB4PosSettings &other)
{
    return one.num_fields == other.num_fields
           && std::memcmp(one.ScanList, other.ScanList, sizeof one.ScanList) == 0;
}

bool hasValidField(const TClientDataStat &fields)
{
    return std::ranges::find(fields, quint8(ValidField)) != fields.end();
}

} // namespace

void TSMB4PosStatus::setSetup(const PositionSetup &setup)
{
    const std::scoped_lock lock(m_mutex);
    // The stored scan would be read with the wrong offsets.
    if (!haveSameFields(m_list.Settings, setup.SMB4Setup.Settings)) {
        m_status.fields.fill(NotJudged);
        m_newData = false;
    }
    m_list = setup.SMB4Setup;
    m_headerList = setup.SMB4HeaderSetup;
    m_batteryListBytes = setup.batteryList.SWSettings.storage_size;
    m_pluginConfigured = setup.plugin.QSCI_Configured;
    m_pluginLoaded = setup.plugin.QSCI_Loaded;
}

PositionState TSMB4PosStatus::GetState() const
{
    const std::scoped_lock lock(m_mutex);
    return m_state;
}

void TSMB4PosStatus::SetState(PositionState state)
{
    const std::scoped_lock lock(m_mutex);
    m_state = state;
    m_stateSetUs = PerfCounterUs();
}

TSMB4PosStatus::Supervision TSMB4PosStatus::supervise(bool commandsWait, qint64 nowUs)
{
    const std::scoped_lock lock(m_mutex);
    const quint8 client = m_status.client.Status_Client;
    if (countUntilListMissed(commandsWait))
        m_state = Idle;
    switch (m_state) {
    case Idle:
        return superviseIdle();
    case ScanListSent:
        m_state = ScanListWaiting;
        return Supervision::StartScanning;
    case Scanning:
        if (client == ClientStatus::NoScanList)
            m_state = Idle;
        break;
    case ScanListWaiting:
    case ScanStartSent:
        if (isScanning(client))
            m_state = Scanning;
        break;
    case HeaderListSent:
        if (!lacksPartOfItsHeader(nowUs))
            break;
        [[fallthrough]];
    case HeaderScanned:
        if (m_list.Settings.num_fields == 0 || awaitsPlugin())
            break;
        m_state = ScanListSent;
        return Supervision::SendScanList;
    default:
        break;
    }
    return Supervision::Nothing;
}

// The list was lost on its way, or the board has restarted since.
bool TSMB4PosStatus::countUntilListMissed(bool commandsWait)
{
    constexpr int passesUntilSentAgain = 30;
    const bool waitsInVain = platform::isOneOf(m_state, ScanListWaiting, ScanStartSent, HeaderListSent)
                             && m_status.client.Status_Client == ClientStatus::NoScanList && !commandsWait
                             && !awaitsPlugin();
    m_passesInVain = waitsInVain ? m_passesInVain + 1 : 0;
    return m_passesInVain >= passesUntilSentAgain;
}

// The battery may not have each register of the header list. Its delay is in ms.
bool TSMB4PosStatus::lacksPartOfItsHeader(qint64 nowUs) const
{
    constexpr qint64 patienceMs = 5000;
    const TSMB4PosSettings &list = m_headerList.Settings;
    const qint64 readingMs = qint64(list.read_delay) * records::fieldCount(list);
    return nowUs - m_stateSetUs >= (patienceMs + 2 * readingMs) * 1000;
}

TSMB4PosStatus::Supervision TSMB4PosStatus::superviseIdle()
{
    const quint8 client = m_status.client.Status_Client;
    if (isScanning(client))
        m_state = Scanning;
    if (client != ClientStatus::NoScanList || m_list.Settings.num_fields == 0)
        return Supervision::Nothing;
    m_state = ScanListSent;
    return Supervision::SendScanList;
}

void TSMB4PosStatus::loadPluginAtFirstScan()
{
    const std::scoped_lock lock(m_mutex);
    m_pluginAwaitsScan = true;
}

TSMB4PosStatus::Route TSMB4PosStatus::routeScan(qsizetype &bytesForPlugin)
{
    const std::scoped_lock lock(m_mutex);
    if (std::exchange(m_pluginAwaitsScan, false)) {
        m_pluginWork = PluginWork::Load;
        return Route::Drop;
    }
    bytesForPlugin = m_state == HeaderListSent ? 0 : m_batteryListBytes;
    return m_pluginConfigured && m_pluginLoaded ? Route::ThroughPlugin : Route::Direct;
}

void TSMB4PosStatus::notePluginFailed()
{
    const std::scoped_lock lock(m_mutex);
    if (!m_pluginLoaded) // it was being unloaded anyway
        return;
    m_pluginLoaded = false;
    m_pluginWork = PluginWork::Unload;
}

TSMB4PosStatus::PluginWork TSMB4PosStatus::takePluginWork()
{
    const std::scoped_lock lock(m_mutex);
    return std::exchange(m_pluginWork, PluginWork::None);
}

void TSMB4PosStatus::StoreScanData(TSMB4ScanData scan, qsizetype rawBytes)
{
    const qint64 now = PerfCounterUs();
    const quint8 client = scan.ClientInfo.Status_Client;
    const std::scoped_lock lock(m_mutex);
    m_times.LastRx_us = now;
    m_status.client = scan.ClientInfo;
    m_status.scan.ClientInfo.Status_Client = client;
    m_status.scan.ClientInfo.scan_data_age_ms = scan.ClientInfo.scan_data_age_ms;
    if (!isScanning(client) && client != ClientStatus::OldData)
        return;

    if (m_state == HeaderListSent) {
        if (TClientDataStat scratch; ValidateScanData(scan, rawBytes, m_headerList, scratch)) {
            m_header = scan;
            m_times.LastHdrData_us = now;
            m_state = HeaderScanned;
        }
        return;
    }
    if (awaitsPlugin()) // what the battery says is not yet what the list describes
        rawBytes = 0;
    if (ValidateScanData(scan, rawBytes, m_list, m_status.fields))
        m_times.LastReadAllData_us = now;
    if (client != ClientStatus::OldData)
        m_times.LastData_us = now;
    m_status.scan = scan;
    m_newData = true;
}

void TSMB4PosStatus::markUnreachable()
{
    const std::scoped_lock lock(m_mutex);
    m_status.scan.ClientInfo.Status_Client = ClientStatus::ServerUnreachable;
    m_status.client = m_status.scan.ClientInfo;
}

// A board that hangs may still answer its echo, and a position may fall silent by itself, or wait long for a
// whole header. Nothing arrives then that would replace the last scan.
PosStatus TSMB4PosStatus::statusAt(qint64 nowUs) const
{
    PosStatus status = m_status;
    const quint8 client = status.scan.ClientInfo.Status_Client;
    const bool isTooOld = nowUs - m_times.LastData_us > oldestValidScanMs * 1000LL;
    if (client == ClientStatus::ServerUnreachable || (isScanning(client) && isTooOld))
        ValidateScanData(status.scan, 0, m_list, status.fields);
    else if (!isScanning(client))
        std::ranges::replace(status.fields, quint8(ValidField), quint8(InvalidField));
    return status;
}

PosStatus TSMB4PosStatus::GetScanData(qint64 nowUs) const
{
    const std::scoped_lock lock(m_mutex);
    return statusAt(nowUs);
}

TSMB4ScanData TSMB4PosStatus::GetHdrScanData() const
{
    const std::scoped_lock lock(m_mutex);
    return m_header;
}

TClientDataStat TSMB4PosStatus::GetHdrClientDataStat()
{
    const std::scoped_lock lock(m_mutex);
    TClientDataStat statuses{};
    ValidateScanData(m_header, rawScanBytes, m_headerList, statuses);
    return statuses;
}

std::optional<TSMB4ScanData> TSMB4PosStatus::TakeNewData(bool IsDP)
{
    const std::scoped_lock lock(m_mutex);
    PosStatus status = statusAt(PerfCounterUs());
    const bool isLost = hasValidField(m_status.fields) && !hasValidField(status.fields);
    if (isLost ? m_lossIsTaken : !m_newData)
        return std::nullopt;
    if (isLost)
        ValidateScanData(status.scan, 0, m_list, status.fields);
    if (IsDP) {
        m_newData = false;
        m_lossIsTaken = isLost;
    }
    return status.scan;
}

TSMB4PosStatus::Times TSMB4PosStatus::times() const
{
    const std::scoped_lock lock(m_mutex);
    return m_times;
}

void TSMB4PosStatus::ResetReadStatus(quint8 status, quint8 size)
{
    const std::scoped_lock lock(m_mutex);
    m_read = {.RequestTime_us = PerfCounterUs(), .RequestSize = size, .Status = status};
    m_newReadData = false;
}

// Behind the reply code stands a word, or for a longer read a count and that many bytes.
void TSMB4PosStatus::StoreReadReply(QByteArrayView reply)
{
    const std::scoped_lock lock(m_mutex);
    m_read.ReplyTime_us = PerfCounterUs();
    m_read.Status = statusAfterReply(platform::valueAt<quint8>(reply), m_read.Status);
    m_read.NumOfBytes = 0;
    m_newReadData = true;
    if (m_read.Status != RequestStatus::Done)
        return;

    const bool isCounted = m_read.RequestSize > sizeof(quint16);
    const int start = isCounted ? 2 : 1;
    const int count = isCounted ? platform::valueAt<quint8>(reply, 1) : m_read.RequestSize;
    if (reply.size() < start + count) {
        m_read.Status = RequestStatus::BadReply;
        return;
    }
    m_read.NumOfBytes = quint16(count);
    for (int byte = 0; byte < (isCounted ? count : int(sizeof(quint16))); ++byte)
        m_read.Data[byte] = platform::valueAt<quint8>(reply, start + byte);
}

bool TSMB4PosStatus::GetReadData(TSMB4ReadData &copy)
{
    const std::scoped_lock lock(m_mutex);
    copy = m_read;
    m_read.Status = statusWithAge(m_read.Status, m_read.RequestTime_us);
    m_newReadData = false;
    return copy.Status == RequestStatus::Sent && m_read.Status != copy.Status && m_read.ReplyTime_us == 0;
}

bool TSMB4PosStatus::hasNewReadData() const
{
    const std::scoped_lock lock(m_mutex);
    return m_newReadData;
}

void TSMB4PosStatus::ResetWriteStatus(quint8 status, quint8 size)
{
    const std::scoped_lock lock(m_mutex);
    m_write = {.SentTime_us = PerfCounterUs(), .Size = size, .Status = status};
}

void TSMB4PosStatus::StoreWriteReply(quint8 code)
{
    const std::scoped_lock lock(m_mutex);
    m_write.ReceiptTime_us = PerfCounterUs();
    m_write.Status = statusAfterReply(code, m_write.Status);
}

TSMB4WriteStat TSMB4PosStatus::GetWriteStat()
{
    const std::scoped_lock lock(m_mutex);
    const TSMB4WriteStat copy = m_write;
    m_write.Status = statusWithAge(m_write.Status, m_write.SentTime_us);
    return copy;
}

} // namespace engine::devices::smb4
