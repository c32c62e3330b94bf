/*
 * Writes a procedure's tables or a starting status point to a channel's board, reads them back,
 * and repeats the whole transfer up to four times until the board holds what was sent. Both
 * downloads are coroutines that rest between segments, so they own their data by value, while the
 * helpers they await take views or references into it. The comparisons leave aside what a board
 * notes in its records and allow its clocks to have run on. Where boards are not verified, a write
 * without an error counts as success.
 */
#include "engine/start/board/verification.h"

#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/base/timing/clocks.h"
#include "engine/link/commands/memory.h"
#include "engine/link/polling/polling.h"
#include "engine/link/polling/waiting.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/readings/measurements.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/board/dumps.h"
#include "engine/start/events.h"
#include "formats/waveform/zeropoint.h"
#include "platform/bytes.h"
#include "platform/texts/numbers.h"
#include "records/procedures/compiled.h"
#include "records/procedures/rows.h"
#include "records/procedures/stepparam.h"

namespace engine::start {
namespace {

using namespace records;
using platform::bytesOf;

// The Differs events come from the comparisons, from the first attempt on; the Failed and Passed
// ones begin with the second attempt.
enum Event : int {
    ConditionDiffers = 146,
    StatusPointDiffers = 147,
    TablesFailed = 149,
    TablesPassed = 150,
    StatusPointFailed = 151,
    StatusPointPassed = 152,
    StepDiffers = 157,
};

constexpr int downloadAttempts = 4;
constexpr double settlingSeconds = 0.05;
constexpr int stepsUnderMarker = maxProcedureSteps - 1;

// The first difference is logged.
template<typename Record>
link::BoardWork verifyTable(int channel, quint16 address, QByteArrayView table, Event event, DumpKind dump)
{
    // A table of 600 bytes is read as 256, 256 and 88.
    constexpr qsizetype pieceSize = 256;
    QByteArray bytes;
    while (bytes.size() < table.size()) {
        const Result<QByteArray> piece = readBoardMemory(channel, quint16(address + bytes.size()),
                                                         std::min(pieceSize, table.size() - bytes.size()));
        if (!piece)
            co_return failure(piece.error());
        bytes += *piece;
        link::pollDuringLongSteps();
        co_await link::Rest();
    }
    // Whole records are compared; bytes left over behind the last one are not.
    for (int index = 0; index < table.size() / qsizetype(sizeof(Record)); ++index) {
        const auto sent = platform::valueAt<Record>(table, index * sizeof(Record));
        const auto held = platform::valueAt<Record>(bytes, index * sizeof(Record));
        if (!isHeldAs(sent, held)) {
            reportChannelEvent(channel, event, index);
            DumpBoardTransfer(channel, dump, bytesOf(sent), bytesOf(held), index);
            co_return failure("The board holds something else.");
        }
    }
    co_return {};
}

struct RetryEvents {
    Event failed;
    Event passed;
    bool logsPass = true;
};

// Logs the outcome of a repeated attempt.
bool reportOutcome(int channel, RetryEvents events, int attempt, bool passed)
{
    // A first attempt logs nothing here. If attempts 1 and 2 fail and 3 passes, the log gets the
    // failure with 2 and then, if logsPass is set, the pass with 3.
    if (attempt > 1 && (!passed || events.logsPass))
        reportChannelEvent(channel, passed ? events.passed : events.failed, attempt);
    return passed;
}

// `bytes` is read again after each rest, so its owner must outlive the coroutine. A failed segment
// ends the write and leaves the earlier ones on the board; empty input succeeds without a write.
link::BoardWork write(int channel, quint16 address, QByteArrayView bytes)
{
    for (qsizetype offset = 0; offset < bytes.size(); offset += link::maxSegmentSize) {
        const QByteArrayView segment =
            bytes.sliced(offset, std::min(link::maxSegmentSize, bytes.size() - offset));
        if (Result<void> written = writeBoardMemory(channel, quint16(address + offset), segment); !written)
            co_return written;
        co_await link::Rest();
    }
    co_return {};
}

link::BoardWork VerifyProcedureDownload(int channel, const StoredProcedure &procedure, bool underMarker)
{
    if (!boardsAreVerified())
        co_return {};
    // Under the marker the last step isn't sent, so comparing it could fail a good download.
    const int count = underMarker ? stepsUnderMarker : maxProcedureSteps;
    const Result<void> steps = co_await verifyTable<dlAlgParam>(
        channel, firstStepAddress, procedure.steps().first(count * sizeof(dlAlgParam)), StepDiffers,
        DumpKind::ProcedureStep);
    if (!steps)
        co_return steps;
    co_return co_await verifyTable<dlERParam>(channel, endAreaAddress, procedure.endArea, ConditionDiffers,
                                              DumpKind::ProcedureRecord);
}

link::BoardWork downloadTables(int channel, StoredProcedure procedure, bool underMarker)
{
    // The transfer begins at the table's address, not at the first step, so the bytes between the
    // two are added. Under the marker it stops just before the last step.
    const qsizetype size = underMarker
                               ? firstStepAddress - stepTableAddress + stepsUnderMarker * sizeof(dlAlgParam)
                               : procedure.stepTable.size();
    for (int attempt = 1; attempt <= downloadAttempts; ++attempt) {
        // Repeats wait in either case; a first attempt under the marker goes out at once.
        if (attempt > 1 || !underMarker) {
            link::waitForBoardOf(channel, settlingSeconds);
            co_await link::Rest();
        }
        // In this order: the step table reaches into the end area.
        Result<void> written =
            co_await write(channel, stepTableAddress, QByteArrayView(procedure.stepTable).first(size));
        if (written)
            written = co_await write(channel, endAreaAddress, procedure.endArea);
        // A failed write skips the reading back and uses up an attempt.
        if (written) {
            letBoardSettle(channel);
            written = co_await VerifyProcedureDownload(channel, procedure, underMarker);
        }
        if (reportOutcome(channel, {TablesFailed, TablesPassed}, attempt, written.has_value()))
            co_return {};
    }
    co_return failure(
        QString("The procedure of channel %1 did not reach its board.").arg(base::shownNumber(channel)));
}

} // namespace

// The notes lie in bit 11 of a step's type, and in the whole high byte of a Do step's.
bool isHeldAs(dlAlgParam sent, dlAlgParam held)
{
    const auto isDoStep = [](u16 type) { return type >= 10 && type <= 13; };
    // The notes can lift one side's type out of 10 to 13, so either side may show that this is a
    // Do step. Sent 0x000A and held 0x030A both become 0x000A and match; sent 0x0005 and held
    // 0x0805 both become 0x0005.
    const u16 mask = isDoStep(held.SType) || isDoStep(sent.SType) ? 0x00FF : 0xF7FF;
    sent.SType &= mask;
    held.SType &= mask;
    return bytesOf(sent) == bytesOf(held);
}

bool isHeldAs(const dlERParam &sent, const dlERParam &held)
{
    // Differences from WorkArea onwards don't count.
    constexpr qsizetype fixedPart = offsetof(dlERParam, WorkArea);
    return bytesOf(sent).first(fixedPart) == bytesOf(held).first(fixedPart);
}

void letBoardSettle(int channel)
{
    if (base::settings().SystemType == 5)
        link::waitForBoardOf(channel, settlingSeconds);
}

// Also true where boards aren't verified. A failed read gives false without an event.
bool VerifyStatusPoint(int channel, const chInfoType &point, qint64 sentAtMs)
{
    constexpr u64 ticksOfTransfer = 15;
    if (!boardsAreVerified())
        return true;
    const Result<QByteArray> bytes = readBoardMemory(channel, boardStatusAddress, sizeof point);
    if (!bytes)
        return false;
    const auto held = platform::valueAt<chInfoType>(*bytes);
    const double secondsMeanwhile = double(base::PerfCounterMs() - sentAtMs) / 1000;
    // With ticks of 0.01 s, 0.5 s allow 50 + 2 = 52 ticks, while 0.04 s give 4 + 2 = 6 and are
    // raised to 15.
    const u64 ticksMeanwhile = std::max(
        ticksOfTransfer,
        platform::roundTo<u64>(secondsMeanwhile / link::ChannelTickSeconds(channel)).value_or(0) + 2);
    // The counters are compared by whether they have a zero point, not by value. A held time
    // behind the sent one becomes a huge unsigned difference and fails too.
    const bool same = held.Chan == point.Chan && (held.RF1 & modeCodeMask) == (point.RF1 & modeCodeMask)
                      && held.RF2 == point.RF2
                      && (held.cycle & link::cycleMask) == (point.cycle & link::cycleMask)
                      && held.Step == point.Step && held.Rec_Number == point.Rec_Number
                      && hasZeroPoint(formats::countersOf(held)) == hasZeroPoint(formats::countersOf(point))
                      && held.test_time - point.test_time <= ticksMeanwhile
                      && held.step_time - point.step_time <= ticksMeanwhile;
    if (!same) {
        reportChannelEvent(channel, StatusPointDiffers);
        DumpBoardTransfer(channel, DumpKind::StatusPoint, bytesOf(point), *bytes);
    }
    return same;
}

// The procedure moves into the coroutine's frame, so it stays valid through the rests whatever the
// caller does with its own.
link::BoardWork downloadTables(int channel, StoredProcedure procedure)
{
    return downloadTables(channel, std::move(procedure), false);
}

link::BoardWork downloadTablesUnderMarker(int channel, StoredProcedure procedure)
{
    return downloadTables(channel, std::move(procedure), true);
}

link::BoardWork downloadStatusPoint(int channel, chInfoType point)
{
    // The board would go on to tell of its alarm inputs and the mains as they are now.
    point.cycle &= link::cycleMask;
    point.RF1 &= modeCodeMask;
    // Failures are logged from the second attempt on, whatever this setting says.
    const RetryEvents events{StatusPointFailed, StatusPointPassed, base::debugSettings().LogAllEvents};
    for (int attempt = 1; attempt <= downloadAttempts; ++attempt) {
        // Taken anew for each attempt and ahead of the write, so that the allowance covers the
        // transfer and the settling, but not earlier attempts.
        const qint64 sentAtMs = base::PerfCounterMs();
        const Result<void> written = co_await write(channel, link::statusPointAddress, bytesOf(point));
        if (written)
            letBoardSettle(channel);
        if (reportOutcome(channel, events, attempt, written && VerifyStatusPoint(channel, point, sentAtMs)))
            co_return {};
    }
    co_return failure(
        QString("The starting point of channel %1 did not reach its board.").arg(base::shownNumber(channel)));
}

} // namespace engine::start
