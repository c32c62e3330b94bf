#include "engine/start/board/verification.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/debugsettings.h"
#include "engine/link/commands/memory.h"
#include "engine/link/polling/waiting.h"
#include "engine/start/board/boardmemory.h"
#include "engine/start/board/dumps.h"
#include "engine/start/events.h"
#include "platform/bytes.h"
#include "records/procedures/stepparam.h"

namespace engine::start {
namespace {

using namespace records;
using platform::bytesOf;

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

template<typename Record>
bool verifyTable(int channel, quint16 address, QByteArrayView table, Event event, DumpKind dump)
{
    const Result<QByteArray> bytes = readBoardMemory(channel, address, table.size());
    if (!bytes)
        return false;
    for (int index = 0; index < table.size() / qsizetype(sizeof(Record)); ++index) {
        const auto sent = platform::valueAt<Record>(table, index * sizeof(Record));
        const auto held = platform::valueAt<Record>(*bytes, index * sizeof(Record));
        if (!isHeldAs(sent, held)) {
            reportChannelEvent(channel, event, index);
            DumpBoardTransfer(channel, dump, bytesOf(sent), bytesOf(held), index);
            return false;
        }
    }
    return true;
}

struct RetryEvents {
    Event failed;
    Event passed;
    bool logsPass = true;
};

// `attempt` gets its number, sends, and says whether the board holds what was sent.
bool repeatUntilVerified(int channel, RetryEvents events, const std::function<bool(int)> &attempt)
{
    if (attempt(1))
        return true;
    for (int number = 2; number <= downloadAttempts; ++number) {
        const bool passed = attempt(number);
        if (!passed || events.logsPass)
            reportChannelEvent(channel, passed ? events.passed : events.failed, number);
        if (passed)
            return true;
    }
    return false;
}

Result<void> downloadTables(int channel, const StoredProcedure &procedure, bool underMarker)
{
    QByteArrayView steps = procedure.stepTable;
    if (underMarker)
        steps = steps.first(firstStepAddress - stepTableAddress + stepsUnderMarker * sizeof(dlAlgParam));
    const bool verified = repeatUntilVerified(channel, {TablesFailed, TablesPassed}, [&](int number) {
        if (number > 1 || !underMarker)
            link::waitForBoardOf(channel, settlingSeconds);
        // In this order: the step table reaches into the end area.
        if (!writeBoardMemory(channel, stepTableAddress, steps)
            || !writeBoardMemory(channel, endAreaAddress, procedure.endArea))
            return false;
        letBoardSettle(channel);
        return VerifyProcedureDownload(channel, procedure, underMarker);
    });
    if (!verified)
        return failure(QString("The procedure of channel %1 did not reach its board.").arg(channel + 1));
    return {};
}

} // namespace

// The notes lie in bit 11 of a step's type, and in the whole high byte of a Do step's.
bool isHeldAs(dlAlgParam sent, dlAlgParam held)
{
    const auto isDoStep = [](u16 type) { return type >= 10 && type <= 13; };
    const u16 mask = isDoStep(held.SType) || isDoStep(sent.SType) ? 0x00FF : 0xF7FF;
    sent.SType &= mask;
    held.SType &= mask;
    return bytesOf(sent) == bytesOf(held);
}

bool isHeldAs(const dlERParam &sent, const dlERParam &held)
{
    constexpr qsizetype fixedPart = offsetof(dlERParam, WorkArea);
    return bytesOf(sent).first(fixedPart) == bytesOf(held).first(fixedPart);
}

void letBoardSettle(int channel)
{
    if (base::settings().SystemType == 5)
        link::waitForBoardOf(channel, settlingSeconds);
}

bool VerifyProcedureDownload(int channel, const StoredProcedure &procedure, bool WholeTable)
{
    if (!boardsAreVerified())
        return true;
    const int count = WholeTable ? stepsUnderMarker : maxProcedureSteps;
    return verifyTable<dlAlgParam>(channel, firstStepAddress,
                                   procedure.steps().first(count * sizeof(dlAlgParam)), StepDiffers,
                                   DumpKind::ProcedureStep)
           && verifyTable<dlERParam>(channel, endAreaAddress, procedure.endArea, ConditionDiffers,
                                     DumpKind::ProcedureRecord);
}

bool VerifyStatusPoint(int channel, const chInfoType &point)
{
    constexpr u64 ticksMeanwhile = 15;
    constexpr i32 cycleBits = 0xFFFFFF;
    if (!boardsAreVerified())
        return true;
    const Result<QByteArray> bytes = readBoardMemory(channel, boardStatusAddress, sizeof point);
    if (!bytes)
        return false;
    const auto held = platform::valueAt<chInfoType>(*bytes);
    const bool same = held.Chan == point.Chan && held.RF1 == point.RF1 && held.RF2 == point.RF2
                      && (held.cycle & cycleBits) == (point.cycle & cycleBits) && held.Step == point.Step
                      && held.Rec_Number == point.Rec_Number
                      && held.test_time - point.test_time <= ticksMeanwhile
                      && held.step_time - point.step_time <= ticksMeanwhile;
    if (!same) {
        reportChannelEvent(channel, StatusPointDiffers);
        DumpBoardTransfer(channel, DumpKind::StatusPoint, bytesOf(point), *bytes);
    }
    return same;
}

Result<void> downloadTables(int channel, const StoredProcedure &procedure)
{
    return downloadTables(channel, procedure, false);
}

Result<void> downloadTablesUnderMarker(int channel, const StoredProcedure &procedure)
{
    return downloadTables(channel, procedure, true);
}

Result<void> downloadStatusPoint(int channel, const chInfoType &point)
{
    const RetryEvents events{StatusPointFailed, StatusPointPassed, base::debugSettings().LogAllEvents};
    const bool verified = repeatUntilVerified(channel, events, [&](int) {
        if (!writeBoardMemory(channel, link::statusPointAddress, bytesOf(point)))
            return false;
        letBoardSettle(channel);
        return VerifyStatusPoint(channel, point);
    });
    if (!verified)
        return failure(QString("The starting point of channel %1 did not reach its board.").arg(channel + 1));
    return {};
}

} // namespace engine::start
