#include "engine/link/smartbattery/replies.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/sysevents.h"
#include "engine/base/neighbours/exec.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/smbsetupstore.h"
#include "engine/base/timing/clocks.h"
#include "engine/base/timing/profiling.h"
#include "engine/link/smartbattery/boards.h"
#include "engine/link/smartbattery/modules.h"
#include "engine/link/smartbattery/scanning.h"
#include "engine/link/wire/requests.h"
#include "records/system.h"

namespace engine::link {
namespace {

using namespace records;

constexpr int replyPlace = 810;
constexpr int replySlot = 50;
constexpr int moduleStateEvent = 451;
constexpr qsizetype longestReply = 1024;
constexpr int fieldHeadSize = 2; // the register, and the byte count or an error
constexpr u8 deviceErrorBit = 0x80;

constexpr int maxErrorCount = 254;
constexpr int readErrorLimit = 10;
constexpr int headerErrorLimit = 20;
constexpr int errorLimitAfterHeader = 4;

#pragma pack(push, 1)
struct ScanReplyHead {
    u8 boardPlusPosition;
    u8 classMark, firstGenerationMark;
    u8 State;
    std::array<u8, 4> Version; // from the second generation on
    u8 ModuleByte;             // third generation
    u16 ModuleWord1, ModuleWord2;

    bool isMarkedFor(int generation) const
    {
        return generation == 2 || (classMark == 0xC0 && (generation == 3 || firstGenerationMark == 0xFF));
    }

    static int sizeIn(int generation)
    {
        return generation == 1   ? offsetof(ScanReplyHead, Version)
               : generation == 2 ? offsetof(ScanReplyHead, ModuleByte)
                                 : sizeof(ScanReplyHead);
    }
};
#pragma pack(pop)
static_assert(sizeof(ScanReplyHead) == 13);

// One reply for one position.
class PositionScan
{
public:
    PositionScan(int smbBoard, int position)
        : m_smbBoard(smbBoard), m_position(position), m_status(smbStatusOf(smbBoard, position))
    {}

    void noteModule(const ScanReplyHead &head);
    void takeFields(QByteArrayView fields);

private:
    SmbFieldStat takeField(const TSMBField &field, QByteArrayView fields, TSMBhdr &raw) const;
    void concludeFaultyScan(bool anyFieldIsGood);
    void concludeCleanScan(const TSMBhdr &raw);
    void concludeRead(u8 outcome);
    void returnToRegularList();
    void announceData();

