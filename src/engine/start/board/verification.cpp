#include "engine/start/board/verification.h"

#include "engine/start/board/boardmemory.h"
#include "engine/start/events.h"
#include "platform/bytes.h"
#include "records/stepparam.h"

namespace engine::start {
namespace {

using namespace records;
using platform::bytesOf;

enum Event : int { ConditionDiffers = 146, StatusPointDiffers = 147, StepDiffers = 157 };

// The board keeps notes of its own in bit 11 of a step's type, and in the whole high byte of a Do step's.
bool isSame(dlAlgParam sent, dlAlgParam held)
{
    const bool isDoStep = held.SType >= 10 && held.SType <= 13;
    const u16 mask = isDoStep ? 0x00FF : 0xF7FF;
    sent.SType &= mask;
    held.SType &= mask;
    return bytesOf(sent) == bytesOf(held);
}

bool isSame(const dlERParam &sent, const dlERParam &held)
{
    constexpr qsizetype fixedPart = offsetof(dlERParam, WorkArea);
    return bytesOf(sent).first(fixedPart) == bytesOf(held).first(fixedPart);
}

template<typename Record>
bool verifyTable(int channel, quint16 address, QByteArrayView sent, Event event)
{
    const Result<QByteArray> held = readBoardMemory(channel, address, sent.size());
    if (!held)
        return false;
    for (qsizetype offset = 0; offset < sent.size(); offset += sizeof(Record)) {
        if (!isSame(platform::valueAt<Record>(sent, offset), platform::valueAt<Record>(*held, offset))) {
            reportChannelEvent(channel, event, int(offset / sizeof(Record)));
            return false;
        }
    }
    return true;
}

} // namespace

bool VerifyProcedureDownload(int channel, const StoredProcedure &procedure)
{
    const QByteArrayView steps = procedure.steps().first(maxProcedureSteps * sizeof(dlAlgParam));
    return verifyTable<dlAlgParam>(channel, firstStepAddress, steps, StepDiffers)
           && verifyTable<dlERParam>(channel, endAreaAddress, procedure.endArea, ConditionDiffers);
}

bool VerifyStatusPoint(int channel, const chInfoType &point)
{
    constexpr u64 ticksMeanwhile = 15;
    constexpr i32 cycleBits = 0xFFFFFF;
    const Result<QByteArray> bytes = readBoardMemory(channel, boardStatusAddress, sizeof point);
    if (!bytes)
        return false;
    const auto held = platform::valueAt<chInfoType>(*bytes);
    const bool same = held.Chan == point.Chan && held.RF1 == point.RF1 && held.RF2 == point.RF2
                      && (held.cycle & cycleBits) == (point.cycle & cycleBits) && held.Step == point.Step
                      && held.Rec_Number == point.Rec_Number
                      && held.test_time - point.test_time <= ticksMeanwhile
                      && held.step_time - point.step_time <= ticksMeanwhile;
    if (!same)
        reportChannelEvent(channel, StatusPointDiffers);
    return same;
}

} // namespace engine::start