    int m_smbBoard, m_position;
    TSMBPosStatus &m_status;
    bool m_isRead = false;
    quint32 m_now = platform::tick32();
};

void PositionScan::noteModule(const ScanReplyHead &head)
{
    const int generation = smbGeneration(m_smbBoard);
    base::arrays().smbStatus[m_smbBoard].TimeOut = m_now;
    const u8 before = std::exchange(m_status.State, head.State);
    std::ranges::copy(generation > 1 ? head.Version : std::array<u8, 4>{}, m_status.Version);
    if (generation == 3) {
        m_status.ModuleByte = head.ModuleByte;
        m_status.ModuleWord1 = head.ModuleWord1;
        m_status.ModuleWord2 = head.ModuleWord2;
    }
    if (generation > 1 && before != head.State && !(isReading(before) && isReading(head.State))) {
        base::ReportSysEvent({.SysEventType = base::EventType::Normal,
                              .SysEventID = moduleStateEvent,
                              .P1 = head.State,
                              .P2 = std::bit_cast<qint32>(head.Version),
                              .P3 = m_status.PAC,
                              .Brd = boardNumberOfSmb(m_smbBoard),
                              .Chan = m_position});
    }
}

SmbFieldStat PositionScan::takeField(const TSMBField &field, QByteArrayView fields, TSMBhdr &raw) const
{
    const int offset = field.BoardAddress - base::smbReplyAddress(m_position);
    if (offset < 0 || offset + fieldHeadSize > fields.size())
        return WrongByteCount;
    const auto count = u8(fields[offset + 1]);
    if (u8(fields[offset]) != field.Register)
        return WrongRegister;
    if (count & deviceErrorBit)
        return DeviceError;
    if (count != field.ByteCount || offset + fieldHeadSize + count > fields.size() || field.RawOffset < 0
        || field.RawOffset + count > smbRawBytesPerPosition)
        return WrongByteCount;

    const auto place = raw.begin() + field.RawOffset;
    std::ranges::copy(fields.sliced(offset + fieldHeadSize, count), place);
    if (field.DataType == smbExchangedWordType && count >= 2)
        std::swap(place[0], place[1]);
    return GoodField;
}

void PositionScan::takeFields(QByteArrayView fields)
{
    const bool isHeader = m_status.HeaderState == HeaderListSent;
    m_isRead = isReadUnderWay(m_smbBoard, m_position);
    const TSMBPosSettings &setup = isHeader   ? m_status.HeaderSetup
                                   : m_isRead ? m_status.ReadSetup
                                              : smbSetupOf(m_smbBoard, m_position);
    // A test must not take a header or a generic read for its own fields.
    TSMBhdr readBytes{};
    std::array<u8, smbMaxFields> readStats{};
    TSMBhdr &raw = isHeader   ? m_status.HeaderData
                   : m_isRead ? readBytes
                              : smbRawDataOf(m_smbBoard, m_position);
    u8 *stat = isHeader ? m_status.HeaderFieldStat : m_isRead ? readStats.data() : m_status.FieldStat;

    bool anyFieldIsGood = false;
    m_status.FirstBadRegister = -1;
    for (const TSMBField &field : fieldsOf(setup)) {
        if ((*stat++ = takeField(field, fields, raw)) == GoodField) {
            anyFieldIsGood = true;
            continue;
        }
        if (m_status.ErrorCount > base::settings().PosponeSMBerror)
            base::markSmbFieldUnread(field, raw);
        if (m_status.FirstBadRegister < 0)
            m_status.FirstBadRegister = field.Register;
    }
    m_status.DataInterval = m_now - m_status.TimeOfLastData;
    m_status.FirstBadRegister < 0 ? concludeCleanScan(raw) : concludeFaultyScan(anyFieldIsGood);
}

void PositionScan::concludeFaultyScan(bool anyFieldIsGood)
{
    m_status.ErrorCount += m_status.ErrorCount < maxErrorCount;
    if (m_isRead) {
        if (m_status.ErrorCount > readErrorLimit) {
            concludeRead(ReadFailed);
            returnToRegularList();
        }
    } else if (m_status.HeaderState == NoHeaderScan) {
        if (anyFieldIsGood)
            announceData();
    } else if (m_status.HeaderState == HeaderListSent) {
        if (m_status.ErrorCount > headerErrorLimit) {
            m_status.HeaderState = HeaderCaptured;
            returnToRegularList();
        }
    } else if (anyFieldIsGood && m_status.ErrorCount > errorLimitAfterHeader) {
        m_status.HeaderState = NoHeaderScan;
        m_status.ErrorCount = 0;
    }
}

void PositionScan::concludeCleanScan(const TSMBhdr &raw)
{
    const bool hadErrors = std::exchange(m_status.ErrorCount, 0) > 0;
    if (m_isRead) {
        std::ranges::fill(m_status.ReadData, 0);
        std::copy_n(raw.begin(), std::min<std::size_t>(m_status.ReadCount, sizeof m_status.ReadData),
                    m_status.ReadData);
        concludeRead(ReadCaptured);
        returnToRegularList();
    } else if (m_status.HeaderState == HeaderListSent) {
        m_status.HeaderState = HeaderCaptured;
        m_status.TimeOfHeader = m_now;
        returnToRegularList();
    } else if (m_status.HeaderState == HeaderCaptured) {
        m_status.HeaderState = NoHeaderScan;
    } else if (hadErrors) {
        m_status.DataSuspect = 1;
    } else {
        m_status.TimeOfLastData = m_now;
        announceData();
    }
}

// Whoever has asked for another register meanwhile must not take these bytes for its own.
void PositionScan::concludeRead(u8 outcome)
{
    if (isReadWaiting(m_smbBoard, m_position))
        std::ranges::fill(m_status.ReadData, 0);
    else
        m_status.ReadState = outcome;
}

void PositionScan::returnToRegularList()
{
    m_status.ErrorCount = 0;
    endExtraScan(m_smbBoard, m_position);
}

void PositionScan::announceData()
{
    m_status.TimeOfDataReady = m_now;
    noteRegularScan(m_smbBoard, m_position);
    neighbours::exec().MarkSmbDataReady(m_smbBoard, m_position);
}

void markAllUnread(int smbBoard)
{
    for (int position = 0; position < smbPositionsPerBoard; ++position) {
        smbStatusOf(smbBoard, position).State = 0;
        for (const TSMBField &field : fieldsOf(smbSetupOf(smbBoard, position)))
            base::markSmbFieldUnread(field, smbRawDataOf(smbBoard, position));
    }
}

void takeLastReply(int board)
{
    // A copy: a request that is sent on the way replaces the last reply.
    const QByteArray reply = transport().lastReply().toByteArray().left(longestReply);
    const auto head = platform::valueAt<ScanReplyHead>(reply);
    const int generation = smbGeneration(smbIndexOf(board));
    const int position = head.boardPlusPosition - board;
    if (position < 0 || position >= smbPositionsPerBoard || !head.isMarkedFor(generation))
        return;
    PositionScan scan(smbIndexOf(board), position);
    scan.noteModule(head);
    scan.takeFields(reply.mid(ScanReplyHead::sizeIn(generation)));
    beginDueExtraScan(smbIndexOf(board));
}

} // namespace

void HandleSmbScanReply(int board, bool timedOut)
{
    const base::ProfileBracket bracket(replySlot);
    base::guarded(replyPlace, [&] { timedOut ? markAllUnread(smbIndexOf(board)) : takeLastReply(board); });
}

} // namespace engine::link
